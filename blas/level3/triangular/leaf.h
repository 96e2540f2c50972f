// Triangles that are used whole, with any number of right-hand sides.
#pragma once

#include <algorithm>

#include "blas/level3/gemm/pack.h"
#include "corner.h"

namespace qvx::level3 {

// Larger ones are cut. A packed triangle of this order takes 80 KB of the stack.
template <class T>
inline constexpr int leaf_order = is_complex<T> ? 96 : 128;

// A lower triangle in groups of as many rows as the multiply's tile has columns: what stands left
// of the diagonal as strips for the tile, and the corners on the diagonal.
template <class T>
struct packed_triangle {
  static constexpr int group = gemm::tile<T>::columns, groups = leaf_order<T> / group;
  static constexpr int step = gemm::tile<T>::numbers;

  gemm::cell strips[step * group * groups * (groups - 1) / 2];
  factor<T> corners[groups][factor_count(group)];
  bool unit;

  const gemm::cell* strip(i64 row) const { return strips + step * row * (row / group - 1) / 2; }
};

template <task Task, class T>
bool pack_triangle(const matrix_view<const T>& a, i64 order, bool unit,
                   packed_triangle<T>& packed) {
  constexpr int group = packed_triangle<T>::group;
  packed.unit = unit;
  bool accurate = true;
  for (i64 i = 0; i < order; i += group) {
    const i64 rows = std::min<i64>(group, order - i);
    gemm::pack_strip<T>(a.sub(i, 0).transposed(), i, rows,
                        const_cast<gemm::cell*>(packed.strip(i)));
    factor<T>* corner = packed.corners[i / group];
    if (rows < group) std::fill_n(corner, factor_count(group), factor<T>(T(0)));
    unroll<group>([&](auto last) {
      if (rows == last + 1) accurate &= pack_corner<Task, last + 1>(a.sub(i, i), unit, corner);
    });
  }
  return accurate;
}

// Three panels of right-hand sides at most. `panels` holds the rows that later ones need.
template <task Task, int Panels, class T>
void apply_panels(const packed_triangle<T>& a, i64 order, const matrix_view<T>& b, i64 n) {
  constexpr int group = packed_triangle<T>::group, gap = leaf_order<T>;
  pack<T> panels[Panels * gap];
  for (i64 row = 0; row < order; row += group) {
    complete_tile<group, Panels, T> rows(b.at(row, 0), b.row, b.column, order - row, n);
    const auto add_earlier = [&](auto& x) __attribute__((always_inline)) {
      pack<T> sums[gemm::tile<T>::numbers][Panels];
      gemm::accumulate<T>(row, panels, gap, a.strip(row), sums);
      unroll<group>([&](auto i) __attribute__((always_inline)) {
        unroll<Panels>([&](auto v) __attribute__((always_inline)) {
          x[i][v] = gemm::column_sum<T>(sums, i, v);
        });
      });
    };
    apply_corner<Task, group, Panels>(a.corners[row / group], a.unit, rows.view(), panels + row,
                                      gap, add_earlier);
  }
}

// B := L^-1 * B or L * B for the lower triangle L = A, or for an upper A with its rows and columns,
// and the rows of B, taken from the end.
template <task Task, class T>
void apply_leaf(const matrix_view<const T>& stored, bool upper, i64 order, bool unit,
                const matrix_view<T>& right_sides, i64 n) {
  // Field by field: a copy of a view that was just written would wait for the processor's stores.
  const std::ptrdiff_t sign = upper ? -1 : 1;
  const i64 first = upper ? order - 1 : 0;
  const matrix_view<const T> a{stored.at(first, first), sign * stored.row, sign * stored.column,
                               stored.conjugate};
  const matrix_view<T> b{right_sides.at(first, 0), sign * right_sides.row, right_sides.column};
  switch (order) {
#define NARROW(rows) \
  case rows:         \
    return apply_narrow<Task, rows>(a, unit, b, n);
    NARROW(1) NARROW(2) NARROW(3) NARROW(4) NARROW(5) NARROW(6) NARROW(7) NARROW(8)
#undef NARROW
  }
  packed_triangle<T> packed;
  if (!pack_triangle<Task>(a, order, unit, packed)) return solve_dividing(a, order, b, n);
  constexpr int width = lanes<T>, together = gemm::tile<T>::vectors;
  i64 j = 0;
  for (; n - j > (together - 1) * width; j += together * width)
    apply_panels<Task, together>(packed, order, b.sub(0, j), n - j);
  if (n - j > width)
    apply_panels<Task, 2>(packed, order, b.sub(0, j), n - j);
  else if (n > j)
    apply_panels<Task, 1>(packed, order, b.sub(0, j), n - j);
}

}  // namespace qvx::level3
