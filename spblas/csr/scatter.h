// Products that scatter: every row adds its multiples of one element of x into y.
#pragma once

#include "spblas/rows.h"

namespace qvx::spblas::csr {

// y += alpha * transpose(A) * x for the rows from `first` on, `end` excluded. The entries go one
// after the other, because a column may occur twice.
template <diagonals Which, class T, class I>
QVX_INLINE inline void scatter_product(csr_rows<T, I> a, i64 first, i64 end, bool conjugate,
                                       bool unit, T alpha, const T* x, T* y) {
  const i64 lines = a.lines_from_memory(first, end);
  for (i64 r = first; r < end; r++) {
    a.fetch_ahead(r, lines);
    i64 k = a.begin(r);
    const i64 k_end = a.end(r);
    if (k >= k_end && !unit) continue;
    const T t = alpha * x[r];
    const factor<T> by_t(t, conjugate);
    const auto add_next = [&]() QVX_INLINE {
      if (k >= k_end) return false;
      const I column = a.columns[k];
      if (Which.has(column - r)) add_multiple(by_t, a.values[k], y[column]);
      k++;
      return true;
    };
    // Four to a turn, so that the speed doesn't depend on the loop's place in the cache's lines.
    // The compiler's own way would begin with a jump for what the last turn leaves, which is
    // mispredicted where rows vary.
    while (add_next() && add_next() && add_next() && add_next()) continue;
    if (unit) y[r] += t;
  }
}

}  // namespace qvx::spblas::csr
