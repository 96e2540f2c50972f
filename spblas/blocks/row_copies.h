// Dense matrices whose columns are contiguous, beside sparse ones. A few columns at a time are
// copied into rows, with which products are two to three times as fast.
#pragma once

#include <algorithm>

#include "common/memory.h"
#include "common/pack.h"
#include "spblas/blocks/blocks.h"
#include "trans/copy.h"

namespace qvx::spblas {

// The rows of B that a product reads, and those of C that it reads or writes. If it doesn't write
// all of these, there is a mark for each `height` of them.
struct touched_rows {
  range b = {}, c = {};
  i64 steps = 0;  // of the product with one column
  i64 height = 1;
  buffer<bool> written = {};
  bool reads_c = true;

  // A row's copy takes less time than a step for each column.
  bool are_worth_copies() const { return std::max(b.size(), c.size()) < 2 * steps; }

  // body(first, last) for the written ones of these rows of C.
  template <class Body>
  void each_written(i64 first, i64 last, const Body& body) const {
    if (!written) return body(first, last);
    const bool* const marks = written.get() - c.first / height;
    for (i64 end; first < last; first = end) {
      const bool* const mark = marks + first / height;
      end = (std::find(mark, marks + last / height, !*mark) - marks) * height;
      if (*mark) body(first, end);
    }
  }
};

// to(j, i) = from(i, j) for matrices with contiguous rows; `from` has `rows` rows of `count`.
template <class T>
void copy_transposed(const T* from, i64 ld, i64 rows, i64 count, T* to, i64 to_ld) {
  trans::copy<T>(count, rows, {from, 1, ld}, {to, to_ld, 1}, sign_change<T>(false));
}

// work(first, last, operands) for the rows of C from `first` on, `last` excluded, with B and C in
// the form of rows: for a few columns after the other, and in these for `piece` rows of C after the
// other. Where copies don't pay, or there is no memory for them, each column comes alone, as it is.
template <class T, class Work>
void with_row_copies(const dense_operands<T>& columns, const touched_rows& rows, i64 piece,
                     const Work& work) {
  const i64 most = std::min<i64>(columns.columns, 8 * width<T>);
  buffer<T> b, c;
  if (rows.are_worth_copies()) {
    b = buffer<T>(rows.b.size() * most);
    c = buffer<T>(std::min(piece, rows.c.size()) * most);
  }
  const i64 step = b && c ? most : 1;
  for (i64 j = 0; j < columns.columns; j += step) {
    const T* const from = columns.b + j * columns.ldb;
    T* const to = columns.c + j * columns.ldc;
    if (step == 1) {
      work(rows.c.first, rows.c.last, dense_operands<T>{from, 1, to, 1, 1});
      continue;
    }
    const i64 count = std::min(step, columns.columns - j);
    copy_transposed(from + rows.b.first, columns.ldb, count, rows.b.size(), b.get(), step);
    for (i64 first = rows.c.first; first < rows.c.last; first += piece) {
      const i64 last = std::min(first + piece, rows.c.last);
      T* const lines = c.get() - first * step;
      if (rows.reads_c)
        copy_transposed(to + first, columns.ldc, count, last - first, c.get(), step);
      work(first, last, dense_operands<T>{b.get() - rows.b.first * step, step, lines, step, count});
      rows.each_written(first, last, [&](i64 from, i64 end) {
        copy_transposed(lines + from * step, step, end - from, count, to + from, columns.ldc);
      });
    }
  }
}

}  // namespace qvx::spblas
