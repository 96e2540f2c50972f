// Triangles that are used whole, with any number of right-hand sides.
#pragma once

#include "blas/level3/gemm/thin.h"
#include "blas/level3/triangular/corner.h"

namespace qvx::level3 {

// Larger ones are cut. A packed triangle of this order takes 80 KB of the stack.
template <class T>
inline constexpr int leaf_order = is_complex<T> ? 96 : 128;

// The order of triangles that stay in registers.
template <class T>
inline constexpr int narrow = is_complex<T> ? 7 : 8;

// A triangle is taken in groups of as many rows as the multiply's tile has columns; the first group
// may have fewer. A group has a corner on the diagonal and, left of it, a strip for the tile.
template <class T>
inline constexpr int group_rows = gemm::tile<T>::columns;
template <class T>
inline constexpr int groups = leaf_order<T> / group_rows<T>;

template <class T>
struct packed_corners {
  factor<T> factors[groups<T>][factor_count(group_rows<T>)];
  bool unit;

  const factor<T>* at(i64 row) const { return factors[(row + group_rows<T> - 1) / group_rows<T>]; }
};

// Calls use(rows, first row) for each group.
template <class T, class Use>
QVX_INLINE inline void each_group(i64 order, Use&& use) {
  const i64 first = order % group_rows<T>;
  unroll<group_rows<T> - 1>([&](auto other) QVX_INLINE {
    if (first == other + 1) use(constant<other + 1>{}, i64(0));
  });
  for (i64 row = first; row < order; row += group_rows<T>) use(constant<group_rows<T>>{}, row);
}

template <task Task, class T>
bool pack_corners(const lower_triangle<T>& a, packed_corners<T>& corners) {
  corners.unit = a.has_unit_diagonal();
  bool accurate = true;
  each_group<T>(a.order, [&](auto rows, i64 row) QVX_INLINE {
    accurate &= pack_corner<Task, rows>(a, row, const_cast<factor<T>*>(corners.at(row)));
  });
  return accurate;
}

template <class T>
class packed_strips {
 public:
  explicit packed_strips(const lower_triangle<T>& a) : first_(a.order % group_rows<T>) {
    for (i64 row = first_; row < a.order; row += group_rows<T>)
      gemm::pack_strip<T>(a.a.sub(row, 0).transposed(), row, group_rows<T>, cells_ + offset(row));
    if (a.scale != T(1)) scale(a.scale, offset(a.order));
  }
  gemm::packed_columns<T> operator()(i64 row) const { return {cells_ + offset(row)}; }

 private:
  // A strip is as long as its first row's number.
  i64 offset(i64 row) const {
    const i64 earlier = row / group_rows<T>;
    return gemm::tile<T>::numbers * earlier * (first_ + row - group_rows<T>) / 2;
  }

  // A pack holds two cells: two real numbers, or the parts of a complex one.
  void scale(T by, i64 count) {
    const pack<T> re = repeated<T>(real(by));
    pack<T> im{};
    if constexpr (is_complex<T>)
      im = pack<T>(pack<double>{gemm::make_cell(-by.im), gemm::make_cell(by.im)});
    for (i64 i = 0; i < count; i += 2) {
      const pack<double> x = load(cells_ + i);
      pack<T> scaled = re * pack<T>(x);
      if constexpr (is_complex<T>) scaled += im * pack<T>(exchanged(x));
      store(cells_ + i, pack<double>(scaled));
    }
  }

