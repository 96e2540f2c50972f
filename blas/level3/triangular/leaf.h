// Triangles that fit into the first cache, with any number of right-hand sides.
#pragma once

#include <algorithm>

#include "blas/level3/gemm/pack.h"
#include "corner.h"

namespace qvx::level3 {

template <class T>
inline constexpr int leaf_order = is_complex<T> ? 32 : 64;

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
bool pack(matrix_view<const T> a, i64 order, bool unit, packed_triangle<T>& packed) {
  constexpr int group = packed_triangle<T>::group;
  packed.unit = unit;
  bool accurate = true;
  for (i64 i = 0; i < order; i += group) {
    const i64 rows = std::min<i64>(group, order - i);
    gemm::pack_strip<T>(a.sub(i, 0).transposed(), i, rows,
                        const_cast<gemm::cell*>(packed.strip(i)));
    factor<T>* corner = packed.corners[i / group];
    if (rows < group) std::fill_n(corner, factor_count(group), factor<T>(T(0)));
    accurate &= pack_corner<Task>(a.sub(i, i), rows, unit, corner);
  }
  return accurate;
}

// One group of rows, in panels side by side that hold the rows of the whole triangle.
template <task Task, int Panels, class T>
void apply_group(const packed_triangle<T>& a, i64 row, vector<T>* panels) {
  constexpr int group = packed_triangle<T>::group, gap = leaf_order<T>;
  vector<T> sums[gemm::tile<T>::numbers][Panels], x[group][Panels];
  gemm::accumulate<T>(row, panels, gap, a.strip(row), sums);
  const auto all = [&](auto&& f) __attribute__((always_inline)) {
    unroll<group>([&](auto i) __attribute__((always_inline)) {
      unroll<Panels>([&](auto v) __attribute__((always_inline)) {
        f(x[i][v], panels[v * gap + row + i], gemm::column_sum<T>(sums, i, v));
      });
    });
  };
  const auto* corner = a.corners[row / group];
  if constexpr (Task == task::solve) {
    all([](auto& x, auto& old, auto sum) __attribute__((always_inline)) { x = old - sum; });
    apply_corner<Task>(corner, a.unit, x);
    all([](auto& x, auto& result, auto) __attribute__((always_inline)) { result = x; });
  } else {
    all([](auto& x, auto& old, auto) __attribute__((always_inline)) { x = old; });
    apply_corner<Task>(corner, a.unit, x);
    all([](auto& x, auto& result, auto sum) __attribute__((always_inline)) { result = x + sum; });
  }
}

template <task Task, int Panels, class T>
void apply_panels(const packed_triangle<T>& a, matrix_view<T> b, i64 order, i64 n) {
  constexpr int group = packed_triangle<T>::group, gap = leaf_order<T>;
  vector<T> panels[Panels * gap];
  const i64 last = (order - 1) / group * group;
  for (int v = 0; v < Panels; v++) {
    std::fill_n(panels + v * gap + last, group, vector<T>{});
    copy_panel<way::in>(b.sub(0, v * lanes<T>), order, n - v * lanes<T>, panels + v * gap);
  }
  if constexpr (Task == task::solve)
    for (i64 row = 0; row <= last; row += group) apply_group<Task, Panels>(a, row, panels);
  else
    for (i64 row = last; row >= 0; row -= group) apply_group<Task, Panels>(a, row, panels);
  for (int v = 0; v < Panels; v++)
    copy_panel<way::out>(b.sub(0, v * lanes<T>), order, n - v * lanes<T>, panels + v * gap);
}

// For diagonals so small or large that their reciprocals aren't accurate, or zero.
template <class T>
void solve_dividing(matrix_view<const T> a, i64 order, matrix_view<T> b, i64 n) {
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < order; i++) {
      T x = *b.at(i, j);
      for (i64 l = 0; l < i; l++) x -= a(i, l) * *b.at(l, j);
      *b.at(i, j) = divide(x, a(i, i));
    }
}

template <task Task, class T>
void apply_leaf(matrix_view<const T> a, i64 order, bool unit, matrix_view<T> b, i64 n) {
  if (order <= narrow) {
    factor<T> factors[factor_count(narrow)];
    if (!pack_corner<Task>(a, order, unit, factors)) return solve_dividing(a, order, b, n);
    unroll<narrow>([&](auto rows) {
      if (order == rows + 1) apply_narrow<Task, rows + 1>(factors, unit, b, n);
    });
    return;
  }
  packed_triangle<T> packed;
  if (!pack<Task>(a, order, unit, packed)) return solve_dividing(a, order, b, n);
  constexpr int together = gemm::tile<T>::vectors;
  for (i64 j = 0; j < n; j += together * lanes<T>) {
    const i64 left = n - j;
    if (left > 2 * lanes<T>)
      apply_panels<Task, 3>(packed, b.sub(0, j), order, left);
    else if (left > lanes<T>)
      apply_panels<Task, 2>(packed, b.sub(0, j), order, left);
    else
      apply_panels<Task, 1>(packed, b.sub(0, j), order, left);
  }
}

}  // namespace qvx::level3
