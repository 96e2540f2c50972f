#include "lapack_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

const i64 orders[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 40, 131};
const i64 column_counts[] = {-1, 0, 1, 3, 8, 13};

// The three diagonals, each just as long as the routines may expect.
template <class T>
struct diagonals {
  i64 n;
  guarded<T> dl, d, du;

  // `weight` makes the diagonal dominant, or leaves work for row interchanges.
  explicit diagonals(i64 n, double weight = 3, unsigned seed = 1)
      : n(n),
        dl(random_values<T>(n - 1, seed)),
        d(random_values<T>(n, seed + 1)),
        du(random_values<T>(n - 1, seed + 2)) {
    for (i64 i = 0; i < n; i++) d[i] += T(real_of<T>(weight));
  }
  dense<wide<T>> whole() {
    dense<wide<T>> a{n, n};
    for (i64 i = 0; i < n; i++) a(i, i) = widen(d[i]);
    for (i64 i = 0; i < n - 1; i++) a(i + 1, i) = widen(dl[i]), a(i, i + 1) = widen(du[i]);
    return a;
  }
};

// Calls solve(columns, b, ldb) for random right-hand sides, alone and among others, and multiplies
// the solutions by the matrix.
template <class T, class Solve>
void expect_solutions(const dense<wide<T>>& a, Solve solve, const std::string& what,
                      double ulps = 20) {
  const i64 n = a.rows, ld = n + 2;
  std::vector<T> alone;
  for (const i64 columns : column_counts) {
    const auto b = random_matrix<T>(n, std::max<i64>(columns, 0), 5);
    auto cells = stored(b, ld);
    solve(&columns, cells.data(), &ld);
    if (columns < 1) continue;
    const auto x = read_back(cells, n, columns, ld);
    expect_near<T>(a * widened(x), widened(b), ulps,
                   what + ", order " + std::to_string(n) + ", columns " + std::to_string(columns));
    if (columns == 1) alone = x.cells;
    for (i64 i = 0; i < n; i++)
      ASSERT_TRUE(same_bits(x(i, 0), alone[std::size_t(i)]))
          << what << " depends on its neighbours";
  }
}

template <class T>
class LapackTridiagonal : public testing::Test {};
TYPED_TEST_SUITE(LapackTridiagonal, all_types);

TYPED_TEST(LapackTridiagonal, FromBothEnds) {
  using T = TypeParam;
  for (const i64 n : orders) {
    diagonals<T> m(n);
    const auto a = m.whole();
    i64 info = 7;
    lapack<T, signature::dttrfb<T>>("*dttrfb")(&n, m.dl.data(), m.d.data(), m.du.data(), &info);
    EXPECT_EQ(info, 0);
    for (const char* trans : {"No", "n", "T", "t", "C", "c"})
      expect_solutions<T>(
          op(*trans, a),
          [&](const i64* columns, T* b, const i64* ldb) {
            i64 info = 7;
            lapack<T, signature::dttrsb<T>>("x*dttrsb")(trans, &n, columns, m.dl.data(), m.d.data(),
                                                        m.du.data(), b, ldb, &info);
            EXPECT_EQ(info, 0);
          },
          trans);

    // The same in one call.
    expect_solutions<T>(
        a,
        [&](const i64* columns, T* b, const i64* ldb) {
          if (*columns < 0) return;
          diagonals<T> fresh(n);
          i64 info = 7;
          lapack<T, signature::dtsvb<T>>("*dtsvb")(&n, columns, fresh.dl.data(), fresh.d.data(),
                                                   fresh.du.data(), b,
                                                   *columns == 1 ? nullptr : ldb, &info);
          EXPECT_EQ(info, 0);
          for (i64 i = 0; i<n&& * columns> 0; i++) EXPECT_EQ(fresh.d[i], m.d[i]);
          for (i64 i = 0; i < n - 1 && *columns > 0; i++) EXPECT_EQ(fresh.dl[i], m.dl[i]);
        },
        "dtsvb");
  }
}

