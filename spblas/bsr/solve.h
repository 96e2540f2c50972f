// Triangular solves with a block matrix, in place.
#pragma once

#include "spblas/blocks/blocks.h"

namespace qvx::spblas::bsr {

// The position of the first block in a row's own column, or -1.
template <class T, class I>
i64 find_diagonal(const block_rows<T, I>& a, i64 row) {
  for (i64 p = a.begin(row); p < a.end(row); p++)
    if (a.column(p) == row) return p;
  return -1;
}

// T*X = B for one triangle T of the matrix, or of its transpose. A diagonal block that isn't stored
// is the identity.
struct triangular_system {
  bool lower, unit, transposed;
};

template <class T, class I>
void solve(const block_rows<T, I>& a, i64 rows, triangular_system system,
           const dense_operands<T>& x) {
  // The blocks beside the diagonal that belong to T.
  const diagonals beside = diagonals::triangle(system.lower != system.transposed, false);
  for (i64 k = 0; k < rows; k++) {
    const i64 i = system.lower ? k : rows - 1 - k, diagonal = find_diagonal(a, i);
    if (!system.transposed) add_products(a, i, i + 1, beside, role::negative, T(1), x);
    if (diagonal >= 0) {
      const auto block = a.block(diagonal);
      solve_triangle(system.transposed ? block.transposed() : block, a.order, system.lower,
                     system.unit, x.rows_from(i * a.order));
    }
    if (system.transposed) add_transposed(a, i, i + 1, beside, role::negative, T(1), x);
  }
}

}  // namespace qvx::spblas::bsr
