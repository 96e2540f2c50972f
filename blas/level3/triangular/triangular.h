// Triangular solve and multiply with many right-hand sides: one recursion for all cases.
#pragma once

#include "blas/level3/gemm/multiply.h"
#include "blas/level3/symmetric/routine_name.h"
#include "leaf.h"

namespace qvx::level3 {

using gemm::shape;

struct range {
  i64 first, size;
};

// A triangle stored like any matrix.
template <class T>
struct full_storage {
  static constexpr i64 most_rows = std::numeric_limits<i64>::max(), most_columns = most_rows;
  matrix_view<const T> view;

  matrix_view<const T> block(range rows, range columns) const {
    return view.sub(rows.first, columns.first);
  }
};

// B := A^-1 * B or A * B, for a triangle whose storage hands out its blocks.
template <task Task, class T, class Storage>
struct triangular_operation {
  Storage& a;
  shape stored;
  bool unit;
  matrix_view<T> b;
  i64 n;
  gemm::workspace& work;

  // The two halves of a triangle meet in the rectangle between them: its product takes rows of B
  // that are solved already, or not multiplied yet.
  void apply(range rows) const {
    if (rows.size <= leaf_order<T>) return apply_to_leaf(rows);
    const i64 half = (rows.size / 2 + 3) / 4 * 4;
    const range top{rows.first, half}, bottom{rows.first + half, rows.size - half};
    const bool lower = stored == shape::lower, solve = Task == task::solve;
    const range from = lower ? top : bottom, to = lower ? bottom : top;
    apply(solve ? from : to);
    add_product(to, from);
    apply(solve ? to : from);
  }

 private:
  void apply_to_leaf(range rows) const {
    matrix_view<const T> triangle = a.block(rows, rows);
    matrix_view<T> result = b.sub(rows.first, 0);
    if (stored == shape::upper) {
      triangle = triangle.reversed(rows.size, rows.size);
      result = result.rows_reversed(rows.size);
    }
    apply_leaf<Task>(triangle, rows.size, unit, result, n);
  }

  void add_product(range to, range from) const {
    const T sign = Task == task::solve ? T(-1) : T(1);
    for (i64 l = 0; l < from.size; l += a.most_columns)
      for (i64 i = 0; i < to.size; i += a.most_rows) {
        const range rows{to.first + i, std::min(a.most_rows, to.size - i)};
        const range columns{from.first + l, std::min(a.most_columns, from.size - l)};
        gemm::multiply<T>(shape::full, rows.size, n, columns.size, sign, a.block(rows, columns),
                          b.sub(columns.first, 0), b.sub(rows.first, 0), work);
      }
  }
};

// B := alpha * op(A)^-1 * B or alpha * op(A) * B, or the same with op(A) on the right.
// `storage` makes the storage of op(A), or of its transpose.
template <task Task, class T, class MakeStorage>
void triangular(const char* side, const char* uplo, const char* transa, const char* diag, i64 m,
                i64 n, T alpha, T* b, i64 ldb, MakeStorage&& storage) {
  if (m < 1 || n < 1) return;
  matrix_view<T> view{b, 1, ldb};
  gemm::scale(shape::full, m, n, alpha, view);
  if (alpha == T(0)) return;

  const bool right = !is_letter(side, 'L');
  if (right) view = view.transposed(), std::swap(m, n);
  const bool flipped = is_letter(transa, 'N') == right;
  const bool upper = is_letter(uplo, 'U') != flipped;
  auto a = storage(m, right);
  gemm::workspace work(Task == task::solve ? routine_name<T>("SGEMM", "DTRSM", "CGEMM", "ZGEMM")
                                           : routine_name<T>("SGEMM", "DGEMM", "CGEMM", "ZGEMM"));
  triangular_operation<Task, T, decltype(a)>{
      a, upper ? shape::upper : shape::lower, is_letter(diag, 'U'), view, n, work}
      .apply({0, m});
}

template <task Task, class T>
void triangular_full(const char* side, const char* uplo, const char* transa, const char* diag,
                     i64 m, i64 n, T alpha, const T* a, i64 lda, T* b, i64 ldb) {
  triangular<Task>(side, uplo, transa, diag, m, n, alpha, b, ldb, [&](i64, bool right) {
    const matrix_view<const T> view = gemm::operation(transa, a, lda);
    return full_storage<T>{right ? view.transposed() : view};
  });
}

}  // namespace qvx::level3
