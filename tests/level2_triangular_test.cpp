#include "common/pivot.h"
#include "level2_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class Level2Triangular : public testing::Test {};
TYPED_TEST_SUITE(Level2Triangular, all_types);
template <class T>
class Level2ComplexTriangular : public testing::Test {};
TYPED_TEST_SUITE(Level2ComplexTriangular, complex_types);

// A triangle in memory and the matrix it stands for. The diagonal holds units times powers of two,
// so that whole numbers are solved exactly; where it counts as one it holds NaNs.
template <class T>
struct system_of_equations {
  triangle<T> stored;
  dense<T> matrix;
  std::vector<T> memory;

  system_of_equations(storage kind, char uplo, char diag, i64 n, i64 width = 0)
      : stored(kind, uplo, n, width), matrix(whole_matrix<T>(n, n)) {
    auto in_memory = matrix;
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < n; i++) {
        if (!stored.has(i, j)) matrix(i, j) = T(0);
        if (i != j) continue;
        in_memory(i, i) = T(i % 3 ? 2 : -1);
        if constexpr (is_complex<T>)
          if (i % 2) in_memory(i, i) = T{0, 4};
        matrix(i, i) = in_memory(i, i);
        if (diag == 'U') matrix(i, i) = T(1), in_memory(i, i) = nan_value<T>();
      }
    memory = stored.memory(in_memory);
  }
};

template <class T>
void check_product_and_solve(storage kind, i64 width, const std::string& product_name,
                             const std::string& solve_name) {
  for (const i64 n : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 33, 70})
    for (const char uplo : std::string("Ul"))
      for (const char trans : std::string("NtC"))
        for (const char diag : std::string("nU"))
          for (const i64 stride : {1, 2, -1}) {
            const system_of_equations<T> system(kind, uplo, diag, n, width);
            const auto& [stored, matrix, memory] = system;
            const auto x = random_values<T>(n, 2, true);
            const auto b = op(trans, matrix) * x;
            const auto run = [&](const std::string& routine, const std::vector<T>& from,
                                 const std::vector<T>& to) {
              guarded<T> vector(spread(from, stride));
              if (kind == storage::full)
                entry<blas::trmv<T>>(routine)(&uplo, &trans, &diag, &n, memory.data(), &stored.ld,
                                              vector.data(), &stride);
              else if (kind == storage::packed)
                entry<blas::tpmv<T>>(routine)(&uplo, &trans, &diag, &n, memory.data(),
                                              vector.data(), &stride);
              else
                entry<blas::tbmv<T>>(routine)(&uplo, &trans, &diag, &n, &width, memory.data(),
                                              &stored.ld, vector.data(), &stride);
              expect_equal(vector, spread(to, stride),
                           routine + " " + uplo + trans + diag + std::to_string(n) + " width " +
                               std::to_string(width) + " stride " + std::to_string(stride));
            };
            run(product_name, x, b);
            run(solve_name, b, x);
          }
}

TYPED_TEST(Level2Triangular, ProductsAndSolves) {
  using T = TypeParam;
  check_product_and_solve<T>(storage::full, 0, name<T>("x*trmv"),
                             name<T>(std::is_same_v<T, double> ? "x*trsv" : "*trsv"));
  check_product_and_solve<T>(storage::packed, 0, name<T>("*tpmv"), name<T>("*tpsv"));
  for (const i64 width : {0, 1, 2, 3, 4, 13, 100})
    check_product_and_solve<T>(storage::band, width, name<T>("*tbmv"), name<T>("*tbsv"));
}

// Where a unit triangle has nothing but its diagonal, x keeps its bits.
TYPED_TEST(Level2Triangular, KeepsNegativeZeros) {
  using T = TypeParam;
  const i64 one = 1;
  for (const char trans : std::string("NTC"))
    for (const i64 n : {1, 4, 9}) {
      const std::vector<T> a(std::size_t(n * n), T(1)), before(std::size_t(n), -T(0));
      auto x = before, y = before, z = before;
      entry<blas::trmv<T>>(name<T>("x*trmv"))("U", &trans, "U", &n, a.data(), &n, x.data(), &one);
      entry<blas::tpmv<T>>(name<T>("*tpmv"))("U", &trans, "U", &n, a.data(), y.data(), &one);
      entry<blas::trmv_in_thread<T>>(name<T>("x*trmv_in_thread"))(
          "U", &trans, "U", &n, a.data(), &n, z.data(), &one, &n, before.data());
      const std::size_t alone = std::size_t(trans == 'N' ? n - 1 : 0);
      for (const auto& result : {x, y, z})
        EXPECT_TRUE(same_bits(result[alone], -T(0))) << trans << n;
    }
}

