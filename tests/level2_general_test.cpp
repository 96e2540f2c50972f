#include "level2_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class Level2General : public testing::Test {};
TYPED_TEST_SUITE(Level2General, all_types);
template <class T>
class Level2Complex : public testing::Test {};
TYPED_TEST_SUITE(Level2Complex, complex_types);

// Runs y := alpha * op(A) * x + beta * y and compares all of y's memory.
template <class T, class A, class Run>
void check_product(const dense<A>& a, T alpha, T beta, i64 incx, i64 incy, const std::string& what,
                   Run&& run) {
  const auto x = random_values<T>(a.columns, 2, true);
  const auto y = old_values(beta, a.rows);
  const auto expected = a.rows && a.columns ? product(alpha, a, x, beta, y) : y;
  const auto source = spread(x, incx);
  guarded<T> target(spread(y, incy));
  run(source.data(), target.data());
  expect_equal(target, spread(expected, incy),
               what + " strides " + std::to_string(incx) + " " + std::to_string(incy));
}

const i64 orders[][2] = {{0, 3}, {3, 0}, {1, 1}, {2, 5},  {5, 2},   {3, 9},    {9, 3},
                         {7, 7}, {4, 8}, {8, 4}, {6, 15}, {33, 17}, {130, 33}, {1030, 9}};

TYPED_TEST(Level2General, MatrixTimesVector) {
  using T = TypeParam;
  const auto gemv = entry<blas::gemv<T>>(name<T>("x*gemv"));
  for (const auto& [m, n] : orders)
    for (const char trans : std::string("NnTtCc"))
      for (const T beta : {T(0), T(1), T(-2)})
        for (const auto& [incx, incy] : strides) {
          const auto a = with_gaps(whole_matrix<T>(m, n), m + 3);
          const T alpha = some_factor<T>();
          check_product(op(trans, a), alpha, beta, incx, incy,
                        trans + std::to_string(m) + "x" + std::to_string(n), [&](const T* x, T* y) {
                          gemv(&trans, &m, &n, &alpha, a.data(), &a.ld, x, &incx, &beta, y, &incy);
                        });
        }
}

TYPED_TEST(Level2General, BandTimesVector) {
  using T = TypeParam;
  const auto gbmv = entry<blas::gbmv<T>>(name<T>("*gbmv"));
  const i64 bands[][2] = {{0, 0}, {1, 0}, {0, 2}, {1, 1}, {3, 2}, {2, 7}, {12, 9}, {200, 200}};
  for (const auto& [m, n] : orders)
    for (const auto& [below, above] : bands)
      for (const char trans : std::string("NTC"))
        for (const auto& [incx, incy] : strides) {
          auto a = whole_matrix<T>(m, n);
          const i64 lda = below + above + 2;
          std::vector<T> memory(std::size_t(lda * n), nan_value<T>());
          for (i64 j = 0; j < n; j++)
            for (i64 i = 0; i < m; i++)
              if (i <= j + below && j <= i + above)
                memory[std::size_t(above + i - j + j * lda)] = a(i, j);
              else
                a(i, j) = T(0);
          const T alpha = T(-1), beta = T(2);
          check_product(op(trans, a), alpha, beta, incx, incy,
                        trans + std::to_string(m) + "x" + std::to_string(n) + " band " +
                            std::to_string(below) + " " + std::to_string(above),
                        [&](const T* x, T* y) {
                          gbmv(&trans, &m, &n, &below, &above, &alpha, memory.data(), &lda, x,
                               &incx, &beta, y, &incy);
                        });
        }
}

TYPED_TEST(Level2Complex, RealMatrixTimesComplexVector) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto gemv =
      entry<blas::gemv<T, R>>(sizeof(R) == 4 ? "qvx_blas_tq9_scgemv" : "qvx_blas_tq9_dzgemv");
  for (const auto& [m, n] : orders)
    for (const char trans : std::string("NnTC"))
      for (const T beta : {T(0), T(1), T{-2, 1}})
        for (const auto& [incx, incy] : strides) {
          const auto a = with_gaps(whole_matrix<R>(m, n), m + 1);
          const T alpha{3, -1};
          check_product(op(trans, a), alpha, beta, incx, incy,
                        trans + std::to_string(m) + "x" + std::to_string(n), [&](const T* x, T* y) {
                          gemv(&trans, &m, &n, &alpha, a.data(), &a.ld, x, &incx, &beta, y, &incy);
                        });
        }
}

