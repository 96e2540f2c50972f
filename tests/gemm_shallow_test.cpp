// Products of a small depth: every element has the bits of its rule, whatever the shape.
#include "gemm_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class GemmShallow : public testing::Test {};
TYPED_TEST_SUITE(GemmShallow, all_types);

template <class T>
T rule(T beta, T c, T alpha, const dense<T>& a, const dense<T>& b, i64 i, i64 j) {
  const i64 k = a.columns;
  if (k == 1 && beta == T(0)) return a(i, 0) * (alpha * b(0, j));
  c = beta == T(0) ? T(0) : beta == T(1) ? c : c * beta;
  if (alpha == T(1)) {
    for (i64 l = 0; l < k; l++) c += a(i, l) * b(l, j);
    return c;
  }
  if (k == 1) return c + a(i, 0) * (alpha * b(0, j));
  T sum = a(i, 0) * b(0, j);
  for (i64 l = 1; l < k; l++) sum += a(i, l) * b(l, j);
  return c + alpha * sum;
}

TYPED_TEST(GemmShallow, RoundsByTheRule) {
  using T = TypeParam;
  const auto multiply = entry<blas::gemm<T>>(gemm_name<T>("x", ""));
  T other(1.7f);
  if constexpr (is_complex<T>) other = {1.7f, -0.3f};
  unsigned seed = 0;
  for (const char* letters : letter_pairs)
    for (i64 k = 1; k <= 10; k++)
      for (const i64 m : {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 30, 1030})
        for (const i64 n : {1, 2, 3, 7, 10, 37})
          for (const T alpha : {T(1), other}) {
            if (m * n > 11000) continue;
            // Whole numbers bring zeros of both signs.
            const bool whole = ++seed % 4 == 0;
            const auto a = stored<T>(letters[0], m, k, seed, whole);
            const auto b = stored<T>(letters[1], k, n, seed + 1, whole);
            const auto op_a = op(letters[0], a), op_b = op(letters[1], b);
            const T beta = seed % 3 == 0 ? T(0) : seed % 3 == 1 ? T(1) : other;
            // Without gaps a single row lies like a column.
            const auto before =
                seed / 2 % 2 ? stored<T>('N', m, n, 3, false) : random_matrix<T>(m, n, 3, false);
            guarded<T> c(beta == T(0) ? std::vector<T>(before.cells.size(), nan_value<T>())
                                      : before.cells);
            multiply(&letters[0], &letters[1], &m, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld,
                     &beta, c.data(), &before.ld);
            for (i64 j = 0; j < n; j++)
              for (i64 i = 0; i < m; i++) {
                ASSERT_TRUE(same_bits(c[i + j * before.ld],
                                      rule(beta, before(i, j), alpha, op_a, op_b, i, j)))
                    << letters << " " << m << "x" << n << "x" << k << " at " << i << "," << j;
              }
          }
}

TYPED_TEST(GemmShallow, AZeroAlphaReadsNoOperand) {
  using T = TypeParam;
  const auto multiply = entry<blas::gemm<T>>(gemm_name<T>("x", ""));
  const i64 size = 4;
  const std::vector<T> bad(16, nan_value<T>()), before = random_values<T>(16);
  const T one(1);
  for (const T alpha : {-T(0), nan_value<T>()}) {
    guarded<T> c(before);
    multiply("N", "N", &size, &size, &size, &alpha, bad.data(), &size, bad.data(), &size, &one,
             c.data(), &size);
    for (i64 i = 0; i < 16; i++) EXPECT_EQ(same_bits(c[i], before[std::size_t(i)]), alpha == T(0));
  }
}

}  // namespace
