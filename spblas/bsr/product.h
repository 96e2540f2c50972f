// Products of a block matrix of which all values count, or a triangle: C := alpha*A*B + C.
#pragma once

#include "spblas/blocks/blocks.h"

namespace qvx::spblas::bsr {

// For the block rows from `first` on, `last` excluded.
template <class T, class I>
void add_product(const block_rows<T, I>& a, i64 first, i64 last, entry_roles roles, T alpha,
                 const dense_operands<T>& to) {
  const bool whole = roles.which.all();
  const diagonals blocks = whole ? roles.which : diagonals::triangle(roles.lower(), false);
  a.in_pieces(first, last, [&](i64 from, i64 end) {
    add_products(a, from, end, blocks, roles.own, alpha, to);
    add_transposed(a, from, end, blocks, roles.mirrored, alpha, to);
    for (i64 i = from; i < end && !whole; i++)
      for (i64 p = a.begin(i); p < a.end(i); p++)
        if (a.column(p) == i)
          add_triangle(a.block(p), a.order, roles, alpha, to.rows_from(i * a.order));
  });
}

}  // namespace qvx::spblas::bsr
