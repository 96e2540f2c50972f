// Products with a matrix of loose entries: C += alpha*op(A)*B. A vector is a matrix of one column.
#pragma once

#include "spblas/dense_matrix.h"
#include "spblas/formats.h"
#include "spblas/names.h"

namespace qvx::spblas::coo {

// For a block of neighbouring columns and the entries from `begin` on. The row of C that they go to
// stays in registers for as long as it is the same.
template <int Columns, class T, class I, class B, class C>
QVX_INLINE inline void add_product(kernel_name name, coordinates<const T, const I> a,
                                   std::int64_t begin, std::int64_t end, T alpha, const B& b,
                                   const C& c) {
  row_tile<Columns, T> sums{};
  std::int64_t row = -1;  // of the sums
  for (std::int64_t e = begin; e < end; e++) {
    const I i = a.rows[e], j = a.columns[e];
    if (!name.takes(i, j)) continue;
    const T value = name.conjugates() ? conj(a.values[e]) : a.values[e];
    if (i != row) {
      if (row >= 0) sums.store(c, row);
      row = i;
      sums.load(c, row);
    }
    sums.add_multiple(factor<T>(alpha * value), b, j);
    if (name.mirrors() && i != j) {
      const T mirrored = name.kind == 'h' ? conj(value) : name.kind == 'a' ? -value : value;
      row_tile<Columns, T> other;
      other.load(c, j);
      other.add_multiple(factor<T>(alpha * mirrored), b, i);
      other.store(c, j);
    }
  }
  if (row >= 0) sums.store(c, row);
}

}  // namespace qvx::spblas::coo
