// The multiply for a depth of 1.
#include "gemm_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class GemmRankOne : public testing::Test {
 protected:
  blas::gemmger<T>* call =
      entry<blas::gemmger<T>>(std::string("qvx_blas_tq9_x") + letter<T> + "gemmger");
};
TYPED_TEST_SUITE(GemmRankOne, all_types);
template <class T>
class GemmComplexRankOne : public GemmRankOne<T> {};
TYPED_TEST_SUITE(GemmComplexRankOne, complex_types);

template <class T>
T operation(char letter, T x) {
  return std::string("NnTt").find(letter) == std::string::npos ? conj(x) : x;
}

TYPED_TEST(GemmRankOne, RoundsByTheRule) {
  using T = TypeParam;
  const T other = random_values<T>(1, 7)[0];
  unsigned seed = 0;
  for (const char* letters : {"NN", "tC", "cT", "CR"})
    for (const i64 m : {1, 2, 3, 4, 7, 8, 13, 66})
      for (const i64 n : {1, 2, 5, 8, 9})
        for (const i64 incx : {1, 3, 0, -2})
          for (const i64 incy : {1, -1, 4})
            for (const T alpha : {T(1), other})
              for (const T beta : {T(0), -T(0), T(1), other}) {
                const i64 ld = m == 3 && n == 9 ? 1024 : m + 2;  // whole pages as well
                const auto x = random_values<T>(m * 3, ++seed), y = random_values<T>(n * 4, seed);
                const T* first_x = x.data() + (incx < 0 ? x.size() - 1 : 0);
                const T* first_y = y.data() + (incy < 0 ? y.size() - 1 : 0);
                const auto before = beta == T(0)
                                        ? std::vector<T>(std::size_t(ld * n), nan_value<T>())
                                        : random_values<T>(ld * n, seed + 1);
                guarded<T> c(before, int(seed % 4));
                this->call(&letters[0], &letters[1], &m, &n, &alpha, first_x, &incx, first_y, &incy,
                           &beta, c.data(), &ld);
                for (i64 j = 0; j < n; j++)
                  for (i64 i = 0; i < ld; i++) {
                    T expected = before[std::size_t(i + j * ld)];
                    if (i < m) {
                      const T product = operation(letters[0], first_x[i * incx]) *
                                        (alpha * operation(letters[1], first_y[j * incy]));
                      expected = beta == T(0)   ? product
                                 : beta == T(1) ? expected + product
                                                : beta * expected + product;
                    }
                    ASSERT_TRUE(same_bits(c[i + j * ld], expected))
                        << letters << " " << m << "x" << n << " at " << i << "," << j;
                  }
              }
}

// An alpha of one is no factor: the other part of an infinite element stays finite.
TYPED_TEST(GemmComplexRankOne, AnAlphaOfOneLeavesInfinities) {
  using T = TypeParam;
  const real_of<T> infinity = std::numeric_limits<real_of<T>>::infinity();
  const T x{1, 1}, y{infinity, 1}, one(1), zero(0);
  const i64 n = 1;
  T c;
  this->call("N", "N", &n, &n, &one, &x, &n, &y, &n, &zero, &c, &n);
  EXPECT_EQ(c, (T{infinity, infinity}));
  entry<blas::gemm<T>>(gemm_name<T>("x", ""))("N", "N", &n, &n, &n, &one, &x, &n, &y, &n, &zero, &c,
                                              &n);
  EXPECT_EQ(c, (T{infinity, infinity}));
}

TYPED_TEST(GemmRankOne, AZeroAlphaOnlyScales) {
  using T = TypeParam;
  const i64 m = 13, n = 3, one = 1, ld = 13, none = 0;
  const T alpha = -T(0), unit = T(1), zero = T(0), two = T(2);
  guarded<T> c(std::vector<T>(std::size_t(m * n), nan_value<T>()));
  this->call("N", "N", &m, &n, &alpha, nullptr, &one, nullptr, &one, &unit, c.data(), &ld);
  EXPECT_FALSE(c[5] == c[5]);
  this->call("N", "N", &m, &none, &unit, nullptr, nullptr, nullptr, nullptr, &zero, nullptr,
             nullptr);
  this->call("N", "N", &m, &n, &alpha, nullptr, &one, nullptr, &one, &zero, c.data(), &ld);
  for (i64 i = 0; i < m * n; i++) ASSERT_TRUE(same_bits(c[i], T(0)));
  c[17] = T(3);
  this->call("N", "N", &m, &n, &alpha, nullptr, &one, nullptr, &one, &two, c.data(), &ld);
  EXPECT_TRUE(c[17] == T(6));
}

}  // namespace
