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
bool pack(const matrix_view<const T>& a, i64 order, bool unit, packed_triangle<T>& packed) {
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
void apply_panels(const packed_triangle<T>& a, bool up, const matrix_view<T>& b, i64 order, i64 j,
                  i64 n) {
  constexpr int group = packed_triangle<T>::group, gap = leaf_order<T>;
  vector<T> panels[Panels * gap];
  const i64 last = (order - 1) / group * group;
  vector<T>* const first = up ? panels + order - 1 : panels;
  const i64 step = up ? -1 : 1;
  for (int v = 0; v < Panels; v++) {
    std::fill_n(panels + v * gap + last, group, vector<T>{});
    copy_panel<way::in>(b, j + v * lanes<T>, order, n, first + v * gap, step);
  }
  if constexpr (Task == task::solve)
    for (i64 row = 0; row <= last; row += group) apply_group<Task, Panels>(a, row, panels);
  else
    for (i64 row = last; row >= 0; row -= group) apply_group<Task, Panels>(a, row, panels);
  for (int v = 0; v < Panels; v++)
    copy_panel<way::out>(b, j + v * lanes<T>, order, n, first + v * gap, step);
}

// A := L^-1 * B or L * B for the lower triangle L = A, or for an upper A with its rows and columns,
// and the rows of B, taken from the end.
template <task Task, class T>
void apply_leaf(const matrix_view<const T>& stored, bool upper, i64 order, bool unit,
                const matrix_view<T>& b, i64 n) {
  // Field by field: a copy of a view that was just written would wait for the processor's stores.
  const std::ptrdiff_t sign = upper ? -1 : 1;
  const matrix_view<const T> a{upper ? stored.at(order - 1, order - 1) : stored.data,
                               sign * stored.row, sign * stored.column, stored.conjugate};
  switch (order) {
#define NARROW(rows) \
  case rows:         \
    return apply_narrow<Task, rows>(a, upper, unit, b, n);
    NARROW(1) NARROW(2) NARROW(3) NARROW(4) NARROW(5) NARROW(6) NARROW(7) NARROW(8)
#undef NARROW
  }
  packed_triangle<T> packed;
  if (!pack<Task>(a, order, unit, packed))
    return solve_dividing(a, order, upper ? b.rows_reversed(order) : b, n);
  const auto panels = [&]<int count>(i64 j) {
    apply_panels<Task, count>(packed, upper, b, order, j, n);
  };
  constexpr int together = gemm::tile<T>::vectors;
  i64 j = 0;
  for (; n - j > 2 * lanes<T>; j += together * lanes<T>) panels.template operator()<together>(j);
  if (n - j > lanes<T>)
    panels.template operator()<2>(j);
  else if (n > j)
    panels.template operator()<1>(j);
}

}  // namespace qvx::level3
