// Orders 10 and 100 lie in the first cache, 400 in the second; 2000 waits for the memory.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

const i64 largest = 2000, one = 1;
i64 n;  // the order of the moment

// Times a routine that multiplies and adds `per_element` times for each element of a full matrix.
template <class Routine, class T, class... Arguments>
void measure(const std::string& name, const std::string& form, double per_element,
             Arguments*... arguments) {
  for (const i64 order : {10, 100, 400, 2000})
    benchmark::RegisterBenchmark(
        (name + form + "/" + std::to_string(order)).c_str(), [=](benchmark::State& state) {
          const auto routine = entry<Routine>("qvx_blas_tq9_" + name);
          n = order;
          const double flops = double(n) * double(n) * per_element * (is_complex<T> ? 8 : 2);
          run_flops<T>(state, flops, [=] { routine(arguments...); });
        });
}

template <class T>
void measure_all(const std::string& p) {
  using R = real_of<T>;
  static const T factor = T(R(1e-9)), unit = T(1);
  static std::vector<T> a(largest * largest), x(largest, T(R(1e-9))), y = x;
  for (i64 i = 0; i < largest; i++) a[std::size_t(i * (largest + 1))] = T(1);
  T *const m = a.data(), *const u = x.data(), *const v = y.data();
  const std::string symmetric = is_complex<T> ? p + "he" : "x" + p + "sy";
  for (const char* trans : {"N", "T"}) {
    measure<blas::gemv<T>, T>("x" + p + "gemv", trans, 1, trans, &n, &n, &factor, m, &largest, u,
                              &one, &unit, v, &one);
    measure<blas::trmv<T>, T>("x" + p + "trmv", trans, 0.5, "U", trans, "N", &n, m, &largest, u,
                              &one);
    measure<blas::trmv<T>, T>((p == "d" ? "x" : "") + p + "trsv", trans, 0.5, "L", trans, "N", &n,
                              m, &largest, u, &one);
  }
  measure<blas::symv<T>, T>(symmetric + "mv", "", 1, "L", &n, &factor, m, &largest, u, &one, &unit,
                            v, &one);
  measure<blas::syr2<T>, T>(symmetric + "r2", "", 1, "L", &n, &factor, u, &one, v, &one, m,
                            &largest);
  measure<blas::ger<T>, T>("x" + p + (is_complex<T> ? "geru" : "ger"), "", 1, &n, &n, &factor, u,
                           &one, v, &one, m, &largest);
}

const bool registered = [] {
  measure_all<float>("s");
  measure_all<double>("d");
  measure_all<cfloat>("c");
  measure_all<cdouble>("z");
  return true;
}();

}  // namespace