// Pivots are tested from both ends in turn.
TYPED_TEST(LapackTridiagonal, BadPivotsFromBothEnds) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto nan = std::numeric_limits<R>::quiet_NaN();
  struct {
    std::vector<T> d;
    i64 info;
  } const cases[] = {
      {{0, 1, 1, 0}, 1}, {{1, 0, 1, T(-R(0))}, 4}, {{1, 0, 0, 1}, 2}, {{1, 1, T(nan), 1}, 3},
      {{1, 1, 0}, 3},    {{1, 0, 1}, 2},           {{T(nan)}, 1},     {{0}, 1},
      {{1, 0}, 2}};
  for (const auto& c : cases) {
    const i64 n = i64(c.d.size()), one = 1, three = 3;
    const std::vector<T> zeros(4);
    std::vector<T> dl(4), d = c.d, b = random_values<T>(3 * n);
    const auto old = b;
    i64 info = 0;
    lapack<T, signature::dttrfb<T>>("*dttrfb")(&n, dl.data(), d.data(), zeros.data(), &info);
    EXPECT_EQ(info, c.info);
    for (const i64* columns : {&three, &one}) {
      d = c.d;
      lapack<T, signature::dtsvb<T>>("*dtsvb")(&n, columns, dl.data(), d.data(), zeros.data(),
                                               b.data(), &n, &info);
      EXPECT_EQ(info, c.info);
      if (columns == &three) {
        EXPECT_EQ(b, old);
      }
    }
  }
  if constexpr (is_complex<T>) {
    // Its square leaves the range.
    const R large = std::is_same_v<R, float> ? R(1e30) : R(1e200);
    const i64 one = 1;
    T d = {large, large};
    i64 info;
    lapack<T, signature::dttrfb<T>>("*dttrfb")(&one, nullptr, &d, nullptr, &info);
    EXPECT_NEAR(d.re * large, 0.5, 1e-6);
    EXPECT_NEAR(d.im * large, -0.5, 1e-6);
  }
}

// The factors of an elimination with row interchanges.
template <class T>
struct pivoted {
  std::vector<T> du2;
  std::vector<i64> pivots;

  explicit pivoted(diagonals<T>& m) : du2(std::size_t(std::max<i64>(m.n - 2, 0))) {
    for (i64 i = 0; i < m.n - 1; i++) {
      const bool exchange = std::abs(widen(m.dl[i])) > std::abs(widen(m.d[i]));
      // Any number but i stands for an interchange.
      pivots.push_back(exchange ? (i % 2 ? -5 : i + 2) : i + 1);
      if (exchange) {
        std::swap(m.d[i], m.dl[i]);
        std::swap(m.du[i], m.d[i + 1]);
        if (i < m.n - 2) du2[std::size_t(i)] = std::exchange(m.du[i + 1], T(0));
      }
      m.dl[i] = divide(m.dl[i], m.d[i]);
      m.d[i + 1] -= m.dl[i] * m.du[i];
      if (i < m.n - 2) m.du[i + 1] -= m.dl[i] * du2[std::size_t(i)];
    }
  }
};

TYPED_TEST(LapackTridiagonal, WithRowInterchanges) {
  using T = TypeParam;
  const auto gtts2 = lapack<T, signature::gtts2<T>>("*gtts2");
  for (const i64 n : orders) {
    diagonals<T> m(n, 1.2);
    const auto a = m.whole();
    const pivoted<T> f(m);
    for (const i64 code : {0, 1, 2, -1})
      expect_solutions<T>(
          op(code == 0   ? 'N'
             : code == 1 ? 'T'
                         : 'C',
             a),
          [&](const i64* columns, T* b, const i64* ldb) {
            gtts2(&code, &n, columns, m.dl.data(), m.d.data(), m.du.data(), f.du2.data(),
                  f.pivots.data(), b, ldb);
          },
          "code " + std::to_string(code), 1000);
  }
}

// A reciprocal may leave the range where the quotient doesn't.
TYPED_TEST(LapackTridiagonal, ExtremePivots) {
  using T = TypeParam;
  using R = real_of<T>;
  const i64 n = 1, code = 0;
  for (const R d : {std::numeric_limits<R>::denorm_min() * 4, std::numeric_limits<R>::max()}) {
    const T pivot = T(d);
    T b[3] = {T(d), T(d / 2), T(-d)};
    const i64 columns = 3;
    lapack<T, signature::gtts2<T>>("*gtts2")(&code, &n, &columns, nullptr, &pivot, nullptr, nullptr,
                                             nullptr, b, &n);
    EXPECT_EQ(b[0], T(1));
    EXPECT_EQ(b[1], T(R(0.5)));
    EXPECT_EQ(b[2], T(-1));
  }
}

TYPED_TEST(LapackTridiagonal, PositiveDefinite) {
  using T = TypeParam;
  using R = real_of<T>;
  for (const i64 form : {1, 0, -1}) {
    if (!is_complex<T> && form == 1) continue;
    for (const i64 n : orders) {
      guarded<T> e(random_values<T>(n - 1));
      guarded<R> d(random_values<R>(n, 2));
      dense<wide<T>> l{n, n}, middle{n, n};
      for (i64 i = 0; i < n; i++) {
        d[i] += 2;
        middle(i, i) = d[i];
        l(i, i) = 1;
        if (i > 0) l(i, i - 1) = form == 1 ? conj(widen(e[i - 1])) : widen(e[i - 1]);
      }
      expect_solutions<T>(
          l * middle * op('C', l),
          [&](const i64* columns, T* b, const i64* ldb) {
            if constexpr (is_complex<T>)
              lapack<T, signature::complex_ptts2<T>>("*ptts2")(&form, &n, columns, d.data(),
                                                               e.data(), b, ldb);
            else
              lapack<T, signature::ptts2<T>>("*ptts2")(&n, columns, d.data(), e.data(), b, ldb);
          },
          "form " + std::to_string(form), 1e5);
    }
  }
}

