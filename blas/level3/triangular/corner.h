// Triangles so small that the right-hand sides stay in registers.
#pragma once

#include "common/pivot.h"
#include "common/side_by_side.h"

namespace qvx::level3 {

enum class task { solve, multiply };

// The factors of a lower triangle stand row after row.
constexpr int factor_count(int rows) {
  return rows * (rows + 1) / 2;
}
constexpr int factor_index(int row, int column) {
  return factor_count(row) + column;
}

// A lower triangle that B is divided or multiplied by. A solve has a scale of one.
template <class T>
struct lower_triangle {
  const matrix_view<const T>& a;
  i64 order;
  bool unit;  // The diagonal isn't read.
  T scale;

  bool has_unit_diagonal() const { return unit && scale == T(1); }
};

template <class T>
[[gnu::noinline]] void pack_scaled_corner(const lower_triangle<T>& triangle, i64 first, i64 rows,
                                          factor<T>* factors) {
  for (i64 i = first; i < first + rows; i++)
    for (i64 l = first; l <= i; l++)
      *factors++ =
          factor<T>(l == i && triangle.unit ? triangle.scale : triangle.scale * triangle.a(i, l));
}

// The factors of the corner that begins in row `first`. Answers whether they can be used: for a
// solve all reciprocals have to be accurate.
template <task Task, int Rows, class T>
QVX_INLINE inline bool pack_corner(const lower_triangle<T>& triangle, i64 first,
                                   factor<T>* factors) {
  if (Task == task::multiply && triangle.scale != T(1)) {
    pack_scaled_corner(triangle, first, Rows, factors);
    return true;
  }
  const real_of<T> sign = triangle.a.conjugate ? -1 : 1;
  const auto a = [&](i64 i, i64 j) QVX_INLINE {
    T x = *triangle.a.at(first + i, first + j);
    if constexpr (is_complex<T>) x.im *= sign;
    return x;
  };
  bool accurate = true;
  unroll<Rows>([&](auto i) QVX_INLINE {
    unroll<i>([&](auto l) QVX_INLINE { factors[factor_index(i, l)] = factor<T>(a(i, l)); });
    T diagonal = triangle.unit ? T(1) : a(i, i);
    if (Task == task::solve && !triangle.unit) {
      diagonal = divide(T(1), diagonal);
      accurate &= is_accurate(diagonal);
    }
    factors[factor_index(i, i)] = factor<T>(diagonal);
  });
  return accurate;
}

// Solves or multiplies a few rows of B in place. `add_earlier` adds to x what earlier rows have in
// them; `kept` has what later rows will take their share of.
template <task Task, int Rows, int Packs, class T, class AddEarlier>
QVX_INLINE inline void apply_corner(const factor<T>* a, bool unit, const side_by_side<Packs, T>& b,
                                    i64 first, pack<T>* kept, i64 gap, AddEarlier&& add_earlier) {
  pack<T> x[Rows][Packs] = {};
  if constexpr (Task == task::multiply)
    b.template read<Rows>(first, [&](int i, int v, pack<T> row) QVX_INLINE {
      kept[v * gap + i] = row;
      x[i][v] = repeated<T>(-0.0f);  // and not 0, which would make a zero of -0
    });
  add_earlier(x);
  if constexpr (Task == task::solve)
    b.template read<Rows>(first,
                          [&](int i, int v, pack<T> row) QVX_INLINE { x[i][v] = row - x[i][v]; });
  unroll<Rows>([&](auto l) QVX_INLINE {
    unroll<Packs>([&](auto v) QVX_INLINE {
      pack<T> row = Task == task::solve ? x[l][v] : kept[v * gap + l];
      const pack<T> scaled = unit ? row : a[factor_index(l, l)] * row;
      if constexpr (Task == task::solve)
        kept[v * gap + l] = row = x[l][v] = scaled;
      else
        x[l][v] += scaled;
      unroll<Rows - 1 - l>([&](auto below) QVX_INLINE {
        constexpr int i = l + 1 + below;
        const pack<T> share = a[factor_index(i, l)] * row;
        x[i][v] = Task == task::solve ? x[i][v] - share : x[i][v] + share;
      });
    });
  });
  b.template write<Rows>(first, x);
}

// For diagonals so small or large that their reciprocals aren't accurate, and for zeros there.
template <class T>
[[gnu::noinline]] void solve_dividing(const lower_triangle<T>& triangle, const matrix_view<T>& b,
                                      i64 n) {
  const matrix_view<const T>& a = triangle.a;
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < triangle.order; i++) {
      T x = *b.at(i, j);
      for (i64 l = 0; l < i; l++) x -= a(i, l) * *b.at(l, j);
      *b.at(i, j) = divide(x, a(i, i));
    }
}

// The whole operation for a lower triangle of a few rows.
template <task Task, int Rows, class T>
void apply_narrow(const lower_triangle<T>& a, const matrix_view<T>& b, i64 n) {
  factor<T> factors[factor_count(Rows)];
  if (!pack_corner<Task, Rows>(a, 0, factors)) return solve_dividing(a, b, n);
  const bool unit = a.has_unit_diagonal();
  each_few_packs<2, T>(n, [&](auto packs, i64 j) QVX_INLINE {
    pack<T> kept[packs * Rows];
    apply_corner<Task, Rows>(factors, unit, side_by_side<packs, T>(b.sub(0, j), n - j), 0, kept,
                             Rows, [](auto&) {});
  });
}

}  // namespace qvx::level3
