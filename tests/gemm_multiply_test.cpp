// The multiply on views, as the other level-3 routines call it.
#include "blas/level3/gemm/multiply.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::gemm;
using namespace qvx::test;

// A matrix among cells that must not be read, with strides of either sign.
template <class T>
struct layout {
  std::vector<T> cells;
  matrix_view<T> view;

  layout(i64 rows, i64 columns, int kind, unsigned seed, bool conjugate = false) {
    const bool by_rows = kind & 1, backwards = kind & 2;
    const i64 ld = (by_rows ? columns : rows) + 3;
    cells.assign(std::size_t(ld * (by_rows ? rows : columns) + 1), nan_value<T>());
    view = {cells.data(), by_rows ? ld : 1, by_rows ? 1 : ld, conjugate};
    const auto values = random_values<T>(rows * columns, seed, true);
    for (i64 i = 0; i < rows; i++)
      for (i64 j = 0; j < columns; j++) *view.at(i, j) = values[std::size_t(i * columns + j)];
    if (backwards && rows && columns)
      view = {view.at(rows - 1, columns - 1), -view.row, -view.column, conjugate};
  }
};

bool inside(shape part, i64 i, i64 j) {
  return part == shape::full || (part == shape::lower ? i >= j : i <= j);
}

template <class T>
class GemmMultiply : public testing::Test {};
TYPED_TEST_SUITE(GemmMultiply, all_types);

// Whole numbers, so that every order of summation gives the same result.
TYPED_TEST(GemmMultiply, AddsAProductOfViews) {
  using T = TypeParam;
  const T alpha = is_complex<T> ? T(2) * T(-1) + T(1) : T(-3);
  unsigned seed = 0;
  for (const i64 m : {1, 2, 5, 13, 70})
    for (const i64 n : {1, 3, 8, 33})
      for (const i64 k : {0, 1, 6, 300})
        for (const shape part : {shape::full, shape::lower, shape::upper}) {
          const int kind = int(++seed % 64);
          const layout<T> a(m, k, kind, seed, kind & 4), b(k, n, kind >> 2, seed + 1, kind & 8);
          layout<T> c(m, n, kind >> 4, seed + 2);
          std::vector<T> expected = c.cells;
          const matrix_view<T> to{expected.data() + (c.view.data - c.cells.data()), c.view.row,
                                  c.view.column};
          for (i64 i = 0; i < m; i++)
            for (i64 j = 0; j < n; j++) {
              T sum{};
              for (i64 l = 0; l < k; l++) sum += a.view(i, l) * b.view(l, j);
              if (inside(part, i, j)) *to.at(i, j) += alpha * sum;
            }
          workspace work("TEST");
          multiply(part, m, n, k, alpha, a.view, b.view, c.view, work);
          for (std::size_t x = 0; x < expected.size(); x++)
            ASSERT_TRUE(c.cells[x] == expected[x] || same_bits(c.cells[x], expected[x]))
                << m << "x" << n << "x" << k << " shape " << int(part) << " kind " << kind;
        }
}

TYPED_TEST(GemmMultiply, ReadsSymmetricOperandsThroughOneTriangle) {
  using T = TypeParam;
  unsigned seed = 0;
  for (const i64 n : {1, 4, 7, 33, 300})
    for (const shape stored : {shape::lower, shape::upper})
      for (const bool hermitian : {false, true})
        for (const bool left : {true, false}) {
          const i64 other = ++seed % 3 ? 1 : 5;
          layout<T> a(n, n, int(seed % 2), seed);
          std::vector<T> full(std::size_t(n * n));
          for (i64 i = 0; i < n; i++)
            for (i64 j = 0; j < n; j++) {
              const T value = inside(stored, i, j) ? a.view(i, j) : a.view(j, i);
              full[std::size_t(i + j * n)] = !hermitian             ? value
                                             : i == j               ? T(real(value))
                                             : inside(stored, i, j) ? value
                                                                    : conj(value);
            }
          for (i64 i = 0; i < n; i++)
            for (i64 j = 0; j < n; j++)
              if (!inside(stored, i, j)) *a.view.at(i, j) = nan_value<T>();
          const matrix_view<T> whole{full.data(), 1, n};
          const operand<T> half(a.view, stored, hermitian);
          const i64 rows = left ? n : other, columns = left ? other : n;
          const layout<T> b(rows, columns, 0, seed + 1);
          layout<T> c(rows, columns, 0, seed + 2), expected = c;
          expected.view.data = expected.cells.data();
          workspace work("TEST");
          if (left) {
            multiply(shape::full, rows, columns, n, T(3), half, b.view, c.view, work);
            multiply(shape::full, rows, columns, n, T(3), whole, b.view, expected.view, work);
          } else {
            multiply(shape::full, rows, columns, n, T(3), b.view, half, c.view, work);
            multiply(shape::full, rows, columns, n, T(3), b.view, whole, expected.view, work);
          }
          for (std::size_t x = 0; x < c.cells.size(); x++)
            ASSERT_TRUE(same_bits(c.cells[x], expected.cells[x])) << n << " left " << left;
        }
}

}  // namespace
