#include "lapack_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class LapackRotations : public testing::Test {};
TYPED_TEST_SUITE(LapackRotations, all_types);

template <class T>
void expect_same_bits(guarded<T>& found, guarded<T>& expected, const std::string& what) {
  for (i64 i = 0; i < found.size(); i++)
    ASSERT_TRUE(same_bits(found[i], expected[i]) ||
                (found[i] != found[i] && expected[i] != expected[i]))
        << what << ", element " << i << " of " << found.size();
}

TYPED_TEST(LapackRotations, SequencesHaveTheBitsOfPlainLoops) {
  using T = TypeParam;
  using R = real_of<T>;
  for (const char pivot : {'v', 't', 'b'})
    for (const char order : {'f', 'b'})
      for (const i64 m : {-1, 0, 1, 2, 3, 5, 6, 17, 34})
        for (const i64 n : {-1, 0, 1, 2, 3, 4, 5, 7, 9, 18}) {
          const i64 ld = std::max<i64>(m, 0) + 1;
          const auto a = random_matrix<T>(std::max<i64>(m, 0), std::max<i64>(n, 0));
          auto found = stored(a, ld), expected = stored(a, ld);
          std::vector<R> c = random_values<R>(std::max<i64>(m - 1, 0), 2), s = c;
          std::reverse(s.begin(), s.end());
          // Rotations that change nothing are no exception.
          if (m > 2 && n > 0) {
            c[1] = 1, s[1] = 0;
            found[2] = expected[2] = T(std::numeric_limits<R>::infinity());
          }
          const std::string name = {'*', 'l', 'a', 's', 'r', '_', 'l', pivot, order};
          lapack<T, signature::lasr<T>>(name)(&m, &n, c.data(), s.data(), found.data(), &ld);
          for (i64 step = 0; step < m - 1; step++) {
            const i64 k = order == 'f' ? step : m - 2 - step;
            const i64 i = pivot == 't' ? 0 : k, j = pivot == 'b' ? m - 1 : k + 1;
            const R cosine = c[std::size_t(k)], sine = s[std::size_t(k)];
            for (i64 l = 0; l < n; l++) {
              const T x = expected[i + l * ld], y = expected[j + l * ld];
              expected[i + l * ld] = cosine * x + sine * y;
              expected[j + l * ld] = cosine * y - sine * x;
            }
          }
          expect_same_bits(found, expected,
                           name + ' ' + std::to_string(m) + " x " + std::to_string(n));
        }
}

TYPED_TEST(LapackRotations, Vectors) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto lartv = lapack<T, signature::lartv<T>>("*lartv");
  const i64 increments[][3] = {{1, 1, 1},   {2, 1, 1}, {1, -3, 2},
                               {-1, -1, 1}, {0, 1, 1}, {1, 1, -1}};
  for (const i64 n : {-1, 0, 1, 2, 3, 4, 7, 8, 21})
    for (const auto& [incx, incy, incc] : increments) {
      const i64 most = 70, middle = 65;
      guarded<T> x(random_values<T>(2 * most, 1)), y(random_values<T>(2 * most, 2)),
          old_x(random_values<T>(2 * most, 1)), old_y(random_values<T>(2 * most, 2)),
          s(random_values<T>(2 * most, 3));
      guarded<R> c(random_values<R>(2 * most, 4));
      lartv(&n, &x[middle], &incx, &y[middle], &incy, &c[middle], &s[middle], &incc);
      for (i64 i = 0; i < n; i++) {
        T &u = old_x[middle + i * incx], &v = old_y[middle + i * incy];
        const R cosine = c[middle + i * incc];
        const T sine = s[middle + i * incc], old = u;
        u = cosine * u + sine * v;
        v = cosine * v - conj(sine) * old;
      }
      expect_same_bits(x, old_x, "x");
      expect_same_bits(y, old_y, "y");
    }
}

TYPED_TEST(LapackRotations, SmallReflectors) {
  using T = TypeParam;
  const auto factors = random_values<T>(3, 9);
  const T tau = factors[0], w2 = factors[1], w3 = factors[2];
  for (const i64 n : {-1, 0, 1, 2, 3, 4, 5, 8, 19})
    for (const int order : {2, 3}) {
      const i64 size = std::max<i64>(n, 0);
      guarded<T> x(random_values<T>(size, 1), 1), y(random_values<T>(size, 2)),
          z(random_values<T>(size, 3)), old_x(random_values<T>(size, 1)),
          old_y(random_values<T>(size, 2)), old_z(random_values<T>(size, 3));
      const T* const given = n > 0 ? &tau : nullptr;
      if (order == 2)
        lapack<T, signature::rot2<T>>("*rot2")(&n, x.data(), nullptr, y.data(), nullptr, given,
                                               &w2);
      else
        lapack<T, signature::rot3<T>>("*rot3")(&n, x.data(), nullptr, y.data(), nullptr, z.data(),
                                               nullptr, given, &w2, &w3);
      for (i64 i = 0; i < n; i++) {
        T sum = w2 * old_y[i] + old_x[i];
        if (order == 3) sum = sum + w3 * old_z[i];
        const T t = sum * tau;
        old_x[i] -= t;
        old_y[i] -= t * conj(w2);
        if (order == 3) old_z[i] -= t * conj(w3);
      }
      expect_same_bits(x, old_x, "x");
      expect_same_bits(y, old_y, "y");
      expect_same_bits(z, old_z, "z");
    }
}

