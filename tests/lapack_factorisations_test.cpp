#include "lapack_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

const i64 orders[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 18, 61};

template <class T>
class LapackFactorisations : public testing::Test {};
TYPED_TEST_SUITE(LapackFactorisations, all_types);

// The triangle of a Hermitian matrix as the routines get it: NaN elsewhere, and in the imaginary
// parts of the diagonal.
template <class T>
dense<T> one_triangle(const dense<T>& a, bool upper) {
  dense<T> result = a;
  for (i64 j = 0; j < a.columns; j++) {
    for (i64 i = 0; i < a.rows; i++)
      if (upper ? i > j : i < j) result(i, j) = untouchable<T>();
    if constexpr (is_complex<T>) result(j, j).im = nan_value<real_of<T>>();
  }
  return result;
}

template <class T>
dense<T> random_definite(i64 n) {
  const auto x = widened(random_matrix<T>(n, n, unsigned(n)));
  auto a = x * op('C', x);
  for (i64 i = 0; i < n; i++) a(i, i) += 1;
  return rounded<T>(a);
}

// The factor with zeros in the other triangle.
template <class T>
dense<wide<T>> lower_factor(const dense<T>& a, bool upper) {
  dense<wide<T>> l{a.rows, a.rows};
  for (i64 j = 0; j < a.rows; j++)
    for (i64 i = j; i < a.rows; i++) l(i, j) = upper ? conj(widen(a(j, i))) : widen(a(i, j));
  return l;
}

TYPED_TEST(LapackFactorisations, Cholesky) {
  using T = TypeParam;
  for (const bool upper : {false, true}) {
    const auto potrf = lapack<T, signature::potrf<T>>(upper ? "*potrf_u_small" : "*potrf_l_small");
    for (const i64 n : orders) {
      const i64 ld = n + 2;
      const auto a = random_definite<T>(n);
      auto cells = stored(one_triangle(a, upper), ld);
      i64 info = 7;
      potrf(nullptr, &n, cells.data(), &ld, &info);
      EXPECT_EQ(info, 7);
      const auto found = read_back(cells, n, n, ld);
      const auto l = lower_factor(found, upper);
      expect_near<T>(l * op('C', l), widened(a), 4 + double(n) / 2, "order " + std::to_string(n));
      for (i64 j = 0; j < n; j++)
        for (i64 i = 0; i < n; i++)
          if (upper ? i > j : i < j) {
            ASSERT_TRUE(same_bits(found(i, j), untouchable<T>()));
          }
    }
    const i64 none = 0;
    i64 info = 7;
    potrf(nullptr, &none, nullptr, &none, &info);
    EXPECT_EQ(info, 7);
  }
}

// The columns before the one that fails are done, that one has lost their share, the rest is as it
// was.
TYPED_TEST(LapackFactorisations, CholeskyStopsAtTheFirstBadPivot) {
  using T = TypeParam;
  const i64 n = 11;
  const auto a = random_definite<T>(n);
  for (const bool upper : {false, true})
    for (i64 bad = 0; bad < n; bad++)
      for (const real_of<T> pivot : {real_of<T>(0), nan_value<real_of<T>>()}) {
        const auto potrf =
            lapack<T, signature::potrf<T>>(upper ? "*potrf_u_small" : "*potrf_l_small");
        auto broken = a, whole = a;
        broken(bad, bad) = T(pivot);
        i64 info = 0;
        potrf(nullptr, &n, broken.data(), &n, &info);
        ASSERT_EQ(info, bad + 1);
        potrf(nullptr, &n, whole.data(), &n, &info);
        const auto at = [upper](const dense<T>& x, i64 i, i64 j) {
          return upper ? x(j, i) : x(i, j);
        };
        for (i64 j = 0; j < n; j++)
          for (i64 i = j; i < n; i++) {
            const T found = at(broken, i, j);
            if (j < bad) {
              EXPECT_EQ(found, at(whole, i, j)) << i << ' ' << j;
            } else if (j > bad) {
              EXPECT_EQ(found, at(a, i, j)) << i << ' ' << j;
            } else if (i > j) {
              const auto expected = widen(at(whole, i, j)) * widen(at(whole, j, j));
              EXPECT_LT(std::abs(widen(found) - expected),
                        100 * std::numeric_limits<real_of<T>>::epsilon());
            } else {
              EXPECT_FALSE(real(found) > 0);
              if constexpr (is_complex<T>) {
                EXPECT_EQ(found.im, 0);
              }
            }
          }
      }
}

template <class T>
class LapackIndefinite : public testing::Test {};
TYPED_TEST_SUITE(LapackIndefinite, real_types);

