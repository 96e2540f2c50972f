// Copies of dense matrices beside sparse ones, a few columns at a time, with their rows side by
// side. If it is the columns that are contiguous, products are two to three times as fast with
// them. If rows lie whole pages apart, they would push each other out of the cache.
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
  bool by_rows = false;  // the layout that B and C have

  // Copying a row takes less time than a step for each column. If rows lie far apart, it costs
  // about two steps.
  bool are_worth_copies() const {
    return by_rows ? 2 * (b.size() + c.size()) < steps : std::max(b.size(), c.size()) < 2 * steps;
  }

  // body(first, end) for the written ones of these rows of C.
  template <class Body>
  void each_written(i64 first, i64 end, const Body& body) const {
    if (!written) return body(first, end);
    const bool* const marks = written.get() - c.first / height;
    for (i64 next; first < end; first = next) {
      const bool* const mark = marks + first / height;
      next = (std::find(mark, marks + end / height, !*mark) - marks) * height;
      if (*mark) body(first, next);
    }
  }
};

// Whether so many rows push each other out of the first cache, since they lie pages or half pages
// apart. Products that add to them here and there, and solves, then take up to 20 times as long.
template <class T>
bool are_crowded(i64 rows, i64 ld) {
  const i64 cached = cached_at(ld * i64(sizeof(T)));
  return cached <= 16 && rows > 2 * cached;
}

template <class T>
void copy_matrix(i64 rows, i64 columns, matrix_view<const T> from, matrix_view<T> to) {
  trans::copy<T>(rows, columns, from, to, sign_change<T>(false));
}

// work(first, end, operands) for the rows of C from `first` on, `end` excluded, with B and C in the
// form of rows: for a few columns after the other, and in these for `piece` rows of C after the
// other. Where copies don't pay, or there is no memory for them, the matrices are taken as they
// are, contiguous columns one by one.
template <class T, class Work>
void with_row_copies(const dense_operands<T>& to, const touched_rows& rows, i64 piece,
                     const Work& work) {
  const i64 step = std::min<i64>(to.columns, 8 * width<T>);
  buffer<T> b, c;
  if (rows.are_worth_copies()) {
    b = buffer<T>(rows.b.size() * step);
    c = buffer<T>(std::min(piece, rows.c.size()) * step);
  }
  if (!b || !c) {
    if (rows.by_rows) return work(rows.c.first, rows.c.end, to);
    for (i64 j = 0; j < to.columns; j++)
      work(rows.c.first, rows.c.end,
           dense_operands<T>{to.b + j * to.ldb, 1, to.c + j * to.ldc, 1, 1});
    return;
  }
  const auto view = [&](auto* first, i64 ld) {
    return rows.by_rows ? matrix_view{first, ld, 1} : matrix_view{first, 1, ld};
  };
  const matrix_view<const T> whole_b = view(to.b, to.ldb);
  const matrix_view<T> whole_c = view(to.c, to.ldc);
  for (i64 j = 0; j < to.columns; j += step) {
    const i64 count = std::min(step, to.columns - j);
    copy_matrix<T>(rows.b.size(), count, whole_b.sub(rows.b.first, j), {b.get(), step, 1});
    for (i64 first = rows.c.first; first < rows.c.end; first += piece) {
      const i64 end = std::min(first + piece, rows.c.end);
      const matrix_view<T> lines{c.get() - first * step, step, 1};
      if (rows.reads_c)
        copy_matrix<T>(end - first, count, whole_c.sub(first, j), lines.sub(first, 0));
      work(first, end,
           dense_operands<T>{b.get() - rows.b.first * step, step, lines.data, step, count});
      rows.each_written(first, end, [&](i64 first, i64 end) {
        copy_matrix<T>(end - first, count, lines.sub(first, 0), whole_c.sub(first, j));
      });
    }
  }
}

}  // namespace qvx::spblas
