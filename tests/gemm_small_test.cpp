// Products of tiny matrices: every element has the bits of its rule.
#include "blas/level3/gemm/small.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::gemm;
using namespace qvx::test;
using i64 = std::int64_t;

// op(X) of the wanted size, in columns longer than needed, with NaN between them.
template <class T>
struct stored {
  std::vector<T> cells;
  matrix_view<const T> view;

  stored(char letter, i64 rows, i64 columns, unsigned seed) {
    const bool plain = letter == 'N';
    const i64 height = plain ? rows : columns, width = plain ? columns : rows, ld = height + 2;
    cells.assign(std::size_t(ld * width), nan_value<T>());
    // Whole numbers bring zeros of both signs.
    const auto values = random_values<T>(height * width, seed, seed % 4 == 0);
    for (i64 i = 0; i < height * width; i++)
      cells[std::size_t(i / height * ld + i % height)] = values[std::size_t(i)];
    view = operation<const T>(&letter, cells.data(), ld);
  }
};

template <class T>
T rule(T c, T alpha, i64 k, bool in_pairs, const matrix_view<const T>& a,
       const matrix_view<const T>& b, i64 i, i64 j) {
  const auto p = [&](i64 l) { return a(i, l) * b(l, j); };
  if (alpha == T(1)) {
    for (i64 l = 0; l < k; l++) c += p(l);
    return c;
  }
  if (k == 1) return c + a(i, 0) * (alpha * b(0, j));
  T sum = p(0) + p(1);
  if (in_pairs) sum += p(2) + p(3);
  for (i64 l = in_pairs ? 4 : 2; l < k; l++) sum += p(l);
  return c + alpha * sum;
}

template <class T>
class GemmSmall : public testing::Test {};
TYPED_TEST_SUITE(GemmSmall, all_types);

TYPED_TEST(GemmSmall, RoundsByTheRule) {
  using T = TypeParam;
  const T other = T(0.7) + (is_complex<T> ? random_values<T>(1)[0] : T(0));
  unsigned seed = 0;
  for (const char* letters : {"NN", "NT", "NC", "TN", "TT", "TC", "CN", "CT", "CC"})
    for (i64 k = 1; k <= 10; k++)
      for (i64 m = 1; m <= 10; m++)
        for (const i64 n : {1, 2, 3, 6, 9, 10})
          for (const T alpha : {T(1), other}) {
            const stored<T> a(letters[0], m, k, ++seed), b(letters[1], k, n, seed + 1);
            const i64 ld = m + 1;
            const bool clear = seed % 3 == 0;
            const std::vector<T> before = random_values<T>(ld * n, seed + 2);
            guarded<T> c(clear ? std::vector<T>(before.size(), nan_value<T>()) : before);
            small_k(m, n, k, alpha, a.view, b.view, clear, matrix_view<T>{c.data(), 1, ld});
            const bool alone = letters[0] == 'N' && letters[1] != 'N';
            for (i64 j = 0; j < n; j++)
              for (i64 i = 0; i < ld; i++) {
                T expected = !clear  ? before[std::size_t(i + j * ld)]
                             : i < m ? T(0)
                                     : nan_value<T>();
                const bool in_pairs =
                    std::is_same_v<T, float> && k >= 4 && !alone && i >= m - m % 4;
                if (i < m) expected = rule(expected, alpha, k, in_pairs, a.view, b.view, i, j);
                ASSERT_TRUE(same_bits(c[i + j * ld], expected))
                    << letters << " " << m << "x" << n << "x" << k << " at " << i << "," << j;
              }
          }
}

TYPED_TEST(GemmSmall, AZeroAlphaLeavesCAlone) {
  using T = TypeParam;
  const std::vector<T> bad(16, nan_value<T>());
  const matrix_view<const T> nans{bad.data(), 1, 4};
  guarded<T> c(random_values<T>(16));
  const std::vector<T> before(c.data(), c.data() + 16);
  const matrix_view<T> to{c.data(), 1, 4};
  small_k(4, 4, 4, -T(0), nans, nans, false, to);
  for (i64 i = 0; i < 16; i++) EXPECT_TRUE(same_bits(c[i], before[std::size_t(i)]));
  small_k(4, 4, 4, nan_value<T>(), nans, nans, false, to);
  for (i64 i = 0; i < 16; i++) EXPECT_FALSE(c[i] == c[i]);
}

TEST(GemmSmallSizes, AreThoseThatStayInRegisters) {
  EXPECT_TRUE(is_small(1, 1, 1));
  EXPECT_TRUE(is_small(10, 10, 10));
  EXPECT_FALSE(is_small(11, 1, 1));
  EXPECT_FALSE(is_small(1, 1, 11));
  EXPECT_FALSE(is_small(1, 1, 0));
}

}  // namespace