// The slices of a product, each from its part of the matrix and the vector as it was before. An
// empty one does without the vector.
TYPED_TEST(Level2Triangular, SlicesMakeTheWhole) {
  using T = TypeParam;
  const auto slice = entry<blas::trmv_in_thread<T>>(name<T>("x*trmv_in_thread"));
  const i64 n = 29, cuts[] = {0, 3, 4, 15, 15, 29};
  for (const char uplo : std::string("UL"))
    for (const char trans : std::string("NTC"))
      for (const i64 stride : {1, 3, -2}) {
        const system_of_equations<T> system(storage::full, uplo, 'N', n);
        const auto& [stored, matrix, memory] = system;
        const auto x = random_values<T>(n, 2, true);
        guarded<T> result(spread(x, stride));
        for (int s = 4; s >= 0; s--) {
          const i64 first = cuts[s], m = cuts[s + 1] - first;
          const bool to_the_end = stored.upper == (trans == 'N');
          const i64 begin = to_the_end ? first : 0, length = (to_the_end ? n : cuts[s + 1]) - begin;
          const i64 row = trans == 'N' ? first : begin, column = trans == 'N' ? begin : first;
          const i64 lowest = stride > 0 ? first : cuts[s + 1] - 1;
          slice(&uplo, &trans, "N", &length, memory.data() + row + column * stored.ld, &stored.ld,
                result.data() + (m ? place(lowest, n, stride) : 0), &stride, &m,
                m ? x.data() + begin : nullptr);
        }
        expect_equal(result, spread(op(trans, matrix) * x, stride),
                     std::string("slices ") + uplo + trans + std::to_string(stride));
      }
}

// A slice takes an infinity as the whole product does.
TYPED_TEST(Level2ComplexTriangular, SlicesLeaveInfinities) {
  using T = TypeParam;
  const auto slice = entry<blas::trmv_in_thread<T>>(name<T>("x*trmv_in_thread"));
  const i64 n = 8, m = 4, one = 1;
  const real_of<T> infinity = std::numeric_limits<real_of<T>>::infinity();
  const std::vector<T> a(n * n, T{1, 1});
  std::vector<T> x(n, T{1, 1});
  x[6].re = infinity;
  for (const char trans : std::string("NT")) {
    std::vector<T> whole = x, part(x.begin(), x.begin() + m);
    const char uplo = trans == 'N' ? 'U' : 'L';
    entry<blas::trmv<T>>(name<T>("x*trmv"))(&uplo, &trans, "N", &n, a.data(), &n, whole.data(),
                                            &one);
    slice(&uplo, &trans, "N", &n, a.data(), &n, part.data(), &one, &m, x.data());
    for (i64 i = 0; i < m; i++) {
      EXPECT_EQ(whole[i], (T{infinity, infinity})) << trans;
      EXPECT_EQ(part[i], whole[i]) << trans;
    }
  }
}

// Quotients of complex numbers whose squares or products are out of range, also where only their
// smaller parts are, and by zero.
TYPED_TEST(Level2ComplexTriangular, ComplexQuotients) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto solve = entry<blas::tpmv<T>>(name<T>("*tpsv"));
  const i64 one = 1;
  const bool wide = sizeof(R) == 8;
  const R large = wide ? 0x1p600 : 0x1p120f, tiny = wide ? R(0x1p-1060) : 0x1p-140f;
  const R small = wide ? 0x1p-200 : 0x1p-30f, largest = wide ? R(0x1p1023) : 0x1p127f;
  const R infinity = std::numeric_limits<R>::infinity();
  const struct {
    T a, b, x;
  } rows[] = {{{large, large}, {large, 0}, {R(0.5), R(-0.5)}},
              {{tiny, 0}, {tiny, 0}, {1, 0}},
              {{0, large}, {tiny, tiny}, {0, 0}},
              {{tiny, 0}, {0, 0}, {0, 0}},
              {{small, 0}, {1, tiny}, {1 / small, tiny / small}},
              {{small, 0}, {largest, 1}, {infinity, 1 / small}},
              {{small, tiny}, {largest, 0}, {infinity, -(largest * tiny / small / small)}},
              {{0, 2}, {4, 6}, {3, -2}},
              {{-9, -6}, {45, 30}, {-5, 0}}};
  for (const auto& row : rows) {
    T x = row.b;
    solve("U", "N", "N", &one, &row.a, &x, &one);
    EXPECT_EQ(x, row.x) << real(row.a);
    x = row.b;
    const T conjugated = conj(row.a);
    solve("L", "C", "N", &one, &conjugated, &x, &one);
    EXPECT_EQ(x, row.x) << real(row.a);
    const T many[2] = {row.b, row.b};
    T quotients[2];
    store(quotients, pivot<T>(row.a).divide(load(many), width<T>));
    EXPECT_EQ(quotients[width<T> - 1], row.x) << real(row.a);
  }
  for (const T b : {T(1), T(0)}) {
    T x = b;
    const T zero(0);
    solve("U", "T", "N", &one, &zero, &x, &one);
    EXPECT_TRUE(std::isnan(x.re) && std::isnan(x.im));
  }
}

}  // namespace
