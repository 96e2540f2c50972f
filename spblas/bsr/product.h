// Products of a block matrix of which all values count, or a triangle: C := alpha*A*B + C.
#pragma once

#include "spblas/blocks/blocks.h"

namespace qvx::spblas::bsr {

// The whole matrix has no role for its diagonal.
struct meaning : triangle_use {
  bool whole = false;

  static constexpr meaning of_all(role direct, role mirrored) {
    return {{false, direct, mirrored, role::nothing}, true};
  }
  diagonals blocks() const {
    if (whole) return {};
    return lower ? diagonals{.last = 0} : diagonals{.first = 1};
  }
};

// For the block rows from `first` on, `last` excluded.
template <class T, class I>
void add_product(const block_rows<T, I>& a, i64 first, i64 last, meaning means, T alpha,
                 const dense_operands<T>& to) {
  a.in_pieces(first, last, [&](i64 from, i64 end) {
    add_products(a, from, end, means.blocks(), means.direct, alpha, to);
    add_transposed(a, from, end, means.blocks(), means.mirrored, alpha, to);
    for (i64 i = from; i < end && !means.whole; i++)
      for (i64 p = a.begin(i); p < a.end(i); p++)
        if (a.column(p) == i)
          add_triangle(a.block(p), a.order, means, alpha, to.rows_from(i * a.order));
  });
}

}  // namespace qvx::spblas::bsr