  i64 first_;
  gemm::cell cells_[gemm::tile<T>::numbers * leaf_order<T> * (groups<T> - 1) / 2];
};

// `kept` holds the rows that later ones need.
template <task Task, int Packs, class T, class Strips>
void apply_packs(const packed_corners<T>& a, const Strips& strips, i64 order,
                 const matrix_view<T>& right_sides, i64 n) {
  constexpr int gap = leaf_order<T>;
  pack<T> kept[Packs * gap];
  const side_by_side<Packs, T> b(right_sides, n);
  each_group<T>(order, [&](auto rows, i64 row) QVX_INLINE {
    const auto add_earlier = [&](auto& x) QVX_INLINE {
      if constexpr (rows == group_rows<T>) {
        if (row == 0) return;
        pack<T> sums[gemm::tile<T>::numbers][Packs];
        gemm::accumulate(row, gemm::packed_rows<T>{kept, gap}, strips(row), sums);
        unroll<rows>([&](auto i) QVX_INLINE {
          unroll<Packs>([&](auto v) QVX_INLINE { x[i][v] = gemm::column_sum<T>(sums, i, v); });
        });
      }
    };
    apply_corner<Task, rows>(a.at(row), a.unit, b, row, kept + row, gap, add_earlier);
  });
}

// The same for one or two right-hand sides and a triangle with contiguous columns. Right-hand sides
// don't fill packs then, but rows do: the share that later rows have in a group goes there at once.
template <task Task, int Sides, class T>
void apply_few(const packed_corners<T>& corners, const lower_triangle<T>& triangle,
               const matrix_view<T>& right_sides) {
  constexpr int height = width<T>;
  const matrix_view<const T>& a = triangle.a;
  const i64 order = triangle.order, first = order % group_rows<T>;
  const bool upwards = a.row < 0;  // in memory
  gemm::running_sum<T, gemm::summation::as_tiles> sums[leaf_order<T> / height][Sides] = {};
  const gemm::signs<T> plain(false, false, false);
  pack<T> kept[leaf_order<T>];
  const side_by_side<1, T> b(right_sides, Sides);
  each_group<T>(order, [&](auto rows, i64 row) QVX_INLINE {
    const i64 next = row + rows, left = order - next;
    const auto add_earlier = [&](auto& x) QVX_INLINE {
      if constexpr (rows == group_rows<T>) {
        if (row == 0) return;
        const auto* const own = sums + (upwards ? left : row - first) / height;
        pack<T> totals[rows / height][Sides];
        for (int v = 0; v < rows / height; v++)
          for (int j = 0; j < Sides; j++) totals[v][j] = plain.total(own[v][j]);
        unroll<rows>([&](auto i) QVX_INLINE {
          const int place = upwards ? rows - 1 - i : i;
          x[i][0] = gather<height>([&](int j) {
            const pack<T>& side = totals[place / height][std::min(j, Sides - 1)];
            return reinterpret_cast<const T*>(&side) + place % height;
          });
        });
      }
    };
    apply_corner<Task, rows>(corners.at(row), corners.unit, b, row, kept + row, 0, add_earlier);
    if (left == 0) return;
    gemm::add_steps<rows, Sides>(
        left / height, 0, upwards ? a.at(order - 1, row) : a.at(next, row), unit_stride{}, a.column,
        [](pack<T> x) QVX_INLINE { return x; },
        matrix_view<const T>{reinterpret_cast<const T*>(kept + row), height, 1},
        sums + (upwards ? 0 : next - first) / height);
  });
}

// For right-hand sides that fill a pack, or needn't since each has its elements side by side.
template <task Task, class T>
void apply_in_place(const lower_triangle<T>& a, const matrix_view<T>& b, i64 n) {
  if (a.order <= narrow<T>)
    return unroll<narrow<T>>([&](auto other) {
      if (a.order == other + 1) apply_narrow<Task, other + 1>(a, b, n);
    });
  packed_corners<T> corners;
  if (!pack_corners<Task>(a, corners)) return solve_dividing(a, b, n);
  const bool as_stored = !a.a.conjugate && a.scale == T(1);
  if (a.order >= 32 && as_stored && (a.a.row == 1 || a.a.row == -1)) {
    if (n == 1) return apply_few<Task, 1>(corners, a, b);
    if (n == 2 && width<T> != 1) return apply_few<Task, 2>(corners, a, b);
  }
  constexpr int together = gemm::tile<T>::vectors;
  const auto apply = [&](const auto& strips) {
    each_few_packs<together, T>(n, [&](auto packs, i64 j) {
      apply_packs<Task, packs>(corners, strips, a.order, b.sub(0, j), n - j);
    });
  };
  // Strips that are used only once aren't worth packing.
  if (n <= together * width<T> && as_stored)
    apply([&](i64 row) { return gemm::columns_in_place<T>(a.a.sub(row, 0).transposed()); });
  else
    apply(packed_strips<T>(a));
}

// B := L^-1 * B or L * B for the lower triangle L.
template <task Task, class T>
void apply_leaf(const lower_triangle<T>& a, const matrix_view<T>& b, i64 n) {
  if (n >= width<T> || !are_neighbours(b)) return apply_in_place<Task>(a, b, n);
  T copy[leaf_order<T> * width<T>];
  const matrix_view<T> columns{copy, 1, a.order};
  for (i64 i = 0; i < a.order; i++)
    for (i64 j = 0; j < n; j++) *columns.at(i, j) = *b.at(i, j);
  apply_in_place<Task>(a, columns, n);
  for (i64 i = 0; i < a.order; i++)
    for (i64 j = 0; j < n; j++) *b.at(i, j) = *columns.at(i, j);
}

}  // namespace qvx::level3
