// Products that scatter: every row adds its multiples of one element of x into y.
#pragma once

#include "spblas/rows.h"

namespace qvx::spblas::csr {

// y += alpha * transpose(A) * x for the rows from first on, `last` excluded. The entries go one
// after the other, because a column may occur twice.
template <diagonals Which, class T, class I>
void scatter_product(csr_rows<T, I> a, i64 first, i64 last, bool conjugate, bool unit, T alpha,
                     const T* x, T* y) {
  const bool large = a.is_large(first, last);
  for (i64 r = first; r < last; r++) {
    if (large) a.fetch_ahead(r);
    const i64 begin = a.begin(r), end = a.end(r);
    if (begin >= end && !unit) continue;
    const T t = alpha * x[r];
    const factor<T> by_t(t, conjugate);
#pragma GCC unroll 4  // as in mirror.h
    for (i64 k = begin; k < end; k++) {
      const I column = a.columns[k];
      if (Which.has(column - r)) add_multiple(by_t, a.values[k], y[column]);
    }
    if (unit) y[r] += t;
  }
}

}  // namespace qvx::spblas::csr
