// Products with a matrix. Operations are those of plain arithmetic; in extra precision (214) each
// product of doubles takes about fifty.
#include "qvx/xblas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

struct problem {
  std::int32_t precision, trans;
  i64 m = 500, n = 500;
  bool random = false, from_memory = false;
  i64 lda = m;

  std::string label(const std::string& name) const {
    const std::string codes =
        name + "/precision:" + std::to_string(precision) + "/trans:" + std::to_string(trans);
    if (!random) return codes;
    return "random/" + codes + '/' + std::to_string(m) + 'x' + std::to_string(n) +
           "/ld:" + std::to_string(lda) + (from_memory ? "/memory" : "");
  }
};

template <class T>
void measure(const std::string& name, const problem& p) {
  benchmark::RegisterBenchmark(p.label(name).c_str(), [=](benchmark::State& state) {
    const auto gemv = entry<signature::gemv_x<T>>("qvx_xblas_tq9_blas_" + name);
    // Only the matrix may come from memory; x and y are reused by every call.
    operand<T> a(p.lda * p.n, p.from_memory);
    const i64 one = 1;
    // Each call updates the y of the last one. Halving it first lets y settle near twice alpha *
    // op(A) * x, where a beta of 1 would let it grow with the number of iterations.
    const T alpha = T(2), beta = T(real_of<T>(0.5));
    // As long as the longer side, so that x and y fit whether or not the matrix is transposed.
    const std::vector<T> x(std::size_t(std::max(p.m, p.n)), T(1));
    std::vector<T> y(x);
    // One multiplication and one addition for each element, or four of each if complex: 500 x 500
    // makes 500,000 or 2,000,000. The count ignores the precision, so extra precision shows as a
    // lower share.
    run_flops<T>(state, (is_complex<T> ? 8 : 2) * double(p.m * p.n), [&] {
      gemv(&p.trans, &p.m, &p.n, &alpha, a.next(), &p.lda, x.data(), &one, &beta, y.data(), &one,
           &p.precision);
    });
  });
}

template <class T>
void measure_all(const std::string& name) {
  for (const std::int32_t precision : {211, 212, 214})
    for (const std::int32_t trans : {111, 112}) measure<T>(name, {precision, trans});
  random_shapes random;
  for (int i = 0; i < 12; i++) {
    problem p{random.one_of({211, 212, 214}), random.one_of({111, 112}), random.size(1, 2000),
              random.size(1, 2000)};
    while (p.m * p.n > 50000) p.m = p.m / 2 + 1, p.n = p.n / 2 + 1;
    // Set after the halving, since columns may not be closer than the final m.
    p.lda = random.leading<T>(p.m);
    p.random = true, p.from_memory = random.one_of({false, true});
    measure<T>(name, p);
  }
}

const bool registered = [] {
  measure_all<float>("sgemv_x");
  measure_all<double>("dgemv_x");
  measure_all<cfloat>("cgemv_x");
  measure_all<cdouble>("zgemv_x");
  return true;
}();

}  // namespace
