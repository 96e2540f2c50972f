#include "lapack_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

enum class kind { general, symmetric, hermitian };

// A norm of the whole matrix from moduli in wider precision.
template <class W>
long double norm(char letter, const dense<W>& a) {
  long double largest = 0, squares = 0;
  std::vector<long double> sums(std::size_t(letter == 'I' ? a.rows : a.columns));
  for (i64 j = 0; j < a.columns; j++)
    for (i64 i = 0; i < a.rows; i++) {
      const long double modulus = std::abs(a(i, j));
      largest = std::max(largest, modulus);
      squares += modulus * modulus;
      sums[std::size_t(letter == 'I' ? i : j)] += modulus;
    }
  if (letter == 'M') return largest;
  if (letter == 'F' || letter == 'E') return std::sqrt(squares);
  if (letter != 'I' && letter != 'O' && letter != '1') return 0;
  return sums.empty() ? 0 : *std::max_element(sums.begin(), sums.end());
}

template <class T>
class LapackNorms : public testing::Test {
 protected:
  using R = real_of<T>;

  // The norm of an m by n matrix whose last row lies `ld` elements apart from the next first one.
  static R call(kind k, char letter, char uplo, i64 m, i64 n, const T* a, i64 ld, R* work) {
    if (k == kind::general)
      return lapack<T, signature::lange<T>>("x*lange")(&letter, &m, &n, a, &ld, work);
    return lapack<T, signature::lansy<T>>(k == kind::symmetric ? "x*lansy" : "x*lanhe")(
        &letter, &uplo, &n, a, &ld, work);
  }
  static std::vector<kind> kinds() {
    if (is_complex<T>) return {kind::general, kind::symmetric, kind::hermitian};
    return {kind::general, kind::symmetric};
  }
  // What the routine reads of a matrix.
  static bool reads(kind k, char uplo, i64 i, i64 j) {
    return k == kind::general || (uplo == 'U' || uplo == 'u' ? i <= j : i >= j);
  }
  // The matrix as it is stored, and whole.
  static void make(kind k, char uplo, i64 m, i64 n, R scale, dense<T>& stored,
                   dense<wide<T>>& whole) {
    stored = random_matrix<T>(m, n, unsigned(m + 3 * n));
    for (T& x : stored.cells) x = scale * x;
    whole = widened(stored);
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < m; i++)
        if (!reads(k, uplo, i, j)) {
          whole(i, j) = whole(j, i);
          stored(i, j) = nan_value<T>();
        }
    if constexpr (is_complex<T>)
      for (i64 j = 0; k == kind::hermitian && j < n; j++) {
        whole(j, j) = stored(j, j).re;
        stored(j, j).im = std::numeric_limits<R>::quiet_NaN();
      }
  }
};
TYPED_TEST_SUITE(LapackNorms, all_types);

TYPED_TEST(LapackNorms, OfAllShapesAndSizes) {
  using T = TypeParam;
  using R = real_of<T>;
  const R largest = std::numeric_limits<R>::max() / 1000, smallest = std::numeric_limits<R>::min();
  for (const kind k : this->kinds())
    for (const char uplo : {'U', 'u', 'L', 'X'})
      for (const i64 n : {1, 2, 3, 4, 7, 12, 20, 39})
        for (const i64 m : {1, 2, 5, 19, 39, 600})
          for (const R scale : {R(1), largest, smallest, std::sqrt(smallest) / 1000}) {
            if (k == kind::general ? uplo != 'X' : m != 1) continue;
            const i64 rows = k == kind::general ? m : n, ld = rows + 1;
            dense<T> a;
            dense<wide<T>> whole;
            this->make(k, uplo, rows, n, scale, a, whole);
            auto cells = stored(a, ld);
            for (const char letter : {'M', 'm', 'O', 'o', '1', 'I', 'i', 'F', 'f', 'E', 'e', 'N'}) {
              guarded<R> work(std::vector<R>(std::size_t(std::max(rows, n)), nan_value<R>()));
              const auto expected = norm(char(std::toupper(letter)), whole);
              const auto found =
                  this->call(k, letter, uplo, rows, n, cells.data(), ld, work.data());
              ASSERT_LE(std::abs(found - expected),
                        expected * 20 * std::numeric_limits<R>::epsilon())
                  << letter << ' ' << uplo << ' ' << rows << " x " << n << " times " << scale;
              if (k == kind::general && std::toupper(letter) == 'I')
                for (i64 i = 0; i < rows; i++) {
                  long double sum = 0;
                  for (i64 j = 0; j < n; j++) sum += std::abs(whole(i, j));
                  ASSERT_NEAR(double(work[i] / sum), 1, 50 * std::numeric_limits<R>::epsilon());
                }
              else if (k == kind::general || std::toupper(letter) == 'M') {
                ASSERT_NE(work[0], work[0]) << "work belongs to the sums";
              }
            }
          }
}

// Each place of a long column in turn holds a NaN, an infinity, or both.
TYPED_TEST(LapackNorms, ExceptionalValues) {
  using T = TypeParam;
  using R = real_of<T>;
  const R infinity = std::numeric_limits<R>::infinity(), nan = nan_value<R>();
  const i64 n = 21;
  std::vector<R> work(21);
  for (const kind k : this->kinds())
    for (const char uplo : {'U', 'L'})
      for (const char letter : {'M', 'O', 'I', 'F'})
        for (i64 place = 0; place < n * n; place++) {
          if (!this->reads(k, uplo, place % n, place / n)) continue;
          dense<T> a{n, n, n, std::vector<T>(21 * 21, T(R(0.5)))};
          const auto value = [&] {
            return this->call(k, letter, uplo, n, n, a.data(), n, work.data());
          };
          a.cells[std::size_t(place)] = T(-infinity);
          ASSERT_EQ(value(), infinity) << letter << uplo << place;
          if constexpr (is_complex<T>)
            if (place % n != place / n || k != kind::hermitian) {
              a.cells[std::size_t(place)].im = nan;
              ASSERT_NE(value(), value()) << letter << uplo << place;
            }
          a.cells[std::size_t(place)] = T(nan);
          a(n - 1, n - 1) = a(n - 1, n - 1) != a(n - 1, n - 1) ? T(nan) : T(infinity);
          ASSERT_NE(value(), value()) << letter << uplo << place;
        }
}

// A sum of millions of terms is still good to the last digits.
TEST(LapackLongNorms, OfOneColumnOrRow) {
  const i64 length = 3000000, one = 1;
  std::vector<float> a(std::size_t(length), 0.1f), work = a;
  const auto lange = lapack<float, signature::lange<float>>("x*lange");
  for (const char* norm : {"O", "I"}) {
    const bool column = *norm == 'O';
    EXPECT_FLOAT_EQ(lange(norm, column ? &length : &one, column ? &one : &length, a.data(),
                          column ? &length : &one, work.data()),
                    0.1f * float(length));
  }
}

TYPED_TEST(LapackNorms, OfNothing) {
  for (const kind k : this->kinds())
    for (const char letter : {'M', 'O', 'I', 'F', 'X'})
      for (const i64 n : {0, -1}) {
        EXPECT_EQ(this->call(k, letter, 'U', n, 3 * (k == kind::general) + n, nullptr, 1, nullptr),
                  0);
        EXPECT_EQ(this->call(k, letter, 'L', 3, n, nullptr, 1, nullptr), 0);
      }
}

}  // namespace
