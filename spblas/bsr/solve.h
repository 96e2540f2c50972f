// Triangular solves with a block matrix, in place.
#pragma once

#include "spblas/blocks/column.h"
#include "spblas/blocks/triangle.h"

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

// A single right-hand side: the calls for a row would take longer than its products.
template <bool ByRows, class T, class I, class Order>
void solve_column(block_rows<T, I, Order> a, i64 rows, bool lower, bool unit, T* x) {
  const T* const at_columns = x - a.base * a.order;
  const bool large = a.is_large(0, rows);
  const i64 size = a.order * a.order;
  for (i64 k = 0; k < rows; k++) {
    const i64 i = lower ? k : rows - 1 - k;
    const i64 own_column = a.base + i;
    T* const own = x + i * a.order;
    i64 diagonal = -1;
    blocks::in_long_strips<T>(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
      blocks::strip<Rows, !ByRows, T> sums;
      const T* const lines = a.values + (ByRows ? row * a.order : row);
      for (i64 p = a.begin(i); p < a.end(i); p++) {
        const i64 j = a.columns[p];
        if (std::is_same_v<Order, i64> && large && row == 0) a.fetch_ahead(p);
        if (lower ? j < own_column : j > own_column)
          sums.add(lines + p * size, a.order, a.order, at_columns + j * a.order);
        else if (j == own_column && diagonal < 0)
          diagonal = p;
      }
      if constexpr (std::is_same_v<Order, i64>) {
        sums.add_to(own + row, false, factor<real_of<T>>(-1));
      } else {
        pack<T> rest[Rows];
        sums.subtract_from(own, rest);
        if (diagonal >= 0 && lower)
          blocks::solve_in_registers<true>(a.block(diagonal), unit, rest);
        else if (diagonal >= 0)
          blocks::solve_in_registers<false>(a.block(diagonal), unit, rest);
        unroll<Rows>([&](auto r) QVX_INLINE { store<1>(own + r, rest[r]); });
      }
    });
    if (std::is_same_v<Order, i64> && diagonal >= 0)
      blocks::solve_triangle_rows<1>(a.block(diagonal), a.order, lower, unit, own, 1);
  }
}

template <class T, class I>
void solve(const block_rows<T, I>& a, i64 rows, triangular_system system,
           const dense_operands<T>& x) {
  if (x.are_vectors() && !system.transposed) {
    const auto solve_known = [&]<class Order>(const block_rows<T, I, Order>& known) {
      if (a.by_rows)
        solve_column<true>(known, rows, system.lower, system.unit, x.c);
      else
        solve_column<false>(known, rows, system.lower, system.unit, x.c);
    };
    if (a.order == 1) return solve_known(a.with_order(constant<1>{}));
    return blocks::with_known_order(a, solve_known);
  }
  // The blocks beside the diagonal that belong to T.
  const diagonals beside = diagonals::triangle(system.lower != system.transposed, false);
  for (i64 k = 0; k < rows; k++) {
    const i64 i = system.lower ? k : rows - 1 - k, diagonal = find_diagonal(a, i);
    if (!system.transposed) add_products(a, i, i + 1, {beside, role::negative}, T(1), x);
    if (diagonal >= 0) {
      const auto block = a.block(diagonal);
      solve_triangle(system.transposed ? block.transposed() : block, a.order, system.lower,
                     system.unit, x.rows_from(i * a.order));
    }
    if (system.transposed)
      add_products(a, i, i + 1, {beside, role::nothing, role::negative}, T(1), x);
  }
}

}  // namespace qvx::spblas::bsr
