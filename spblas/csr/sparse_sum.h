// Sums of two sparse matrices: an ordered merge of their rows. All count from 1.
#pragma once

#include "spblas/csr/sparse_product.h"

namespace qvx::spblas::csr {

// C := A + beta*B, row by row. Both operands' rows should have ascending columns; so has C then.
//
// Many operands have nearly all columns in common, so these have a branch, and the processor runs
// ahead. Which of two others comes first it can't foresee, so their order has none.
template <class T, class I>
struct sum_of_rows {
  compressed<T, I> a, b;

  // Of columns in both rows, one place each; a column that a row repeats meets the other's once.
  I count(I row) const {
    i64 i = a.begin(row), j = b.begin(row), both = 0;
    const i64 a_end = a.begin(row + 1), b_end = b.begin(row + 1);
    const i64 all = std::max<i64>(a_end - i, 0) + std::max<i64>(b_end - j, 0);
    while (i < a_end && j < b_end) {
      const I of_a = a.indices[i], of_b = b.indices[j];
      if (of_a == of_b)
        both++, i++, j++;
      else
        i += of_a < of_b, j += of_b < of_a;
    }
    return I(all - both);
  }

  // Writes a row from the position `to` on and gives the one behind it, or -1 when the capacity is
  // reached. What is left of one operand goes in as a whole or not at all.
  i64 write(I row, T beta, compressed<T, I> c, i64 to, i64 capacity) const {
    i64 i = a.begin(row), j = b.begin(row);
    const i64 a_end = a.begin(row + 1), b_end = b.begin(row + 1);
    const factor<T> by_beta(beta);
    while (i < a_end && j < b_end) {
      if (to >= capacity) return -1;
      const I of_a = a.indices[i], of_b = b.indices[j];
      const pack<T> value = load<1>(a.values + i), scaled = by_beta * load<1>(b.values + j);
      if (of_a == of_b) {
        c.indices[to] = of_a, store<1>(c.values + to++, scaled + value);
        i++, j++;
      } else {
        const bool a_first = of_a < of_b;
        const pack<T> values[] = {scaled, value};
        i += a_first, j += !a_first;
        c.indices[to] = std::min(of_a, of_b), store<1>(c.values + to++, values[a_first]);
      }
    }
    const i64 left = i < a_end ? a_end - i : j < b_end ? b_end - j : 0;
    if (left > 0 && to + left > capacity) return -1;
    for (; i < a_end; i++, to++) c.indices[to] = a.indices[i], c.values[to] = a.values[i];
    for (; j < b_end; j++, to++) c.indices[to] = b.indices[j], c.values[to] = beta * b.values[j];
    return to;
  }
};

// Whose rows are to be sorted first, in place: 1 those of A, 2 those of B, 3 both. A fill relies on
// what the count has sorted.
struct sorting {
  bool of_a, of_b;

  template <class I>
  sorting(stage what, I code)
      : of_a(what != stage::fill && (code == 1 || code == 3)),
        of_b(what != stage::fill && (code == 2 || code == 3)) {}
};

// The sum for all rows. Gives 0 or the row, counted from 1, that the capacity can't take.
template <class T, class I>
I add(sum_of_rows<T, I> sum, I rows, stage what, bool sort_a, bool sort_b, T beta,
      compressed<T, I> c, I capacity) {
  if (what == stage::all) c.pointers[0] = 1;
  for (I i = 0; i < rows; i++) {
    if (sort_a) conversion::sort_line(sum.a, i);
    if (sort_b) conversion::sort_line(sum.b, i);
    if (what == stage::count) {
      c.pointers[i + 1] = sum.count(i);
      continue;
    }
    const i64 end = sum.write(i, beta, c, c.begin(i), capacity);
    if (end < 0) return i + 1;
    if (what == stage::all) c.pointers[i + 1] = I(end + 1);
  }
  return 0;
}

// C := A + beta*B for a slice, whose rows come first in the arrays.
template <class T, class I>
void mcsradd_notr(const I* first_row, const I* last_row, const I* request, const I* sort, T* a,
                  I* ja, I* ia, const T* beta, T* b, I* jb, I* ib, T* c, I* jc, I* ic,
                  const I* nzmax, I* info) {
  *info = 0;
  if (*request < 0 || *request > 2) return;
  const stage what = stage(*request);
  const sorting sorts(what, *sort);
  *info = add<T, I>({{a, ja, ia, 1}, {b, jb, ib, 1}}, *last_row - *first_row + 1, what, sorts.of_a,
                    sorts.of_b, what == stage::count ? T(0) : *beta, {c, jc, ic, 1},
                    capacity(what, nzmax));
}

// C := A + beta*transpose(B), conjugated or not.
template <class T, class I>
void mcsradd_tr(const I* conjugate, const I* m, const I* n, const I* request, const I* sort, T* a,
                I* ja, I* ia, const T* beta, T* b, I* jb, I* ib, T* c, I* jc, I* ic, const I* nzmax,
                const I*, I* info) {
  *info = 0;
  if (*request < 0 || *request > 2) return;
  const stage what = stage(*request);
  const sorting sorts(what, *sort);
  const compressed<T, I> right{b, jb, ib, 1};
  if (sorts.of_b)
    for (I i = 0; i < *n; i++) conversion::sort_line(right, i);
  const transposed_copy<T, I> transposed(right, size(n), size(m), what != stage::count,
                                         *conjugate != 0);
  if (transposed.status) {
    *info = -1;
    return;
  }
  *info = add<T, I>({{a, ja, ia, 1}, transposed.matrix()}, *m, what, sorts.of_a, false,
                    what == stage::count ? T(0) : *beta, {c, jc, ic, 1}, capacity(what, nzmax));
}

}  // namespace qvx::spblas::csr