template <class T>
class LapackRealTridiagonal : public testing::Test {};
TYPED_TEST_SUITE(LapackRealTridiagonal, real_types);

TYPED_TEST(LapackRealTridiagonal, FactorisedAndSolved) {
  using T = TypeParam;
  for (const i64 n : orders) {
    diagonals<T> m(n, 1.2);
    const auto a = m.whole();
    const T last = n > 1 ? m.dl[n - 2] : 0;
    const pivoted<T> f(m);
    expect_solutions<T>(
        a,
        [&](const i64* columns, T* b, const i64* ldb) {
          diagonals<T> fresh(n, 1.2);
          i64 info = 7;
          lapack<T, signature::gtsv<T>>("*gtsv_small")(&n, columns, fresh.dl.data(), fresh.d.data(),
                                                       fresh.du.data(), b, ldb, &info);
          EXPECT_EQ(info, 0);
          for (i64 i = 0; i < n; i++) EXPECT_EQ(fresh.d[i], m.d[i]);
          for (i64 i = 0; i < n - 1; i++) EXPECT_EQ(fresh.du[i], m.du[i]);
          for (i64 i = 0; i < n - 2; i++) EXPECT_EQ(fresh.dl[i], f.du2[std::size_t(i)]);
          if (n > 1) {
            EXPECT_EQ(fresh.dl[n - 2], last);
          }
        },
        "gtsv", 1000);
  }
}

// Quotients are rounded once, and a row's terms are subtracted in order.
TYPED_TEST(LapackRealTridiagonal, SolvesWithTheTextbooksBits) {
  using T = TypeParam;
  const i64 n = 3, columns = 9;
  const auto b = random_matrix<T>(n, columns);
  auto x = b;
  // The rows 1 and 2 change places.
  T dl[] = {T(0.7), 0}, d[] = {0, T(0.3), T(1.1)}, du[] = {T(1.9), T(-0.6)};
  i64 info = 7;
  lapack<T, signature::gtsv<T>>("*gtsv_small")(&n, &columns, dl, d, du, x.data(), &n, &info);
  EXPECT_EQ(info, 0);
  for (i64 j = 0; j < columns; j++) {
    EXPECT_EQ(x(2, j), b(2, j) / T(1.1));
    EXPECT_EQ(x(1, j), b(0, j) / T(1.9));
    EXPECT_EQ(x(0, j), (b(1, j) - T(0.3) * x(1, j) - T(-0.6) * x(2, j)) / T(0.7));
  }
}

TYPED_TEST(LapackRealTridiagonal, StopsWithoutAPivot) {
  using T = TypeParam;
  const i64 n = 4, one = 1;
  for (i64 bad = 0; bad < n; bad++) {
    std::vector<T> dl(3), d(4, T(2)), du(3), b = {1, 2, 3, 4};
    d[std::size_t(bad)] = -T(0);
    i64 info = 0;
    lapack<T, signature::gtsv<T>>("*gtsv_small")(&n, &one, dl.data(), d.data(), du.data(), b.data(),
                                                 &n, &info);
    EXPECT_EQ(info, bad + 1);
    EXPECT_EQ(b, (std::vector<T>{1, 2, 3, 4}));
  }
  const i64 none = 0;
  i64 info = 7;
  lapack<T, signature::gtsv<T>>("*gtsv_small")(&none, nullptr, nullptr, nullptr, nullptr, nullptr,
                                               nullptr, &info);
  EXPECT_EQ(info, 0);
}

// A NaN isn't zero, and a zero below it changes places with it untested.
TYPED_TEST(LapackRealTridiagonal, GoesOnWithNaN) {
  using T = TypeParam;
  const i64 n = 2, one = 1;
  T dl[] = {0}, d[] = {std::numeric_limits<T>::quiet_NaN(), 1}, du[] = {1}, b[] = {1, 1};
  i64 info = 7;
  lapack<T, signature::gtsv<T>>("*gtsv_small")(&n, &one, dl, d, du, b, &n, &info);
  EXPECT_EQ(info, 0);
}

}  // namespace