// Factors of one and minus one leave infinities as they are: times the zero in (1, 0) they would be
// NaN.
TYPED_TEST(Level2Complex, UnitFactorsLeaveInfinities) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto real_gemv =
      entry<blas::gemv<T, R>>(sizeof(R) == 4 ? "qvx_blas_tq9_scgemv" : "qvx_blas_tq9_dzgemv");
  const i64 n = 5, one = 1;
  const R infinity = std::numeric_limits<R>::infinity();
  const std::vector<R> real_a(n * n, R(1));
  const std::vector<T> a(n * n, T{1, 1}), x(n, T{infinity, 1});
  const T beta(0);
  for (const R alpha_re : {1, -1}) {
    const T alpha(alpha_re);
    guarded<T> y(x), z(x);
    const auto check = [&](guarded<T>& found, T expected, const char* what) {
      expect_equal(found, std::vector<T>(n, alpha_re * expected), what);
    };
    for (const char* trans : {"N", "T"}) {
      real_gemv(trans, &n, &n, &alpha, real_a.data(), &n, x.data(), &one, &beta, y.data(), &one);
      check(y, {infinity, R(n)}, "real gemv");
    }
    entry<blas::gem2v<T>>(name<T>("*gem2vc"))(&n, &n, &alpha, a.data(), &n, x.data(), &one,
                                              x.data(), &one, &beta, y.data(), &one, z.data(),
                                              &one);
    check(y, {infinity, infinity}, "gem2v");
    check(z, {infinity, -infinity}, "gem2v conjugated");
  }
}

TYPED_TEST(Level2General, OneElementTakesAllTerms) {
  using T = TypeParam;
  const auto gbmv = entry<blas::gbmv<T>>(name<T>("*gbmv"));
  const i64 m = 7, n = 9, lda = m + n, one = 1, none = 0;
  const T alpha(2), beta(1);
  const auto a = whole_matrix<T>(m, n);
  std::vector<T> memory(std::size_t(lda * n));
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < m; i++) memory[std::size_t(n + i - j + j * lda)] = a(i, j);
  const auto x = random_values<T>(n, 3, true);
  T y(5);
  gbmv("N", &m, &n, &m, &n, &alpha, memory.data(), &lda, x.data(), &one, &beta, &y, &none);
  EXPECT_EQ(y, total_product(alpha, a, x, T(5)));
}

// With alpha = 0 neither A nor x is read; NaNs in the scalars count as neither 0 nor 1.
TYPED_TEST(Level2General, SpecialScalars) {
  using T = TypeParam;
  const auto gemv = entry<blas::gemv<T>>(name<T>("x*gemv"));
  const T nan = nan_value<T>(), minus_zero = -T(0);
  const struct {
    T alpha, beta, y, expected;
  } rows[] = {{T(0), T(0), nan, T(0)},      {T(0), T(1), nan, nan}, {minus_zero, T(2), T(3), T(6)},
              {T(1), minus_zero, nan, nan}, {nan, T(1), T(3), nan}, {T(0), nan, T(3), nan}};
  const i64 n = 3, one = 1;
  const std::vector<T> a(9, nan), x(3, nan);
  for (const auto& row : rows) {
    guarded<T> y(std::vector<T>(3, row.y));
    gemv("N", &n, &n, &row.alpha, a.data(), &n, x.data(), &one, &row.beta, y.data(), &one);
    for (i64 i = 0; i < n; i++)
      EXPECT_TRUE(y[i] == row.expected || (y[i] != y[i] && row.expected != row.expected));
  }
}

