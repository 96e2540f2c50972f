// Triangular solve and multiply with many right-hand sides: one recursion for all cases.
#pragma once

#include <limits>

#include "blas/level3/gemm/multiply.h"
#include "blas/level3/routine_name.h"
#include "blas/level3/triangular/leaf.h"

namespace qvx::level3 {

using gemm::shape;

// A triangle stored like any matrix.
template <class T>
struct full_storage {
  static constexpr i64 most_order = leaf_order<T>;  // of a triangular block
  static constexpr i64 most_rows = std::numeric_limits<i64>::max(), most_columns = most_rows;
  matrix_view<const T> view;

  matrix_view<const T> block(i64 i, i64 j, i64, i64) const { return view.sub(i, j); }
};

// B := A^-1 * B or alpha * A * B, for a triangle whose storage hands out its blocks.
template <task Task, class T, class Storage>
struct triangular_operation {
  Storage& a;
  bool upper, unit;
  T alpha;  // one for a solve
  const matrix_view<T>& b;
  i64 n;
  gemm::workspace& work;

  // The two halves of a triangle meet in the rectangle between them: its product takes rows of B
  // that are solved already, or not multiplied yet.
  void apply(i64 first, i64 order) const {
    if (order <= a.most_order) return apply_leaf(first, order);
    const i64 half = (order / 2 + 3) / 4 * 4, second = first + half, rest = order - half;
    const auto apply_half = [&](bool to_second) {
      to_second ? apply(second, rest) : apply(first, half);
    };
    apply_half(upper == (Task == task::solve));
    if (upper)
      apply_rectangle(first, half, second, rest);
    else
      apply_rectangle(second, rest, first, half);
    apply_half(upper != (Task == task::solve));
  }

 private:
  // An upper triangle is a lower one when its rows and columns, and the rows of B, are taken from
  // the end.
  void apply_leaf(i64 first, i64 order) const {
    const std::ptrdiff_t sign = upper ? -1 : 1;
    const i64 start = upper ? order - 1 : 0;
    const matrix_view<const T> block = a.block(first, first, order, order);
    // Views are made in one go: copies of what was just written would wait for it.
    const matrix_view<const T> lower{block.at(start, start), sign * block.row, sign * block.column,
                                     block.conjugate};
    const matrix_view<T> rows{b.at(first + start, 0), sign * b.row, b.column};
    level3::apply_leaf<Task>(lower_triangle<T>{lower, order, unit, alpha}, rows, n);
  }

  void apply_rectangle(i64 to, i64 rows, i64 from, i64 depth) const {
    for (i64 l = 0; l < depth; l += a.most_columns)
      for (i64 i = 0; i < rows; i += a.most_rows) {
        const i64 m = std::min(a.most_rows, rows - i), k = std::min(a.most_columns, depth - l);
        gemm::multiply<T>(shape::full, m, n, k, Task == task::solve ? T(-1) : alpha,
                          a.block(to + i, from + l, m, k), b.sub(from + l, 0), b.sub(to + i, 0),
                          work);
      }
  }
};

// B := alpha * op(A)^-1 * B or alpha * op(A) * B, or the same with op(A) on the right. A solution
// from the right is one from the left with everything transposed. `storage` makes the triangle of a
// given order, transposed or not.
template <task Task, class T, class MakeStorage>
void triangular(const char* side, const char* uplo, const char* transa, const char* diag, i64 m,
                i64 n, T alpha, T* b, i64 ldb, MakeStorage&& storage) {
  const bool right = !is_letter(side, 'L');
  if (right) std::swap(m, n);
  const matrix_view<T> view{b, right ? ldb : 1, right ? 1 : ldb};
  // A multiplication from the right takes alpha into its products, everything else into B.
  const bool scales_a = Task == task::multiply && right;
  if (!scales_a || alpha == T(0)) gemm::scale(shape::full, m, n, alpha, view);
  if (alpha == T(0)) return;

  const bool transposed = is_letter(transa, 'N') == right;
  const bool upper = is_letter(uplo, 'U') != transposed;
  auto a = storage(m, transposed);
  gemm::workspace work(Task == task::solve ? routine_name<T>("SGEMM", "DTRSM", "CGEMM", "ZGEMM")
                                           : routine_name<T>("SGEMM", "DGEMM", "CGEMM", "ZGEMM"));
  const triangular_operation<Task, T, decltype(a)> operation{
      a, upper, is_letter(diag, 'U'), scales_a ? alpha : T(1), view, n, work};
  operation.apply(0, m);
}

template <task Task, class T>
void triangular_full(const char* side, const char* uplo, const char* transa, const char* diag,
                     extent m, extent n, T alpha, const T* a, i64 lda, T* b, i64 ldb) {
  const bool conjugate = !is_letter(transa, 'N') && !is_letter(transa, 'T');
  const auto storage = [&](i64, bool transposed) {
    return full_storage<T>{{a, transposed ? lda : 1, transposed ? 1 : lda, conjugate}};
  };
  triangular<Task>(side, uplo, transa, diag, m, n, alpha, b, ldb, storage);
}

}  // namespace qvx::level3
