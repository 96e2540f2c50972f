// Triangular systems as other families use them. The csr family compiles their instances.
#pragma once

#include "spblas/dense_matrix.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// A*X = B for a triangle with sorted rows, or its conjugate. The solutions replace the columns of B
// from `first` on, `end` excluded.
template <bool RowsContiguous, class T, class I>
void solve_triangle(csr_rows<T, I> a, i64 rows, bool lower, bool unit, bool conjugate, i64 first,
                    i64 end, dense_matrix<T, RowsContiguous> b);

}  // namespace qvx::spblas::csr
