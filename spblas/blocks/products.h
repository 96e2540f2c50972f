// The products of blocks: which loop does the work. Their instances are compiled once, for all
// families.
#pragma once

#include "spblas/blocks/column.h"
#include "spblas/blocks/tile.h"
#include "spblas/blocks/triangle.h"

namespace qvx::spblas {
namespace blocks {

// body(constant<columns>, operands) for the tiles that B and C consist of.
template <int Most, class T, class Body>
void in_tiles(const dense_operands<T>& to, const Body& body) {
  in_blocks<Most>(to.columns, [&](auto columns, i64 column) {
    body(columns, dense_operands<T>{to.b + column, to.ldb, to.c + column, to.ldc, columns});
  });
}

template <bool Transposed, class T, class I>
void add(const block_rows<T, I>& a, i64 first, i64 last, diagonals which, role use, T alpha,
         const dense_operands<T>& to) {
  if (use == role::nothing) return;
  if (negates(use)) alpha = -alpha;
  const bool conjugate = conjugates(use);
  const auto add_tiles = [&]<class Order>(const block_rows<T, I, Order>& known) {
    in_tiles<tile_columns<T, Order>>(to, [&](auto columns, const auto& tile) {
      if constexpr (Transposed)
        add_tile_transposed<columns>(known, first, last, which, conjugate, alpha, tile);
      else
        add_tile_products<columns>(known, first, last, which, conjugate, alpha, tile);
    });
  };
  const auto add_column = [&]<bool ByRows>(std::bool_constant<ByRows>) {
    with_known_order(a, [&](const auto& known) {
      if constexpr (Transposed)
        add_column_transposed<ByRows>(known, first, last, which, conjugate, alpha, to.b, to.c);
      else
        add_column_products<ByRows>(known, first, last, which, conjugate, alpha, to.b, to.c);
    });
  };
  if (a.order == 1)
    add_tiles(a.with_order(constant<1>{}));
  else if (!to.are_vectors())
    add_tiles(a);
  else if (a.by_rows)
    add_column(std::true_type{});
  else
    add_column(std::false_type{});
}

}  // namespace blocks

template <class T, class I>
void add_products(const block_rows<T, I>& a, i64 first, i64 last, diagonals which, role use,
                  T alpha, const dense_operands<T>& to) {
  blocks::add<false>(a, first, last, which, use, alpha, to);
}

template <class T, class I>
void add_to_columns(const block_rows<T, I>& a, i64 first, i64 last, diagonals which, role use,
                    T alpha, const dense_operands<T>& to) {
  if (use == role::nothing) return;
  if (negates(use)) alpha = -alpha;
  in_blocks<2 * width<T>>(to.columns, [&](auto columns, i64 j) {
    blocks::add_side_by_side<columns>(a.with_order(constant<1>{}), first, last, which,
                                      conjugates(use), alpha, {to.b + j * to.ldb, to.ldb, a.base},
                                      {to.c + j * to.ldc, to.ldc, 0});
  });
}

template <class T, class I>
void add_transposed(const block_rows<T, I>& a, i64 first, i64 last, diagonals which, role use,
                    T alpha, const dense_operands<T>& to) {
  blocks::add<true>(a, first, last, which, use, alpha, to);
}

template <class T>
void add_triangle(matrix_view<const T> a, i64 order, entry_roles roles, T alpha,
                  const dense_operands<T>& to) {
  blocks::in_tiles<blocks::narrow_tile<T>>(to, [&](auto columns, const auto& tile) {
    blocks::add_triangle_rows<columns>(a, order, roles, alpha, tile.b, tile.ldb, tile.c, tile.ldc);
  });
}

template <class T>
void solve_triangle(matrix_view<const T> a, i64 order, bool lower, bool unit,
                    const dense_operands<T>& x) {
  blocks::in_tiles<blocks::wide_tile<T>>(x, [&](auto columns, const auto& tile) {
    blocks::solve_triangle_rows<columns>(a, order, lower, unit, tile.c, tile.ldc);
  });
}

}  // namespace qvx::spblas

// The instances for one element type, in namespace qvx::spblas.
#define QVX_BLOCK_PRODUCTS(T)                                                                      \
  QVX_BLOCK_PRODUCTS_FOR(T, std::int32_t)                                                          \
  QVX_BLOCK_PRODUCTS_FOR(T, i64)                                                                   \
  template void add_triangle(matrix_view<const T>, i64, entry_roles, T, const dense_operands<T>&); \
  template void solve_triangle(matrix_view<const T>, i64, bool, bool, const dense_operands<T>&);
#define QVX_BLOCK_PRODUCTS_FOR(T, I)                                                  \
  template void add_products(const block_rows<T, I>&, i64, i64, diagonals, role, T,   \
                             const dense_operands<T>&);                               \
  template void add_to_columns(const block_rows<T, I>&, i64, i64, diagonals, role, T, \
                               const dense_operands<T>&);                             \
  template void add_transposed(const block_rows<T, I>&, i64, i64, diagonals, role, T, \
                               const dense_operands<T>&);
