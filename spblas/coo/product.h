// Products with a matrix of loose entries: C += alpha*op(A)*B. A vector is a matrix of one column.
#pragma once

#include <algorithm>
#include <span>

#include "spblas/dense_matrix.h"
#include "spblas/entries.h"
#include "spblas/formats.h"

namespace qvx::spblas::coo {

// A role's sign goes to alpha, once for all entries, its conjugation to each value.
template <class T>
T with_sign(role r, T alpha) {
  return negates(r) ? -alpha : alpha;
}
template <class T>
T conjugated(role r, T value) {
  return conjugates(r) ? conj(value) : value;
}

// For a block of neighbouring columns and the entries from `begin` on. The row of C that they go to
// stays in registers for as long as it is the same. `Mirrors` says whether they count twice: the
// code for that would keep the others from their registers.
template <int Columns, bool Mirrors, class T, class I, class B, class C>
QVX_INLINE inline void add_entries(entry_roles roles, coordinates<const T, const I> a, i64 begin,
                                   i64 end, T alpha, const B& b, const C& c) {
  const T by_own = with_sign(roles.own, alpha), by_mirrored = with_sign(roles.mirrored, alpha);
  for (i64 e = begin; e < end;) {
    const I row = a.rows[e];
    if (!roles.which.has(i64(a.columns[e]) - row)) {
      e++;
      continue;
    }
    row_tile<Columns, T> sums;
    sums.load(c, row);
    // Whether the next entry is of the same row.
    const auto add_one = [&]() QVX_INLINE {
      const I column = a.columns[e];
      if (roles.which.has(i64(column) - row)) {
        const T value = a.values[e];
        sums.add_multiple(factor<T>(by_own * conjugated(roles.own, value)), b, column);
        if (Mirrors && row != column) {
          row_tile<Columns, T> other;
          other.load(c, column);
          other.add_multiple(factor<T>(by_mirrored * conjugated(roles.mirrored, value)), b, row);
          other.store(c, column);
        }
      }
      return ++e < end && a.rows[e] == row;
    };
    // With four entries to a turn, a short loop is fast wherever it lies in the cache's lines.
    if constexpr (Columns == 1)
      while (add_one() && add_one() && add_one() && add_one()) continue;
    else
      while (add_one()) continue;
    sums.store(c, row);
  }
}

// Whether neither the rows nor the columns ascend, as far as the first entries tell.
template <class I>
bool are_shuffled(const I* rows, const I* columns, i64 count) {
  const i64 some = std::min<i64>(count, 64);
  return !std::is_sorted(rows, rows + some) && !std::is_sorted(columns, columns + some);
}

// For a vector and entries in disorder. A branch on whether an entry counts would often be
// mispredicted, so a few at a time are looked through first.
template <bool Mirrors, class T, class I>
void add_shuffled_entries(entry_roles roles, coordinates<const T, const I> a, i64 begin, i64 end,
                          T alpha, const T* x, T* y) {
  const T by_own = with_sign(roles.own, alpha), by_mirrored = with_sign(roles.mirrored, alpha);
  constexpr i64 few = 64;
  i64 counting[few];
  for (; begin < end; begin += few) {
    i64 count = 0;
    for (i64 e = begin; e < std::min(begin + few, end); e++) {
      counting[count] = e;
      count += roles.which.has(i64(a.columns[e]) - a.rows[e]);
    }
    for (const i64 e : std::span(counting, count)) {
      const I row = a.rows[e], column = a.columns[e];
      const T value = a.values[e];
      add_multiple(factor<T>(by_own * conjugated(roles.own, value)), x[column], y[row]);
      if (Mirrors && row != column)
        add_multiple(factor<T>(by_mirrored * conjugated(roles.mirrored, value)), x[row], y[column]);
    }
  }
}

}  // namespace qvx::spblas::coo