template <class W>
void exchange_both(dense<W>& a, i64 p, i64 q) {
  for (i64 i = 0; i < a.rows; i++) std::swap(a(i, p), a(i, q));
  for (i64 j = 0; j < a.rows; j++) std::swap(a(p, j), a(q, j));
}

// Goes back through the steps of an elimination, whose columns are `order` in turn.
template <class T>
dense<wide<T>> rebuilt(const dense<T>& f, bool upper, const std::vector<i64>& pivots) {
  const i64 n = f.rows;
  const auto element = [&](i64 i, i64 j) -> wide<T> {
    return (upper ? i <= j : i >= j) ? f(i, j) : f(j, i);
  };
  const auto column = [&](i64 k) { return upper ? n - 1 - k : k; };
  std::vector<i64> starts;
  for (i64 k = 0; k < n; k += pivots[std::size_t(column(k))] < 0 ? 2 : 1) starts.push_back(k);
  dense<wide<T>> a{n, n};
  for (; !starts.empty(); starts.pop_back()) {
    const i64 k = starts.back(), pivot = pivots[std::size_t(column(k))], size = pivot < 0 ? 2 : 1;
    // What was taken away: X * D * X' with the block's columns X, ones on the diagonal.
    const auto x = [&](i64 i, i64 b) -> wide<T> {
      if (i < k + size) return i == k + b;
      return element(column(i), column(k + b));
    };
    for (i64 i = k; i < n; i++)
      for (i64 j = k; j < n; j++)
        for (i64 b = 0; b < size; b++)
          for (i64 c = 0; c < size; c++)
            a(column(i), column(j)) += x(i, b) * element(column(k + b), column(k + c)) * x(j, c);
    exchange_both(a, column(k + size - 1), std::abs(pivot) - 1);
  }
  return a;
}

TYPED_TEST(LapackIndefinite, MultipliesBack) {
  using T = TypeParam;
  bool seen[2] = {};  // blocks of order 1 and 2
  for (const bool upper : {false, true})
    for (const i64 n : orders)
      for (const double weight : {0.0, 0.3, 5.0}) {
        const auto sytrf =
            lapack<T, signature::sytrf<T>>(upper ? "*sytrf_u_small" : "*sytrf_l_small");
        auto a = random_matrix<T>(n, n, unsigned(n));
        for (i64 j = 0; j < n; j++) {
          a(j, j) *= T(weight);
          for (i64 i = 0; i < j; i++) a(i, j) = a(j, i);
        }
        const i64 ld = n + 1;
        auto cells = stored(one_triangle(a, upper), ld);
        std::vector<i64> pivots(static_cast<std::size_t>(n));
        i64 info = 0;
        sytrf(nullptr, &n, cells.data(), &ld, pivots.data(), &info);
        EXPECT_EQ(info, n == 1 && weight == 0);
        for (const i64 pivot : pivots) seen[pivot < 0] = true;
        expect_near<T>(rebuilt(read_back(cells, n, n, ld), upper, pivots), widened(a),
                       20 + double(n), "order " + std::to_string(n));
      }
  EXPECT_TRUE(seen[0] && seen[1]);
}

TYPED_TEST(LapackIndefinite, PivotsAndZeroColumns) {
  using T = TypeParam;
  const auto factorise = [](bool upper, i64 n, std::vector<T> a, i64 info) {
    std::vector<i64> result(static_cast<std::size_t>(n));
    lapack<T, signature::sytrf<T>>(upper ? "*sytrf_u_small" : "*sytrf_l_small")(
        nullptr, &n, a.data(), &n, result.data(), &info);
    result.push_back(info);
    return result;
  };
  using numbers = std::vector<i64>;
  const std::vector<T> nothing(9), crossed = {0, 1, 1, 0};
  EXPECT_EQ(factorise(false, 3, nothing, 0), (numbers{1, 2, 3, 1}));
  EXPECT_EQ(factorise(true, 3, nothing, 0), (numbers{1, 2, 3, 3}));
  EXPECT_EQ(factorise(true, 3, nothing, 7), (numbers{1, 2, 3, 7}));
  EXPECT_EQ(factorise(false, 2, crossed, 0), (numbers{-2, -2, 0}));
  EXPECT_EQ(factorise(true, 2, crossed, 0), (numbers{-1, -1, 0}));
  // Of equal magnitudes in a column the smallest row counts.
  const std::vector<T> lower = {0, 2, -2, 0, 9, 0, 0, 0, 9}, upper = {9, 0, 0, 0, 9, 0, -2, 2, 0};
  EXPECT_EQ(factorise(false, 3, lower, 0)[0], 2);
  EXPECT_EQ(factorise(true, 3, upper, 0)[2], 1);
  // A small diagonal element will do where the largest one beside it has a larger neighbour.
  EXPECT_EQ(factorise(false, 3, {1, 2, 0, 0, 0, 9, 0, 0, 0}, 0)[0], 1);
  EXPECT_EQ(factorise(false, 1, {nan_value<T>()}, 0), (numbers{1, 1}));

  // The reciprocal of this pivot is infinite.
  const T tiny = std::numeric_limits<T>::denorm_min() * 8;
  std::vector<T> graded = {tiny, tiny / 2, 0, 0, 1, 0, 0, 0, 1};
  const i64 n = 3;
  i64 pivots[3], info = 0;
  lapack<T, signature::sytrf<T>>("*sytrf_l_small")(nullptr, &n, graded.data(), &n, pivots, &info);
  EXPECT_EQ(graded, (std::vector<T>{tiny, 0.5, 0, 0, 1, 0, 0, 0, 1}));
}

