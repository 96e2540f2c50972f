// C += A*B of square, thin and flat shapes, also with the operands transposed, and its relatives.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;

// One product of an m x k matrix and a k x n one. `letters` refers to a string literal, so copies
// of the struct stay valid inside the registered benchmarks.
struct problem {
  const char* letters;
  i64 m, n, k;
  bool random = false, from_memory = false;
  // Tight leading dimensions, derived from the members above, which must therefore be declared
  // first. They are computed once: whoever changes m, n or k later has to set them again.
  i64 lda = letters[0] == 'N' ? m : k, ldb = letters[1] == 'N' ? k : n, ldc = m;

  std::string label(const std::string& name) const {
    const auto with = [](const char* mark, i64 x, i64 y, i64 z) {
      return std::to_string(x) + mark + std::to_string(y) + mark + std::to_string(z);
    };
    const std::string shape = name + "/" + letters + "/" + with("x", m, n, k);
    if (!random) return shape;
    return "random/" + shape + "/ld:" + with(",", lda, ldb, ldc) + (from_memory ? "/memory" : "");
  }
};

// A may be real beside a complex B and C.
template <class A, class T>
void measure(const std::string& name, const problem& p) {
  benchmark::RegisterBenchmark(p.label(name).c_str(), [=](benchmark::State& state) {
    // Looked up before the timing starts. The signature takes the type of the result first, while
    // measure() takes that of A first.
    const auto multiply = entry<signature::blas::gemm<T, A>>("qvx_blas_tq9_x" + name);
    // A transposed A is stored as k x m, so the number of columns changes along with the meaning
    // of `lda`; B follows the same pattern.
    operand<A> a(p.lda * (p.letters[0] == 'N' ? p.k : p.m), p.from_memory);
    operand<T> b(p.ldb * (p.letters[1] == 'N' ? p.n : p.k), p.from_memory);
    operand<T> c(p.ldc * p.n, p.from_memory);
    const T one(1);
    // A complex multiplication and addition take 6 + 2 real operations, a real times a complex 2 +
    // 2, and a real pair 1 + 1. The gemm3m kernels also count 8, although they multiply less, so
    // their rates compare directly with those of gemm.
    const double flops = (is_complex<A>   ? 8.0
                          : is_complex<T> ? 4.0
                                          : 2.0) *
                         double(p.m) * double(p.n) * double(p.k);
    run_flops<T>(state, flops, [&] {
      multiply(&p.letters[0], &p.letters[1], &p.m, &p.n, &p.k, &one, a.next(), &p.lda, b.next(),
               &p.ldb, &one, c.next(), &p.ldc);
    });
  });
}

// Up to some ten million products.
template <class T>
void measure_random(const std::string& name) {
  random_shapes random;
  for (int i = 0; i < 40; i++) {
    problem p{random.one_of({"NN", "TN", "NT", "TT"}), random.size(1, 2000), random.size(1, 2000),
              random.size(1, 2000)};
    while (p.m * p.n * p.k > 10'000'000) p.m = p.m / 2 + 1, p.n = p.n / 2 + 1, p.k = p.k / 2 + 1;
    // Set only now because the loop above may have shrunk the shape: 2000 x 2000 x 2000 ends at
    // 126 x 126 x 126 after four halvings. The added 1 keeps every side at 1 or more.
    p.lda = random.leading<T>(p.letters[0] == 'N' ? p.m : p.k);
    p.ldb = random.leading<T>(p.letters[1] == 'N' ? p.k : p.n);
    p.ldc = random.leading<T>(p.m);
    // `random` must be set before measure() builds the label, or the leading dimensions would be
    // missing from it.
    p.random = true, p.from_memory = random.one_of({false, true});
    measure<T, T>(name, p);
  }
}

template <class T>
void measure_all(const std::string& name) {
  for (const i64 n : {4, 8, 10, 16, 32, 64, 200, 1000}) measure<T, T>(name, {"NN", n, n, n});
  for (const char* letters : {"TN", "NT", "TT"})
    for (const i64 n : {16, 64, 1000}) measure<T, T>(name, {letters, n, n, n});
  // Naming the type of the first element lets the loop deduce a list of problems; the other braces
  // follow it.
  for (const problem& p : {problem{"NN", 2000, 1, 500},
                           {"NN", 2000, 4, 500},
                           {"NN", 1, 2000, 500},
                           {"NN", 4, 2000, 500},
                           {"NN", 1000, 1000, 4},
                           {"NN", 10, 10, 10000}})
    measure<T, T>(name, p);
  measure_random<T>(name);
}

const bool registered = [] {
  measure_all<float>("sgemm");
  measure_all<double>("dgemm");
  measure_all<cfloat>("cgemm");
  measure_all<cdouble>("zgemm");
  measure<cfloat, cfloat>("cgemm3m", {"NN", 1000, 1000, 1000});
  measure<cdouble, cdouble>("zgemm3m", {"NN", 1000, 1000, 1000});
  // Here A is real while B, C and the factors are complex.
  measure<float, cfloat>("scgemm", {"NN", 1000, 1000, 1000});
  measure<double, cdouble>("dzgemm", {"NN", 1000, 1000, 1000});
  return true;
}();

}  // namespace
