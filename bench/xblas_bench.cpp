// Products with a square matrix. Operations are those of plain arithmetic; in extra precision (214)
// each product of doubles takes about fifty.
#include "qvx/xblas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

template <class T>
void gemv(benchmark::State& state) {
  const char letter = sizeof(T) == 4 ? 's' : sizeof(T) == 16 ? 'z' : is_complex<T> ? 'c' : 'd';
  const auto routine =
      entry<signature::gemv_x<T>>(std::string("qvx_xblas_tq9_blas_") + letter + "gemv_x");
  const auto precision = std::int32_t(state.range(0)), trans = std::int32_t(state.range(1));
  const i64 n = 500, one = 1;
  const T alpha = T(2), beta = T(3);
  const std::vector<T> a(std::size_t(n * n), T(1)), x(std::size_t(n), T(1));
  std::vector<T> y(x);
  run_flops<T>(state, (is_complex<T> ? 8 : 2) * double(n * n), [&] {
    routine(&trans, &n, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data(), &one,
            &precision);
  });
}
#define GEMV(T) \
  BENCHMARK(gemv<T>)->ArgNames({"precision", "trans"})->ArgsProduct({{211, 212, 214}, {111, 112}})
GEMV(float);
GEMV(double);
GEMV(cfloat);
GEMV(cdouble);

}  // namespace
