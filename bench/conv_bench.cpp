// Filters over lines and planes, of which all results are wanted: each product counts as two
// operations, a complex one as eight.
#include "qvx/conv.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
using i32 = std::int32_t;
using lengths = std::vector<i32>;

i64 product(const lengths& n) {
  i64 count = 1;
  for (const i32 length : n) count *= length;
  return count;
}

std::string text(const lengths& n) {
  std::string s = std::to_string(n[0]);
  for (std::size_t d = 1; d < n.size(); d++) s += "x" + std::to_string(n[d]);
  return s;
}

// With a step, only so many results of a row are wanted.
template <class T>
void measure(i32 kind, i32 mode, const lengths& x, const lengths& y, i32 step = 1) {
  const std::string name = std::string(kind == conv::convolve ? "convolve" : "correlate") +
                           (mode == conv::direct ? "/sums/" : "/fft/") +
                           (is_complex<T> ? "complex_" : "") +
                           (sizeof(real_of<T>) == 4 ? "float/" : "double/") + text(x) + "/" +
                           text(y) + (step > 1 ? "/step:" + std::to_string(step) : "");
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
    lengths z = x;
    for (std::size_t d = 0; d < z.size(); d++) z[d] += y[d] - 1;
    z[0] = (z[0] - 1) / step + 1;
    lengths steps(z.size(), 1);
    steps[0] = step;
    conv_task* task = nullptr;
    entry<signature::newtask>("qvx_conv_tq9_newtask")(
        &task, kind, 0, mode, is_complex<T> ? conv::complex_data : conv::real_data,
        sizeof(real_of<T>) == 4 ? conv::single : conv::double_, i32(x.size()), x.data(), y.data(),
        z.data());
    entry<signature::edittask>("qvx_conv_tq9_edittask")(task, conv::decimation_setting,
                                                        steps.data());
    const auto exec = entry<signature::exec>("qvx_conv_tq9_exec");
    const std::vector<T> a(std::size_t(product(x)), T(1)), b(std::size_t(product(y)), T(1));
    std::vector<T> c(std::size_t(product(z)), T(0));
    const double flops =
        (is_complex<T> ? 8.0 : 2.0) * double(product(x)) * double(product(y)) / step;
    run_flops<T>(state, flops,
                 [&] { exec(task, a.data(), nullptr, b.data(), nullptr, c.data(), nullptr); });
    entry<signature::deletetask>("qvx_conv_tq9_deletetask")(&task);
  });
}

template <class T>
void measure_all() {
  for (const i32 kind : {conv::convolve, conv::correlate}) {
    for (const i32 taps : {3, 7, 16, 64}) measure<T>(kind, conv::direct, {taps}, {10000});
    for (const i32 n : {3, 7, 15}) measure<T>(kind, conv::direct, {n, n}, {512, 512});
  }
  for (const i32 step : {2, 4}) {
    measure<T>(conv::convolve, conv::direct, {16}, {10000}, step);
    measure<T>(conv::convolve, conv::direct, {7, 7}, {512, 512}, step);
  }
  for (const i32 n : {3, 7}) {
    measure<T>(conv::correlate, conv::direct, {10000}, {n});
    measure<T>(conv::correlate, conv::direct, {512, 512}, {n, n});
  }
  measure<T>(conv::convolve, conv::direct, {100}, {100});
  measure<T>(conv::convolve, conv::by_fft, {1000}, {1000});
  measure<T>(conv::convolve, conv::by_fft, {100000}, {1000});
  measure<T>(conv::convolve, conv::by_fft, {300, 300}, {100, 100});
}

const bool registered = [] {
  measure_all<double>();
  measure_all<float>();
  measure_all<cdouble>();
  measure_all<cfloat>();
  return true;
}();

}  // namespace
