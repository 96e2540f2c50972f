// Triangular solves with a block matrix, in place.
#pragma once

#include "spblas/blocks/column.h"
#include "spblas/blocks/triangle.h"

namespace qvx::spblas::bsr {

// The position of the first block in a row's own column, or -1.
template <class T, class I, class Order>
i64 find_diagonal(const block_rows<T, I, Order>& a, i64 row) {
  for (i64 p = a.begin(row); p < a.end(row); p++)
    if (a.column(p) == row) return p;
  return -1;
}

// T*X = B for one triangle T of the matrix, or of its transpose. A diagonal block that isn't stored
// is the identity.
struct triangular_system {
  bool lower, unit, transposed;
};

// These functions go over the rows themselves: calls for each would take longer than its products.

// A single right-hand side.
template <bool ByRows, class T, class I, class Order>
void solve_column(block_rows<T, I, Order> a, i64 rows, bool lower, bool unit, T* x) {
  const T* const at_columns = x - a.base * a.order;
  const bool large = a.is_large(rows);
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

template <bool ByRows, class T, class I, class Order>
void solve_column_transposed(block_rows<T, I, Order> a, i64 rows, bool lower, bool unit, T* x) {
  T* const at_columns = x - a.base * a.order;
  const diagonals beside = diagonals::triangle(!lower, false);
  for (i64 k = 0; k < rows; k++) {
    const i64 i = lower ? k : rows - 1 - k, diagonal = find_diagonal(a, i);
    T* const own = x + i * a.order;
    if (diagonal >= 0)
      blocks::solve_triangle_rows<1>(a.block(diagonal).transposed(), a.order, lower, unit, own, 1);
    for (i64 top = 0; top < a.order; top += blocks::piece<Order>) {
      const auto count = blocks::rows_in_piece(a.order, top);
      a.each_block(i, beside, [&](i64 p, i64 j) QVX_INLINE {
        blocks::in_long_strips<T>(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
          blocks::strip<Rows, ByRows, T> sums;
          sums.add(a.block(p).at(top, row), a.order, count, own + top);
          sums.add_to(at_columns + j * a.order + row, false, factor<real_of<T>>(-1));
        });
      });
    }
  }
}

// Several right-hand sides. Each row goes through tiles of a few of them.
template <bool Transposed, class T, class I, class Order>
void solve_tiles(block_rows<T, I, Order> a, i64 rows, bool lower, bool unit, T* x, i64 ldx,
                 i64 columns) {
  constexpr int widest = std::is_same_v<Order, i64> ? blocks::narrow_tile<T> : blocks::wide_tile<T>;
  const diagonals beside = diagonals::triangle(lower != Transposed, false);
  const i64 stride = a.order * ldx;
  T* const at_columns = x - a.base * stride;
  const auto subtract = [&](const auto& sums, T* from)
                            QVX_INLINE { sums.add_to(from, ldx, false, factor<real_of<T>>(-1)); };
  for (i64 k = 0; k < rows; k++) {
    const i64 i = lower ? k : rows - 1 - k, diagonal = find_diagonal(a, i);
    T* const own = x + i * stride;
    if constexpr (!Transposed)
      in_blocks<widest>(columns, [&]<int Columns>(constant<Columns>, i64 column) QVX_INLINE {
        blocks::in_strips(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
          blocks::tile<Rows, Columns, T> sums;
          const bool any = a.each_block(i, beside, [&](i64 p, i64 j) QVX_INLINE {
            sums.add(a.block(p).sub(row, 0), a.order, at_columns + j * stride + column, ldx);
          });
          if (any) subtract(sums, own + row * ldx + column);
        });
      });
    if (diagonal >= 0) {
      const auto block = Transposed ? a.block(diagonal).transposed() : a.block(diagonal);
      in_blocks<blocks::wide_tile<T>>(columns, [&](auto count, i64 column) QVX_INLINE {
        blocks::solve_triangle_rows<count>(block, a.order, lower, unit, own + column, ldx);
      });
    }
    // In a copy, since rows of X may compete for the cache's lines.
    if constexpr (Transposed)
      in_blocks<widest>(columns, [&]<int Columns>(constant<Columns>, i64 column) QVX_INLINE {
        T solved[blocks::piece<Order> * Columns];
        for (i64 top = 0; top < a.order; top += blocks::piece<Order>) {
          const auto count = blocks::rows_in_piece(a.order, top);
          for (i64 k = 0; k < count; k++)
            std::copy_n(own + (top + k) * ldx + column, Columns, solved + k * Columns);
          a.each_block(i, beside, [&](i64 p, i64 j) QVX_INLINE {
            blocks::in_strips(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
              blocks::tile<Rows, Columns, T> sums;
              sums.add(a.block(p).sub(top, row).transposed(), count, solved, Columns);
              subtract(sums, at_columns + j * stride + row * ldx + column);
            });
          });
        }
      });
  }
}

template <class T, class I>
void solve(const block_rows<T, I>& a, i64 rows, triangular_system system,
           const dense_operands<T>& x) {
  const auto [lower, unit, transposed] = system;
  const auto one = [&](const auto& known) {
    if (transposed)
      a.by_rows ? solve_column_transposed<true>(known, rows, lower, unit, x.c)
                : solve_column_transposed<false>(known, rows, lower, unit, x.c);
    else
      a.by_rows ? solve_column<true>(known, rows, lower, unit, x.c)
                : solve_column<false>(known, rows, lower, unit, x.c);
  };
  const auto several = [&](const auto& known) {
    transposed ? solve_tiles<true>(known, rows, lower, unit, x.c, x.ldc, x.columns)
               : solve_tiles<false>(known, rows, lower, unit, x.c, x.ldc, x.columns);
  };
  const auto elements = a.with_order(constant<1>{});
  if (x.are_vectors())
    a.order == 1 ? one(elements) : blocks::with_known_order(a, one);
  else
    a.order == 1 ? several(elements) : several(a);
}

}  // namespace qvx::spblas::bsr
