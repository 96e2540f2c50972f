// Products with a matrix of loose entries: C += alpha*op(A)*B. A vector is a matrix of one column.
#pragma once

#include "spblas/dense_matrix.h"
#include "spblas/formats.h"
#include "spblas/names.h"

namespace qvx::spblas::coo {

// For a block of neighbouring columns and the entries from `begin` on. The row of C that they go to
// stays in registers for as long as it is the same. `Mirrors` is name.mirrors(): the code for that
// would keep the others from their registers.
template <int Columns, bool Mirrors, class T, class I, class B, class C>
QVX_INLINE inline void add_product(kernel_name name, coordinates<const T, const I> a, i64 begin,
                                   i64 end, T alpha, const B& b, const C& c) {
  for (i64 e = begin; e < end;) {
    const I row = a.rows[e];
    if (!name.takes(row, a.columns[e])) {
      e++;
      continue;
    }
    row_tile<Columns, T> sums;
    sums.load(c, row);
    do {
      const I column = a.columns[e];
      if (!name.takes(row, column)) continue;
      const T value = name.conjugates() ? conj(a.values[e]) : a.values[e];
      sums.add_multiple(factor<T>(alpha * value), b, column);
      if (Mirrors && row != column) {
        const T mirrored = name.kind == 'h' ? conj(value) : name.kind == 'a' ? -value : value;
        row_tile<Columns, T> other;
        other.load(c, column);
        other.add_multiple(factor<T>(alpha * mirrored), b, row);
        other.store(c, column);
      }
    } while (++e < end && a.rows[e] == row);
    sums.store(c, row);
  }
}

}  // namespace qvx::spblas::coo
