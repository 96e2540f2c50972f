// Dense matrices whose columns are contiguous, a few columns at a time in the form of rows. Sparse
// products are two to three times as fast on these.
#pragma once

#include <algorithm>

#include "common/memory.h"
#include "common/pack.h"
#include "common/unroll.h"
#include "spblas/blocks/blocks.h"
#include "trans/copy.h"

namespace qvx::spblas {

// to(j, i) = from(i, j) for matrices with contiguous rows; `from` has `rows` rows of `count`.
template <class T>
void copy_transposed(const T* from, i64 ld, i64 rows, i64 count, T* to, i64 to_ld) {
  trans::copy<T>(count, rows, {from, 1, ld}, {to, to_ld, 1}, sign_change<T>(false));
}

// work(first, last, operands) for the rows of C from `first` on, `last` excluded, with B and C in
// the form of rows: for a few columns after the other, and in these for `piece` rows of C after the
// other. Up to three columns come alone, as they are, and so do all without memory for more.
template <class T, class CountRows, class Work>
void in_panels(const dense_operands<T>& columns, const CountRows& count_b_rows, i64 c_rows,
               i64 piece, const Work& work) {
  const i64 most = std::min<i64>(columns.columns, 8 * width<T>);
  i64 b_rows = 0;
  buffer<T> b, c;
  if (columns.columns > 3) {
    b_rows = count_b_rows();
    b = buffer<T>(b_rows * most);
    c = buffer<T>(std::min(piece, c_rows) * most);
  }
  const i64 step = b && c ? most : 1;
  for (i64 j = 0; j < columns.columns; j += step) {
    const T* const from = columns.b + j * columns.ldb;
    T* const to = columns.c + j * columns.ldc;
    if (step == 1) {
      work(i64(0), c_rows, dense_operands<T>{from, 1, to, 1, 1});
      continue;
    }
    const i64 count = std::min(step, columns.columns - j);
    copy_transposed(from, columns.ldb, count, b_rows, b.get(), step);
    for (i64 first = 0; first < c_rows; first += piece) {
      const i64 rows = std::min(piece, c_rows - first);
      copy_transposed(to + first, columns.ldc, count, rows, c.get(), step);
      work(first, first + rows,
           dense_operands<T>{b.get(), step, c.get() - first * step, step, count});
      copy_transposed(c.get(), step, rows, count, to + first, columns.ldc);
    }
  }
}

}  // namespace qvx::spblas
