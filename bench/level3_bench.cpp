// Symmetric and triangular problems: square ones, and narrow triangles with 1,000 right-hand sides.
// Only the operations that are needed count: half as many for a triangle as for a whole matrix.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

struct problem {
  std::string routine;
  const char *side, *uplo, *trans;  // An update has no side, a symmetric product no transposition.
  i64 m, n;                         // the size of B; an update's order and depth
  bool random = false, from_memory = false;

  bool is_update() const { return routine.starts_with("syr"); }
  i64 order() const { return is_update() || *side == 'L' ? m : n; }
  // The sizes of A. An update's B has the same, other results those of B.
  i64 rows_of_a() const { return is_update() && *trans == 'T' ? n : order(); }
  i64 columns_of_a() const { return is_update() && *trans == 'N' ? n : order(); }
  i64 rows_of_b() const { return is_update() ? rows_of_a() : m; }
  i64 columns_of_b() const { return is_update() ? columns_of_a() : n; }

  i64 lda = rows_of_a(), ldb = rows_of_b(), ldc = m;

  std::string label(const std::string& type) const {
    const std::string shape = type + routine + "/" + side + uplo + trans + "/" + std::to_string(m) +
                              "x" + std::to_string(n);
    if (!random) return shape;
    return "random/" + shape + "/ld:" + std::to_string(lda) + "," + std::to_string(ldb) + "," +
           std::to_string(ldc) + (from_memory ? "/memory" : "");
  }
};

template <class T>
void measure(const std::string& type, const problem& p) {
  benchmark::RegisterBenchmark(p.label(type).c_str(), [=](benchmark::State& state) {
    operand<T> a(p.lda * p.columns_of_a(), p.from_memory);
    operand<T> b(p.ldb * p.columns_of_b(), p.from_memory);
    operand<T> c(p.ldc * (p.is_update() ? p.m : p.n), p.from_memory);
    const T one(1), half(real_of<T>(0.5));
    const std::string name = "qvx_blas_tq9_x" + type + p.routine;
    const bool whole = p.routine == "syr2k" || p.routine == "symm";
    const double products = double(p.order()) * double(p.m) * double(p.n) / (whole ? 1 : 2);
    const auto time = [&](auto&& call) {
      run_flops<T>(state, products * (is_complex<T> ? 8 : 2), call);
    };
    if (p.routine == "syrk")
      time([&, update = entry<blas::syrk<T>>(name)] {
        update(p.uplo, p.trans, &p.m, &p.n, &half, a.next(), &p.lda, &one, c.next(), &p.ldc);
      });
    else if (p.routine == "syr2k")
      time([&, update = entry<blas::syr2k<T>>(name)] {
        update(p.uplo, p.trans, &p.m, &p.n, &half, a.next(), &p.lda, b.next(), &p.ldb, &one,
               c.next(), &p.ldc);
      });
    else if (p.routine == "symm")
      time([&, multiply = entry<blas::symm<T>>(name)] {
        multiply(p.side, p.uplo, &p.m, &p.n, &half, a.next(), &p.lda, b.next(), &p.ldb, &one,
                 c.next(), &p.ldc);
      });
    else  // With a diagonal of ones, so that B stays in range.
      time([&, apply = entry<blas::trmm<T>>(name)] {
        apply(p.side, p.uplo, p.trans, "U", &p.m, &p.n, &one, a.next(), &p.lda, b.next(), &p.ldb);
      });
  });
}

// Up to some three million products.
template <class T>
void measure_random(const std::string& type) {
  random_shapes random;
  for (int i = 0; i < 6; i++)
    for (const char* routine : {"trsm", "trmm", "syrk", "syr2k", "symm"}) {
      problem p{routine,
                random.one_of({"L", "R"}),
                random.one_of({"L", "U"}),
                random.one_of({"N", "T"}),
                random.size(1, 2000),
                random.size(1, 2000)};
      while (p.order() * p.m * p.n > 3'000'000) p.m = p.m / 2 + 1, p.n = p.n / 2 + 1;
      p.lda = random.leading<T>(p.rows_of_a());
      p.ldb = random.leading<T>(p.rows_of_b());
      p.ldc = random.leading<T>(p.m);
      p.random = true, p.from_memory = random.one_of({false, true});
      measure<T>(type, p);
    }
}

template <class T>
void measure_all(const std::string& type) {
  for (const i64 n : {8, 100, 1000})
    for (const char* routine : {"trsm", "trmm", "syrk", "syr2k", "symm"})
      measure<T>(type, {routine, "L", "L", "N", n, n});
  for (const i64 order : {8, 32}) {
    measure<T>(type, {"trsm", "L", "L", "N", order, 1000});
    measure<T>(type, {"trsm", "R", "L", "N", 1000, order});
    measure<T>(type, {"trmm", "R", "L", "N", 1000, order});
  }
  measure_random<T>(type);
}

const bool registered = [] {
  measure_all<float>("s");
  measure_all<double>("d");
  measure_all<cfloat>("c");
  measure_all<cdouble>("z");
  return true;
}();

}  // namespace
