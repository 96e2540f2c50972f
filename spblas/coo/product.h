// Products with a matrix of loose entries: C += alpha*op(A)*B. A vector is a matrix of one column.
#pragma once

#include "spblas/dense_matrix.h"
#include "spblas/entries.h"
#include "spblas/formats.h"

namespace qvx::spblas::coo {

// For a block of neighbouring columns and the entries from `begin` on. The row of C that they go to
// stays in registers for as long as it is the same. `Mirrors` says whether they count twice: the
// code for that would keep the others from their registers.
template <int Columns, bool Mirrors, class T, class I, class B, class C>
QVX_INLINE inline void add_entries(entry_roles roles, coordinates<const T, const I> a, i64 begin,
                                   i64 end, T alpha, const B& b, const C& c) {
  const T by_own = negates(roles.own) ? -alpha : alpha,
          by_mirrored = negates(roles.mirrored) ? -alpha : alpha;
  const auto conjugated = [](role r, T v) { return conjugates(r) ? conj(v) : v; };
  for (i64 e = begin; e < end;) {
    const I row = a.rows[e];
    if (!roles.which.has(i64(a.columns[e]) - row)) {
      e++;
      continue;
    }
    row_tile<Columns, T> sums;
    sums.load(c, row);
    do {
      const I column = a.columns[e];
      if (!roles.which.has(i64(column) - row)) continue;
      const T value = a.values[e];
      sums.add_multiple(factor<T>(by_own * conjugated(roles.own, value)), b, column);
      if (Mirrors && row != column) {
        row_tile<Columns, T> other;
        other.load(c, column);
        other.add_multiple(factor<T>(by_mirrored * conjugated(roles.mirrored, value)), b, row);
        other.store(c, column);
      }
    } while (++e < end && a.rows[e] == row);
    sums.store(c, row);
  }
}

}  // namespace qvx::spblas::coo
