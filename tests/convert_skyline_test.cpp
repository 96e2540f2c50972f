// Products and solves with skyline matrices.
#include "convert_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

TYPED_TEST_SUITE(Convert, all_kernels);

// Row i of a lower triangle from a random column to the diagonal, small beside the diagonal.
template <class T, class I>
struct skyline {
  std::vector<T> values;
  std::vector<I> pointers;
  dense<wide<T>> matrix;

  skyline(i64 n, I base, T diagonal = T(2)) : pointers{base}, matrix{n, n} {
    std::mt19937 random(5);
    for (i64 i = 0; i < n; i++) {
      const i64 first = i % 7 == 3 ? i : i64(random() % unsigned(i + 1));
      for (i64 j = first; j <= i; j++) {
        values.push_back(j < i ? real_of<T>(1.0 / 16) * random_value<T>(random)
                               : diagonal + random_value<T>(random));
        matrix(i, j) = widen(values.back());
      }
      pointers.push_back(I(values.size()) + base);
    }
  }

  void spoil_diagonal() {
    for (i64 i = 1; i <= matrix.rows; i++)
      values[std::size_t(pointers[std::size_t(i)] - pointers[0] - 1)] = nan_value<T>();
  }
};

template <class T>
void expect_close(const T& found, const wide<T>& expected, double scale, const std::string& where) {
  const double error = double(std::abs(widen(found) - expected)) / scale;
  EXPECT_LT(error, 64 * std::numeric_limits<real_of<T>>::epsilon()) << where;
}

TYPED_TEST(Convert, MultipliesWithSkylines) {
  USE_KIND;
  const I m = 75, ldb = 77, ldc = 80;
  const T alpha = random_values<T>(1, 9)[0];
  for (const std::string kernel : {"skymmgk", "skymmkk", "skymmsk"})
    for (const I diagonal : {0, 5})
      for (const I transposed : {0, 3})
        for (const I upper : {0, -1})
          for (const I n : {0, 1, 2, 5}) {
            skyline<T, I> a(m, I(upper ? 1 : 0));
            const bool rows = !transposed == !upper, skew = kernel == "skymmkk";
            auto matrix = op(rows ? 'N' : 'T', a.matrix);
            if (kernel != "skymmgk")
              matrix = sum(wide<T>(skew ? -1 : 1), op('T', matrix), wide<T>(1), matrix);
            for (i64 i = 0; i < m; i++)
              matrix(i, i) = diagonal && !skew ? a.matrix(i, i) : wide<T>(0);
            if (!diagonal || skew) a.spoil_diagonal();
            const auto b = with_gaps(random_matrix<T>(m, n, 2), ldb),
                       before = with_gaps(random_matrix<T>(m, n, 3), ldc);
            const auto expected =
                sum(widen(alpha), matrix * widened(b), wide<T>(1), widened(before));

            const auto multiply = [&](I columns, const T* from, guarded<T>& c, I f1, I f2) {
              if (kernel == "skymmgk")
                call<TypeParam, signature::skyline::skymmgk>("", kernel, f1, m, m, columns, f2,
                                                             diagonal, alpha, a.values, a.pointers,
                                                             from, ldb, c, ldc);
              else if (skew)
                call<TypeParam, signature::skyline::skymmkk>("", kernel, f1, m, m, columns, f2,
                                                             alpha, a.values, a.pointers, from, ldb,
                                                             c, ldc);
              else
                call<TypeParam, signature::skyline::skymmsk>("", kernel, m, m, columns, diagonal,
                                                             alpha, a.values, a.pointers, from, ldb,
                                                             c, ldc);
            };
            guarded<T> c(before.cells), same(before.cells);
            multiply(n, b.data(), c, transposed, upper);
            multiply(n, b.data(), same, upper, transposed);
            for (i64 j = 0; j < n; j++) {
              // A column's result doesn't depend on its neighbours.
              guarded<T> alone(
                  {&before.cells[std::size_t(j * ldc)], before.data() + (j + 1) * ldc});
              multiply(1, b.data() + j * ldb, alone, transposed, upper);
              for (i64 i = 0; i < ldc; i++) {
                const T found = c[i + j * ldc];
                EXPECT_TRUE(same_bits(found, same[i + j * ldc]));
                EXPECT_TRUE(same_bits(found, alone[i]));
                if (i < m)
                  expect_close<T>(found, expected(i, j), 8, kernel);
                else
                  EXPECT_TRUE(same_bits(found, untouchable<T>()));
              }
            }
          }
}

TYPED_TEST(Convert, SolvesWithSkylines) {
  USE_KIND;
  // The square of a part of the last diagonal leaves the range.
  std::vector<T> diagonals = {T(2), T(std::sqrt(std::numeric_limits<real_of<T>>::max()) * 4)};
  if constexpr (is_complex<T>) diagonals.push_back({0, 3});
  for (const T& large : diagonals)
    for (const I diagonal : {0, 1})
      for (const I transposed : {0, 1})
        for (const I upper : {0, 1})
          for (const I m : {0, 1, 60}) {
            skyline<T, I> a(m, upper, large);
            const bool rows = transposed == upper;
            auto matrix = op(rows ? 'N' : 'T', a.matrix);
            for (i64 i = 0; i < m && !diagonal; i++) matrix(i, i) = 1;
            if (!diagonal) a.spoil_diagonal();
            const auto solution = random_matrix<T>(m, 1, 4);
            guarded<T> x(rounded<T>(matrix * widened(solution)).cells);
            call<TypeParam, signature::skyline::skysvk>("", "skysvk", transposed, m, upper,
                                                        diagonal, m, a.values, a.pointers, x);
            for (i64 i = 0; i < m; i++) expect_close<T>(x[i], widen(solution(i, 0)), 4, "solve");
          }
}

}  // namespace
