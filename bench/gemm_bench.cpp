// C += A*B of square, thin and flat shapes, also with the operands transposed, and its relatives.
#include <random>

#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

struct problem {
  i64 m, n, k;
};

template <class T>
std::vector<T> small_values(i64 count) {
  std::mt19937 random(1);
  std::vector<T> values(std::size_t(count), T(0));
  for (T& x : values) x = T(real_of<T>(random() / 4294967296.0 - 0.5));
  return values;
}

// A may be real beside a complex B and C.
template <class A, class T>
void measure(const std::string& name, const char* letters, problem p) {
  const std::string shape =
      std::to_string(p.m) + "x" + std::to_string(p.n) + "x" + std::to_string(p.k);
  benchmark::RegisterBenchmark(
      (name + "/" + letters + "/" + shape).c_str(), [=](benchmark::State& state) {
        const auto multiply = entry<signature::blas::gemm<T, A>>("qvx_blas_tq9_x" + name);
        const auto a = small_values<A>(p.m * p.k);
        const auto b = small_values<T>(p.k * p.n);
        auto c = small_values<T>(p.m * p.n);
        const i64 lda = letters[0] == 'N' ? p.m : p.k, ldb = letters[1] == 'N' ? p.k : p.n;
        const T one(1);
        const double flops = 2.0 *
                             (is_complex<A>   ? 4
                              : is_complex<T> ? 2
                                              : 1) *
                             double(p.m * p.n * p.k);
        run_flops<T>(state, flops, [&] {
          multiply(&letters[0], &letters[1], &p.m, &p.n, &p.k, &one, a.data(), &lda, b.data(), &ldb,
                   &one, c.data(), &p.m);
        });
      });
}

template <class T>
void measure_all(const std::string& name) {
  for (const i64 n : {4, 8, 10, 16, 32, 64, 200, 1000}) measure<T, T>(name, "NN", {n, n, n});
  for (const char* letters : {"TN", "NT", "TT"})
    for (const i64 n : {16, 64, 1000}) measure<T, T>(name, letters, {n, n, n});
  for (const problem& p : {problem{2000, 1, 500},
                           {2000, 4, 500},
                           {1, 2000, 500},
                           {4, 2000, 500},
                           {1000, 1000, 4},
                           {10, 10, 10000}})
    measure<T, T>(name, "NN", p);
}

const bool registered = [] {
  measure_all<float>("sgemm");
  measure_all<double>("dgemm");
  measure_all<cfloat>("cgemm");
  measure_all<cdouble>("zgemm");
  measure<cfloat, cfloat>("cgemm3m", "NN", {1000, 1000, 1000});
  measure<cdouble, cdouble>("zgemm3m", "NN", {1000, 1000, 1000});
  measure<float, cfloat>("scgemm", "NN", {1000, 1000, 1000});
  measure<double, cdouble>("dzgemm", "NN", {1000, 1000, 1000});
  return true;
}();

}  // namespace