TYPED_TEST(LapackRotations, Trapezoids) {
  using T = TypeParam;
  const auto factors = random_values<T>(2, 9);
  for (const char uplo : {'U', 'u', 'L', 'l', 'X'})
    for (const i64 m : {-1, 0, 1, 3, 8, 17})
      for (const i64 n : {-1, 0, 1, 4, 17, 20})
        for (const T beta : {factors[1], T(0)}) {
          const T alpha = factors[0];
          const i64 rows = std::max<i64>(m, 0), columns = std::max<i64>(n, 0), lda = rows + 1,
                    ldb = rows + 2;
          const auto a = random_matrix<T>(rows, columns, 1);
          auto b = random_matrix<T>(rows, columns, 2);
          if (rows > 0 && columns > 0) b(0, 0) = nan_value<T>();  // B is always read.
          auto from = stored(a, lda), found = stored(b, ldb);
          std::vector<T> packed, expected_packed;
          auto expected = b;
          for (i64 j = 0; j < n; j++)
            for (i64 i = 0; i < m; i++)
              if ((std::toupper(uplo) == 'U' && i <= j) || (std::toupper(uplo) == 'L' && i >= j)) {
                packed.push_back(b(i, j));
                expected(i, j) = beta * b(i, j) + alpha * a(i, j);
                expected_packed.push_back(expected(i, j));
              }
          guarded<T> packed_cells(packed), expected_cells(expected_packed);
          lapack<T, signature::lacpy2<T>>("*lacpy2")(&uplo, &m, &n, from.data(), &lda, &alpha,
                                                     found.data(), &ldb, &beta);
          lapack<T, signature::lacpy3<T>>("*lacpy3")(&uplo, &m, &n, from.data(), &lda, &alpha,
                                                     packed_cells.data(), &beta);
          auto expected_b = stored(expected, ldb);
          expect_same_bits(found, expected_b, std::string("lacpy2 ") + uplo);
          expect_same_bits(packed_cells, expected_cells, std::string("lacpy3 ") + uplo);
        }
}

template <class T>
class LapackReflectors : public testing::Test {};
using reflected_types = testing::Types<double, cfloat>;
TYPED_TEST_SUITE(LapackReflectors, reflected_types);

TYPED_TEST(LapackReflectors, Larfx) {
  using T = TypeParam;
  const auto larfx = lapack<T, signature::larfx<T>>("*larfx");
  const T tau = random_values<T>(1, 7)[0];
  for (const char side : {'L', 'l', 'R', ' '})
    for (const i64 m : {-1, 0, 1, 2, 3, 4, 5, 7, 11, 300})
      for (const i64 n : {-1, 0, 1, 2, 3, 4, 6, 10, 13}) {
        const i64 rows = std::max<i64>(m, 0), columns = std::max<i64>(n, 0), ld = rows + 1;
        const bool left = side == 'L' || side == 'l';
        const i64 order = left ? rows : columns;
        const auto v = random_matrix<T>(order, 1, 3);
        const auto c = random_matrix<T>(rows, columns, 4);
        dense<wide<T>> h{order, order};
        for (i64 j = 0; j < order; j++)
          for (i64 i = 0; i < order; i++)
            h(i, j) = wide<T>(i == j) - widen(tau) * widen(v(i, 0)) * conj(widen(v(j, 0)));
        auto cells = stored(c, ld);
        guarded<T> vector(v.cells);
        larfx(&side, &m, &n, vector.data(), &tau, cells.data(), &ld, nullptr);
        expect_near<T>(widened(read_back(cells, rows, columns, ld)),
                       left ? h * widened(c) : widened(c) * h, 20 + double(order),
                       std::string{side} + ' ' + std::to_string(m) + " x " + std::to_string(n));
      }
}

TYPED_TEST(LapackReflectors, FactorsOfZeroAndNaN) {
  using T = TypeParam;
  const auto larfx = lapack<T, signature::larfx<T>>("*larfx");
  for (const T tau : {T(0), -T(0)})  // Nothing else is read then.
    larfx(nullptr, nullptr, nullptr, nullptr, &tau, nullptr, nullptr, nullptr);
  const i64 n = 3;
  std::vector<T> v = {1, 2, 3}, c(9, T(1));
  const T nan = nan_value<T>();
  larfx("L", &n, &n, v.data(), &nan, c.data(), &n, nullptr);
  for (const T x : c) EXPECT_NE(x, x);
}

}  // namespace
