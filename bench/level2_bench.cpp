// Orders up to 100 lie in the first cache, 400 in the second; 2000 waits for the memory.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

const i64 largest = 2000, one = 1;
i64 n, k;  // the order of the moment, and how many diagonals a band has on each side

struct shape {
  i64 n, k;

  double elements() const { return double(n) * double(k ? 2 * k + 1 : n); }
  std::string name() const { return std::to_string(n) + (k ? "/" + std::to_string(k) : ""); }
};
const std::vector<shape> full = {{4, 0}, {10, 0}, {100, 0}, {400, 0}, {2000, 0}},
                         bands = {{1000, 1}, {1000, 3}, {1000, 20}, {1000, 100}};

// Times a routine that multiplies and adds `per_element` times for each element of a full or band
// matrix.
template <class Routine, class T, class... Arguments>
void measure(const std::string& name, const std::string& form, const std::vector<shape>& shapes,
             double per_element, Arguments*... arguments) {
  for (const shape& s : shapes)
    benchmark::RegisterBenchmark(
        (name + form + "/" + s.name()).c_str(), [=](benchmark::State& state) {
          const auto routine = entry<Routine>("qvx_blas_tq9_" + name);
          n = s.n, k = s.k;
          const double flops = s.elements() * per_element * (is_complex<T> ? 8 : 2);
          run_flops<T>(state, flops, [=] { routine(arguments...); });
        });
}

template <class T>
void measure_all(const std::string& p) {
  using R = real_of<T>;
  static const T factor = T(R(1e-9)), unit = T(1);
  static std::vector<T> a(largest * largest), x(largest, T(R(1e-9))), y = x;
  static std::vector<T> packed(largest * largest), band(largest * largest);
  for (i64 i = 0; i < largest; i++) a[std::size_t(i * (largest + 1))] = T(1);
  // Ones on the diagonals of lower triangles, whatever their order is.
  std::fill(packed.begin(), packed.end(), T(1));
  for (i64 i = 0; i < largest; i++) band[std::size_t(i * largest)] = T(1);
  T *const m = a.data(), *const u = x.data(), *const v = y.data();
  T *const ap = packed.data(), *const ab = band.data();
  const std::string he = is_complex<T> ? p + "he" : "x" + p + "sy";
  const std::string hp = p + (is_complex<T> ? "hp" : "sp"), hb = p + (is_complex<T> ? "hb" : "sb");
  for (const char* trans : {"N", "T"}) {
    measure<blas::gemv<T>, T>("x" + p + "gemv", trans, full, 1, trans, &n, &n, &factor, m, &largest,
                              u, &one, &unit, v, &one);
    measure<blas::gbmv<T>, T>(p + "gbmv", trans, bands, 1, trans, &n, &n, &k, &k, &factor, ab,
                              &largest, u, &one, &unit, v, &one);
    for (const char* uplo : {"U", "L"}) {
      const std::string form = std::string(uplo) + trans;
      measure<blas::trmv<T>, T>("x" + p + "trmv", form, full, 0.5, uplo, trans, "N", &n, m,
                                &largest, u, &one);
      measure<blas::trmv<T>, T>((p == "d" ? "x" : "") + p + "trsv", form, full, 0.5, uplo, trans,
                                "N", &n, m, &largest, u, &one);
    }
    measure<blas::tbmv<T>, T>(p + "tbmv", trans, bands, 0.5, "L", trans, "N", &n, &k, ab, &largest,
                              u, &one);
    measure<blas::tbmv<T>, T>(p + "tbsv", trans, bands, 0.5, "L", trans, "N", &n, &k, ab, &largest,
                              u, &one);
  }
  measure<blas::symv<T>, T>(he + "mv", "", full, 1, "L", &n, &factor, m, &largest, u, &one, &unit,
                            v, &one);
  measure<blas::spmv<T>, T>(hp + "mv", "", full, 1, "L", &n, &factor, ap, u, &one, &unit, v, &one);
  measure<blas::sbmv<T>, T>(hb + "mv", "", bands, 1, "L", &n, &k, &factor, ab, &largest, u, &one,
                            &unit, v, &one);
  measure<blas::syr2<T>, T>(he + "r2", "", full, 1, "L", &n, &factor, u, &one, v, &one, m,
                            &largest);
  measure<blas::ger<T>, T>("x" + p + (is_complex<T> ? "geru" : "ger"), "", full, 1, &n, &n, &factor,
                           u, &one, v, &one, m, &largest);
}

const bool registered = [] {
  measure_all<float>("s");
  measure_all<double>("d");
  measure_all<cfloat>("c");
  measure_all<cdouble>("z");
  return true;
}();

}  // namespace
