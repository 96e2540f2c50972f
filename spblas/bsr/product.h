// Products of a block matrix of which all values count, or a triangle: C := alpha*A*B + C.
#pragma once

#include <utility>

#include "spblas/blocks/row_copies.h"

namespace qvx::spblas::bsr {

// The blocks that count, at least in part.
template <class T, class I>
diagonals counted_blocks(const block_rows<T, I>& a, entry_roles roles) {
  if (roles.which.all()) return {};
  return diagonals::triangle(roles.lower(), a.order > 1 || roles.diagonal != role::nothing);
}

// Where the last of these rows ends that has such blocks. B and C may end there, too.
template <class T, class I>
i64 end_of_counted(const block_rows<T, I>& a, i64 first, i64 end, entry_roles roles) {
  const diagonals counted = counted_blocks(a, roles);
  while (end > first && !a.has_blocks(end - 1, counted)) end--;
  return end;
}

// For the block rows from `first` on, `end` excluded.
template <class T, class I>
void add_matrix(const block_rows<T, I>& a, i64 first, i64 end, entry_roles roles, T alpha,
                const dense_operands<T>& to) {
  if (a.order < 1) return;
  const diagonals counted = counted_blocks(a, roles);
  const bool whole = counted.all();
  if (whole && to.columns == 1) return add_products(a, first, end, roles, alpha, to);
  // An element on the diagonal is a triangle of its own, and mostly one like those beside it.
  const diagonals beside = diagonals::triangle(roles.lower(), false);
  const bool has_triangles =
      !whole && counted.has(0) && (a.order > 1 || roles.diagonal != roles.own);
  // Each tile of a few columns goes over a piece.
  a.in_pieces(first, end, [&](i64 first, i64 end) {
    add_products(a, first, end, {has_triangles ? beside : counted, roles.own, roles.mirrored},
                 alpha, to);
    for (i64 i = first; i < end && has_triangles; i++)
      for (i64 p = a.begin(i); p < a.end(i); p++)
        if (a.column(p) == i)
          add_triangle(a.block(p), a.order, roles, alpha, to.rows_from(i * a.order));
  });
}

// The rows of B and C that it touches. `in_place` says that they are one matrix.
template <class T, class I>
touched_rows find_touched_rows(const block_rows<T, I>& a, i64 rows, entry_roles roles,
                               bool in_place) {
  const bool own = roles.own != role::nothing, mirrored = roles.mirrored != role::nothing;
  const diagonals counted = counted_blocks(a, roles);
  const range none, block_rows{0, rows};
  range columns = a.find_columns(rows);
  if (!counted.has(-1)) columns.first = std::max<i64>(columns.first, 0);
  if (!counted.has(1)) columns.end = std::min(columns.end, rows);
  range b = (own ? columns : none).with(mirrored ? block_rows : none),
        c = (own ? block_rows : none).with(mirrored ? columns : none);
  if (in_place) c = c.with(std::exchange(b, none));

  touched_rows touched{b.times(a.order), c.times(a.order), a.count_steps(rows) * a.order * a.order,
                       a.order};
  // In most matrices every row has such blocks, and they name no others.
  i64 full = 0;
  while (own && c.size() == rows && full < rows && a.has_blocks(full, counted)) full++;
  if (full == rows || !touched.are_worth_copies()) return touched;

  touched.written = buffer<bool>(c.size());
  if (!touched.written) return {};
  std::fill_n(touched.written.get(), c.size(), false);
  bool* const marks = touched.written.get() - c.first;
  const auto elements = a.with_order(constant<1>{});
  for (i64 i = 0; i < rows; i++) {
    if (own && a.has_blocks(i, counted)) marks[i] = true;
    if (mirrored)
      elements.each_block(i, counted,
                          [&](i64, i64 column) QVX_INLINE { marks[column - a.base] = true; });
  }
  return touched;
}

}  // namespace qvx::spblas::bsr