// The same bits at every alignment and at every stride.
TYPED_TEST(Level2General, RoundsTheSameWhereverTheDataLie) {
  using T = TypeParam;
  const auto gemv = entry<blas::gemv<T>>(name<T>("x*gemv"));
  const i64 m = 61, n = 43, one = 1, two = 2;
  const auto a = random_values<T>(m * n, 1), x = random_values<T>(m, 2), y = random_values<T>(m, 3);
  const T alpha = T(real_of<T>(0.7)), beta = T(real_of<T>(0.3));
  for (const char trans : std::string("NT")) {
    guarded<T> first(y);
    gemv(&trans, &m, &n, &alpha, a.data(), &m, x.data(), &one, &beta, first.data(), &one);
    for (int shift = 0; shift < 4; shift++) {
      guarded<T> b(a, shift), u(x, shift / 2), v(y, shift % 3), wide(spread(y, two));
      gemv(&trans, &m, &n, &alpha, b.data(), &m, u.data(), &one, &beta, v.data(), &one);
      gemv(&trans, &m, &n, &alpha, b.data(), &m, spread(x, two).data(), &two, &beta, wide.data(),
           &two);
      for (i64 i = 0; i < m; i++) {
        ASSERT_TRUE(same_bits(first[i], v[i])) << trans << " shift " << shift << " at " << i;
        ASSERT_TRUE(same_bits(first[i], wide[2 * i])) << trans << " strided at " << i;
      }
    }
  }
}

// Sums of a million terms lose no more digits than a thousand additions would.
TYPED_TEST(Level2General, TallSumsKeepTheirDigits) {
  using T = TypeParam;
  using R = real_of<T>;
  const i64 m = 1000000, n = 1, step = 1;
  const R element = R(0.1), expected = R((long double)element * m);
  const std::vector<T> a(std::size_t(m), T{element}), ones(std::size_t(m), T(1));
  const T one(1), zero(0);
  const auto check = [&](T sum, const char* what) {
    EXPECT_NEAR(real(sum) / expected, 1, 1000 * std::numeric_limits<R>::epsilon()) << what;
  };
  T sum(0);
  entry<blas::gemv<T>>(name<T>("x*gemv"))("T", &m, &n, &one, a.data(), &m, ones.data(), &step,
                                          &zero, &sum, &step);
  check(sum, "gemv");
  const i64 below = m - 1, above = 0;
  entry<blas::gbmv<T>>(name<T>("*gbmv"))("T", &m, &n, &below, &above, &one, a.data(), &m,
                                         ones.data(), &step, &zero, &sum, &step);
  check(sum, "gbmv");
  std::vector<T> y(std::size_t(m), T(0));
  entry<blas::gem2v<T>>(name<T>(is_complex<T> ? "*gem2vc" : "*gem2vu"))(
      &m, &n, &one, a.data(), &m, &one, &step, ones.data(), &step, &zero, y.data(), &step, &sum,
      &step);
  check(sum, "gem2v");
  if constexpr (is_complex<T>) {
    const std::vector<R> real_a(std::size_t(m), R{element});
    entry<blas::gemv<T, R>>(sizeof(R) == 4 ? "qvx_blas_tq9_scgemv" : "qvx_blas_tq9_dzgemv")(
        "T", &m, &n, &one, real_a.data(), &m, ones.data(), &step, &zero, &sum, &step);
    check(sum, "real gemv");
  }
}

TYPED_TEST(Level2General, TwoProductsInOneSweep) {
  using T = TypeParam;
  const auto gem2v = entry<blas::gem2v<T>>(name<T>(is_complex<T> ? "*gem2vc" : "*gem2vu"));
  for (const auto& [m, n] : orders)
    for (const T beta : {T(0), T(1), T(-2)})
      for (const auto& [incx, incy] : strides) {
        const auto a = with_gaps(whole_matrix<T>(m, n), m + 1);
        const auto x1 = random_values<T>(n, 4, true);
        const auto y1 = random_values<T>(m, 5, true);
        const T alpha = m == 7 ? T(0) : some_factor<T>();
        guarded<T> first(spread(y1, incx));
        const std::string what = std::to_string(m) + "x" + std::to_string(n);
        check_product(op('C', a), alpha, beta, incx, incy, what, [&](const T* x, T* y) {
          gem2v(&m, &n, &alpha, a.data(), &a.ld, spread(x1, incy).data(), &incy, x, &incx, &beta,
                first.data(), &incx, y, &incy);
        });
        expect_equal(first, spread(m && n ? product(alpha, a, x1, beta, y1) : y1, incx), what);
      }
}

