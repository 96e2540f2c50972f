// Triangles that are used whole, with any number of right-hand sides.
#pragma once

#include <algorithm>

#include "blas/level3/gemm/pack.h"
#include "corner.h"

namespace qvx::level3 {

// Larger ones are cut. A packed triangle of this order takes 80 KB of the stack.
template <class T>
inline constexpr int leaf_order = is_complex<T> ? 96 : 128;

// A triangle is taken in groups of as many rows as the multiply's tile has columns. A group has a
// corner on the diagonal and, left of it, a strip for the tile.
template <class T>
inline constexpr int group = gemm::tile<T>::columns;
template <class T>
inline constexpr int groups = leaf_order<T> / group<T>;

template <class T>
struct packed_corners {
  factor<T> factors[groups<T>][factor_count(group<T>)];
  bool unit;
};

template <task Task, class T>
bool pack_corners(const lower_triangle<T>& a, packed_corners<T>& corners) {
  corners.unit = a.has_unit_diagonal();
  bool accurate = true;
  for (i64 i = 0; i < a.order; i += group<T>) {
    factor<T>* corner = corners.factors[i / group<T>];
    if (a.order - i < group<T>) std::fill_n(corner, factor_count(group<T>), factor<T>(T(0)));
    unroll<group<T>>([&](auto last) {
      if (std::min<i64>(group<T>, a.order - i) == last + 1)
        accurate &= pack_corner<Task, last + 1>(a, i, corner);
    });
  }
  return accurate;
}

template <class T>
class packed_strips {
 public:
  explicit packed_strips(const lower_triangle<T>& a) {
    for (i64 i = group<T>; i < a.order; i += group<T>) {
      gemm::cell* const strip = cells_ + offset(i);
      gemm::pack_strip<T>(a.a.sub(i, 0).transposed(), i, std::min<i64>(group<T>, a.order - i),
                          strip);
      if (a.scale != T(1)) scale(a.scale, strip, offset(i + group<T>) - offset(i));
    }
  }
  gemm::packed_columns<T> operator()(i64 row) const { return {cells_ + offset(row)}; }

 private:
  static constexpr i64 offset(i64 row) {
    return gemm::tile<T>::numbers * row * (row / group<T> - 1) / 2;
  }

  // A pack holds two cells: two real numbers, or the parts of a complex one.
  static void scale(T by, gemm::cell* cells, i64 count) {
    const pack<T> re = repeated<T>(real(by));
    pack<T> im{};
    if constexpr (is_complex<T>)
      im = pack<T>(pack<double>{gemm::make_cell(-by.im), gemm::make_cell(by.im)});
    for (i64 i = 0; i < count; i += 2) {
      const pack<double> x = load(cells + i);
      pack<T> scaled = re * pack<T>(x);
      if constexpr (is_complex<T>) scaled += im * pack<T>(exchanged(x));
      store(cells + i, pack<double>(scaled));
    }
  }

  gemm::cell cells_[offset(leaf_order<T>)];
};

// Three panels of right-hand sides at most. `panels` holds the rows that later ones need.
template <task Task, int Panels, class T, class Strip>
void apply_panels(const packed_corners<T>& a, const Strip& strip, i64 order,
                  const matrix_view<T>& b, i64 n) {
  constexpr int gap = leaf_order<T>;
  pack<T> panels[Panels * gap];
  for (i64 row = 0; row < order; row += group<T>) {
    complete_tile<group<T>, Panels, T> rows(b.at(row, 0), b.row, b.column, order - row, n);
    const auto add_earlier = [&](auto& x) __attribute__((always_inline)) {
      pack<T> sums[gemm::tile<T>::numbers][Panels];
      gemm::accumulate(row, gemm::packed_rows<T>{panels, gap}, strip(row), sums);
      unroll<group<T>>([&](auto i) __attribute__((always_inline)) {
        unroll<Panels>([&](auto v) __attribute__((always_inline)) {
          x[i][v] = gemm::column_sum<T>(sums, i, v);
        });
      });
    };
    apply_corner<Task, group<T>, Panels>(a.factors[row / group<T>], a.unit, rows.view(),
                                         panels + row, gap, add_earlier);
  }
}

// B := L^-1 * B or L * B for the lower triangle L.
template <task Task, class T>
void apply_leaf(const lower_triangle<T>& a, const matrix_view<T>& b, i64 n) {
  switch (a.order) {
#define NARROW(rows) \
  case rows:         \
    return apply_narrow<Task, rows>(a, b, n);
    NARROW(1) NARROW(2) NARROW(3) NARROW(4) NARROW(5) NARROW(6) NARROW(7) NARROW(8)
#undef NARROW
  }
  packed_corners<T> corners;
  if (!pack_corners<Task>(a, corners)) return solve_dividing(a, b, n);
  constexpr int width = lanes<T>, together = gemm::tile<T>::vectors;
  const auto apply = [&](const auto& strip) {
    i64 j = 0;
    for (; n - j > (together - 1) * width; j += together * width)
      apply_panels<Task, together>(corners, strip, a.order, b.sub(0, j), n - j);
    if (n - j > width)
      apply_panels<Task, 2>(corners, strip, a.order, b.sub(0, j), n - j);
    else if (n > j)
      apply_panels<Task, 1>(corners, strip, a.order, b.sub(0, j), n - j);
  };
  // Strips that are used only once aren't worth packing.
  if (n <= together * width && !a.a.conjugate && a.scale == T(1))
    apply([&](i64 row) {
      return gemm::columns_in_place<T>(a.a.sub(row, 0).transposed(), a.order - row);
    });
  else
    apply(packed_strips<T>(a));
}

}  // namespace qvx::level3