TYPED_TEST(LapackFactorisations, CompletePivoting) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto getc2 = lapack<T, signature::getc2<T>>("*getc2");
  for (const i64 n : orders) {
    const i64 ld = n + 3;
    const auto a = random_matrix<T>(n, n, unsigned(n));
    auto cells = stored(a, ld);
    std::vector<i64> rows(static_cast<std::size_t>(n)), columns = rows;
    i64 info = 7;
    getc2(&n, cells.data(), &ld, rows.data(), columns.data(), &info);
    EXPECT_EQ(info, 0);
    const auto found = read_back(cells, n, n, ld);
    dense<wide<T>> l{n, n}, u{n, n};
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < n; i++) {
        (i > j ? l : u)(i, j) = widen(found(i, j));
        if (i == j) l(i, j) = 1;
        // The pivot is the largest of what is left.
        const auto size = [](T x) {
          if constexpr (is_complex<T>)
            return std::fabs(x.re) + std::fabs(x.im);
          else
            return std::fabs(x);
        };
        if (i <= j) {
          EXPECT_LE(size(found(i, j)), size(found(i, i)) * (1 + R(1e-6)));
        }
      }
    auto product = l * u;
    for (i64 k = n - 1; k >= 0; k--) {
      for (i64 i = 0; i < n; i++) std::swap(product(i, k), product(i, columns[std::size_t(k)] - 1));
      for (i64 j = 0; j < n; j++) std::swap(product(k, j), product(rows[std::size_t(k)] - 1, j));
    }
    expect_near<T>(product, widened(a), 10 + double(n), "order " + std::to_string(n));
  }
}

TYPED_TEST(LapackFactorisations, CompletePivotingOfSpecialMatrices) {
  using T = TypeParam;
  using R = real_of<T>;
  using numbers = std::vector<i64>;
  const auto factorise = [](i64 n, std::vector<T>& a) {
    std::vector<i64> result(std::size_t(2 * n + 1));
    lapack<T, signature::getc2<T>>("*getc2")(&n, a.data(), &n, result.data(), result.data() + n,
                                             &result.back());
    return result;  // row and column interchanges, info
  };
  const T eps = T(std::numeric_limits<R>::epsilon());
  const T smallest = T(std::numeric_limits<R>::min() / std::numeric_limits<R>::epsilon());

  std::vector<T> crossed = {0, 3, 3, 0}, equal(9, T(2)), nothing(9), single(1);
  EXPECT_EQ(factorise(2, crossed), (numbers{1, 2, 2, 2, 0}));  // the last of equals is the pivot
  const auto all_equal = factorise(3, equal);
  EXPECT_EQ(all_equal[0], 3);
  EXPECT_EQ(all_equal[3], 3);
  EXPECT_EQ(all_equal[6], 3);
  EXPECT_EQ(factorise(3, nothing), (numbers{3, 3, 3, 3, 3, 3, 3}));
  EXPECT_EQ(factorise(1, single), (numbers{1, 1, 1}));
  for (const T pivot : {nothing[0], nothing[4], nothing[8], single[0]}) EXPECT_EQ(pivot, smallest);

  std::vector<T> graded = {1, 0, 0, T(R(-1e-20))};
  EXPECT_EQ(factorise(2, graded).back(), 2);
  EXPECT_EQ(graded[3], eps);
  // Quotients, not products with a reciprocal; their squares may leave the range.
  std::vector<T> fifths = {5, 3, 0, 1};
  factorise(2, fifths);
  EXPECT_EQ(fifths[1], T(R(0.6)));
  const R tiny = std::is_same_v<R, float> ? R(0x1p-80) : R(0x1p-600);
  std::vector<T> small = {T(tiny), T(tiny / 2), 0, 0};
  factorise(2, small);
  EXPECT_EQ(small[1], T(R(0.5)));

  std::vector<T> partly(9, nan_value<T>());
  partly[4] = 1;
  EXPECT_EQ(factorise(3, partly)[0], 2);
}

}  // namespace