TYPED_TEST(Level2General, UpdateRoundsTheSameWhereverTheMatrixLies) {
  using T = TypeParam;
  const auto ger = entry<blas::ger<T>>(name<T>(is_complex<T> ? "x*geru" : "x*ger"));
  const i64 m = 13, n = 7, one = 1;
  const auto a = random_values<T>(m * n, 1), x = random_values<T>(m, 2), y = random_values<T>(n, 3);
  const T alpha = T(real_of<T>(0.7));
  auto first = a;
  ger(&m, &n, &alpha, x.data(), &one, y.data(), &one, first.data(), &m);
  for (const i64 lda : {m, m + 1})
    for (int shift = 0; shift < 4; shift++) {  // by parts of a complex element
      std::vector<real_of<T>> cells(std::size_t(lda * n * 2 + shift));
      T* const moved = reinterpret_cast<T*>(cells.data() + shift);
      for (i64 j = 0; j < n; j++) std::copy_n(&a[j * m], m, moved + j * lda);
      ger(&m, &n, &alpha, x.data(), &one, y.data(), &one, moved, &lda);
      for (i64 i = 0; i < m * n; i++)
        ASSERT_TRUE(same_bits(first[i], moved[i / m * lda + i % m])) << shift << " at " << i;
    }
}

TYPED_TEST(Level2General, RankOneUpdate) {
  using T = TypeParam;
  for (const std::string kind : {"", "u", "c"}) {
    if ((kind == "") == is_complex<T>) continue;
    const auto ger = entry<blas::ger<T>>(name<T>("x*ger" + kind));
    for (const auto& [m, n] : orders)
      for (const auto& [incx, incy] : strides)
        for (const i64 ld : {m + 2, i64(2048)}) {  // Columns whole pages apart go one by one.
          auto a = with_gaps(whole_matrix<T>(m, n), ld);
          const auto x = random_values<T>(m, 2, true), y = random_values<T>(n, 3, true);
          const T alpha = T(-2);
          guarded<T> memory(a.cells);
          ger(&m, &n, &alpha, spread(x, incx).data(), &incx, spread(y, incy).data(), &incy,
              memory.data(), &a.ld);
          for (i64 j = 0; j < n; j++)
            for (i64 i = 0; i < m; i++) {
              const T factor = y[std::size_t(j)];
              a(i, j) += alpha * x[std::size_t(i)] * (kind == "c" ? conj(factor) : factor);
            }
          expect_equal(memory, a.cells, kind + std::to_string(m));
        }
  }
}

// A zero of y keeps its column from infinities in x, except in the double-precision routine.
TYPED_TEST(Level2General, RankOneUpdateAndZeros) {
  using T = TypeParam;
  const auto ger = entry<blas::ger<T>>(name<T>(is_complex<T> ? "x*geru" : "x*ger"));
  const i64 n = 2, one = 1;
  const T x[] = {T(INFINITY), T(1)}, y[] = {T(0), T(1)}, alpha = T(1), zero = T(0);
  guarded<T> a({T(1), T(2), T(3), T(4)});
  ger(&n, &n, &zero, x, &one, y, &one, a.data(), &n);
  EXPECT_EQ(a[2], T(3));
  ger(&n, &n, &alpha, x, &one, y, &one, a.data(), &n);
  EXPECT_EQ(a[0] == T(1), !(std::is_same_v<T, double>));
  EXPECT_EQ(a[1], T(2));
  EXPECT_EQ(a[3], T(5));
}

}  // namespace
