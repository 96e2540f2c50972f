// The products of blocks: which loop does the work. Their instances are compiled once, for all
// families.
#pragma once

#include "spblas/blocks/column.h"
#include "spblas/blocks/elements.h"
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
void add(const block_rows<T, I>& a, i64 first, i64 end, diagonals which, role use, T alpha,
         const dense_operands<T>& to) {
  if (use == role::nothing) return;
  if (negates(use)) alpha = -alpha;
  const bool conjugate = conjugates(use);
  const auto add_column = [&]<bool ByRows>(std::bool_constant<ByRows>) {
    with_known_order(a, [&](const auto& known) {
      if constexpr (Transposed)
        add_column_transposed<ByRows>(known, first, end, which, conjugate, alpha, to.b, to.c);
      else
        add_column_products<ByRows>(known, first, end, which, conjugate, alpha, to.b, to.c);
    });
  };
  // Made once: a copy of what was just written, field by field, would have to wait for it.
  const auto elements = a.with_order(constant<1>{});
  if (a.order == 1)
    // Every pass meets the ends of all rows, which the processor doesn't foresee if lengths vary.
    in_blocks<wide_tile<T>, 8>(to.columns, [&](auto columns, i64 j) {
      if constexpr (Transposed)
        add_element_multiples<columns>(elements, first, end, which, conjugate, alpha,
                                       {to.b + j, to.ldb, 0}, {to.c + j, to.ldc, a.base});
      else
        add_element_products<columns, true>(elements, first, end, which, conjugate, alpha,
                                            {to.b + j, to.ldb, a.base}, {to.c + j, to.ldc, 0});
    });
  else if (!Transposed && a.order == 2 && !to.are_vectors())
    // The sums of two rows leave room for twice as many columns.
    in_tiles<2 * narrow_tile<T>>(to, [&](auto columns, const auto& tile) {
      add_tile_products<columns>(a.with_order(constant<2>{}), first, end, which, conjugate, alpha,
                                 tile);
    });
  else if (!to.are_vectors())
    in_tiles<narrow_tile<T>>(to, [&](auto columns, const auto& tile) {
      if constexpr (Transposed)
        add_tile_transposed<columns>(a, first, end, which, conjugate, alpha, tile);
      else
        add_tile_products<columns>(a, first, end, which, conjugate, alpha, tile);
    });
  else if (a.by_rows)
    add_column(std::true_type{});
  else
    add_column(std::false_type{});
}

}  // namespace blocks

template <class T, class I>
void add_products(const block_rows<T, I>& a, i64 first, i64 end, const entry_roles& roles, T alpha,
                  const dense_operands<T>& to) {
  const bool own = roles.own != role::nothing, mirrored = roles.mirrored != role::nothing;
  // In batches a vector is as good as any column.
  if (a.order == 1 && to.are_vectors() && !a.batches) {
    const auto elements = a.with_order(constant<1>{});
    if (own && mirrored)
      blocks::add_element_column<true, true>(elements, first, end, roles, alpha, to.b, to.c);
    else if (own)
      blocks::add_element_column<true, false>(elements, first, end, roles, alpha, to.b, to.c);
    else if (mirrored)
      blocks::add_element_column<false, true>(elements, first, end, roles, alpha, to.b, to.c);
    return;
  }
  // In this order C's elements get their terms as from one row after the other.
  const auto add_mirrored = [&] {
    blocks::add<true>(a, first, end, roles.mirrored_diagonals(), roles.mirrored, alpha, to);
  };
  if (!roles.lower()) add_mirrored();
  blocks::add<false>(a, first, end, roles.which, roles.own, alpha, to);
  if (roles.lower()) add_mirrored();
}

template <class T, class I>
void add_to_columns(const block_rows<T, I>& a, i64 first, i64 end, diagonals which, role use,
                    T alpha, const dense_operands<T>& to) {
  if (use == role::nothing) return;
  if (negates(use)) alpha = -alpha;
  const auto elements = a.with_order(constant<1>{});
  in_blocks<2 * width<T>>(to.columns, [&](auto columns, i64 j) {
    blocks::add_element_products<columns, false>(elements, first, end, which, conjugates(use),
                                                 alpha, {to.b + j * to.ldb, to.ldb, a.base},
                                                 {to.c + j * to.ldc, to.ldc, 0});
  });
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
#define QVX_BLOCK_PRODUCTS_FOR(T, I)                                                   \
  template void add_products(const block_rows<T, I>&, i64, i64, const entry_roles&, T, \
                             const dense_operands<T>&);                                \
  template void add_to_columns(const block_rows<T, I>&, i64, i64, diagonals, role, T,  \
                               const dense_operands<T>&);
