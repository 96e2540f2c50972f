// B := alpha * op(A) and C := alpha * op(A) + beta * op(B).
//
// A line is a row of a matrix stored by rows and a column of one stored by columns, so the loops
// know no ordering.
#pragma once

#include "qvx/trans.h"
#include "trans/copy.h"

namespace qvx::trans {

template <class T>
void omatcopy2_seq(char ordering, char letter, i64 rows, i64 columns, T alpha, const T* a, i64 lda,
                   i64 stridea, T* b, i64 ldb, i64 strideb) {
  const operation op(letter);
  if (!op.is_known() || !is_ordering(ordering)) return;
  if ((upper(ordering) == 'C') != op.transposes()) std::swap(rows, columns);
  matrix_view<const T> from{a, lda, stridea};
  matrix_view<T> to{b, ldb, strideb};
  if (op.transposes()) from = from.transposed();
  // A single column is one line, whatever lies between its elements.
  if (columns == 1) {
    std::swap(rows, columns);
    from = from.transposed(), to = to.transposed();
  }
  op.with_change(alpha, [&](const auto& change) { copy(rows, columns, from, to, change); });
}

// Large matrices go to the core, which shares them out among its threads. Fixed: it sees which.
template <class T, signature::omatcopy2<T>* Parallel>
void omatcopy2(char ordering, char letter, i64 rows, i64 columns, T alpha, const T* a, i64 lda,
               i64 stridea, T* b, i64 ldb, i64 strideb) {
  if (rows <= 0 || columns <= 0) return;
  const bool large = rows > 16 && columns > 16 && rows * columns * sizeof(T) > 32768;
  if (large)
    Parallel(ordering, letter, rows, columns, alpha, a, lda, stridea, b, ldb, strideb);
  else
    omatcopy2_seq(ordering, letter, rows, columns, alpha, a, lda, stridea, b, ldb, strideb);
}

template <class T, signature::omatcopy2<T>* Parallel>
void omatcopy(char ordering, char letter, i64 rows, i64 columns, T alpha, const T* a, i64 lda, T* b,
              i64 ldb) {
  omatcopy2<T, Parallel>(ordering, letter, rows, columns, alpha, a, lda, 1, b, ldb, 1);
}

// C may be an operand that isn't transposed.
template <class T>
void omatadd(char ordering, char letter_a, char letter_b, i64 rows, i64 columns, T alpha,
             const T* a, i64 lda, T beta, const T* b, i64 ldb, T* c, i64 ldc) {
  using along = term<T, std::ptrdiff_t, unit_stride, scaling<T>>;
  using across = term<T, unit_stride, std::ptrdiff_t, scaling<T>>;
  constexpr unit_stride one;
  const operation op_a(letter_a), op_b(letter_b);
  if (!op_a.is_known() || !op_b.is_known()) return;
  if (upper(ordering) == 'C') std::swap(rows, columns);
  const scaling<T> change_a(alpha, op_a.conjugates()), change_b(beta, op_b.conjugates());
  const lines<T> result{c, ldc, one};
  const along a_along{{a, lda, one}, change_a}, b_along{{b, ldb, one}, change_b};
  const across a_across{{a, one, lda}, change_a}, b_across{{b, one, ldb}, change_b};
  if (op_a.transposes() && op_b.transposes())
    fill_blocks<block<T>>(rows, columns, result, a_across, b_across);
  else if (op_a.transposes())
    fill_blocks<block<T>>(rows, columns, result, b_along, a_across);
  else if (op_b.transposes())
    fill_blocks<block<T>>(rows, columns, result, a_along, b_across);
  else if (lda == columns && ldb == columns && ldc == columns)
    fill_lines(1, rows * columns, result, a_along, b_along);
  else
    fill_lines(rows, columns, result, a_along, b_along);
}

}  // namespace qvx::trans
