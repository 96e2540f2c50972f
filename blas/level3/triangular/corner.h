// Triangles so small that the right-hand sides stay in registers.
#pragma once

#include <cmath>
#include <limits>

#include "panel.h"

namespace qvx::level3 {

enum class task { solve, multiply };

// A number of the triangle, ready to multiply a vector of right-hand sides: a complex one has its
// real part in all lanes, its imaginary part with changing signs.
template <class T>
struct factor {
  pack<T> parts[is_complex<T> ? 2 : 1];

  factor() = default;
  explicit factor(T x) {
    if constexpr (std::is_same_v<T, float>)
      parts[0] = _mm_set1_ps(x);
    else if constexpr (std::is_same_v<T, double>)
      parts[0] = _mm_set1_pd(x);
    else if constexpr (std::is_same_v<T, cfloat>)
      parts[0] = _mm_set1_ps(x.re), parts[1] = _mm_setr_ps(-x.im, x.im, -x.im, x.im);
    else
      parts[0] = _mm_set1_pd(x.re), parts[1] = _mm_setr_pd(-x.im, x.im);
  }

  QVX_INLINE friend pack<T> operator*(const factor& a, pack<T> x) {
    if constexpr (std::is_same_v<T, cfloat>)
      return a.parts[0] * x + a.parts[1] * _mm_shuffle_ps(x, x, _MM_SHUFFLE(2, 3, 0, 1));
    else if constexpr (std::is_same_v<T, cdouble>)
      return a.parts[0] * x + a.parts[1] * _mm_shuffle_pd(x, x, 1);
    else
      return a.parts[0] * x;
  }
};

// The factors of a lower triangle stand row after row.
constexpr int factor_count(int rows) {
  return rows * (rows + 1) / 2;
}
constexpr int factor_index(int row, int column) {
  return factor_count(row) + column;
}

// 1/x, for the diagonal of a solve.
template <class T>
T reciprocal(T x) {
  return divide(T(1), x);
}
[[gnu::noinline]] inline cdouble reciprocal_of_extreme(cdouble x) {
  return divide(cdouble(1), x);
}
inline cdouble reciprocal(cdouble x) {
  const double norm = x.re * x.re + x.im * x.im;
  if (norm > 1e-290 && norm < 1e290) return {x.re / norm, -x.im / norm};
  return reciprocal_of_extreme(x);
}

// Whether multiplying by a reciprocal is as good as dividing.
template <class T>
bool is_accurate(T reciprocal) {
  if constexpr (is_complex<T>)
    return std::isnormal(std::fmax(std::fabs(reciprocal.re), std::fabs(reciprocal.im)));
  else
    return std::isnormal(reciprocal);
}

// Answers whether the triangle can be used: for a solve all reciprocals have to be accurate.
template <task Task, int Rows, class T>
QVX_INLINE inline bool pack_corner(const matrix_view<const T>& a, bool unit, factor<T>* factors) {
  bool accurate = true;
  unroll<Rows>([&](auto i) __attribute__((always_inline)) {
    unroll<i>([&](auto l) __attribute__((always_inline)) {
      factors[factor_index(i, l)] = factor<T>(a(i, l));
    });
    T diagonal = unit ? T(1) : a(i, i);
    if (Task == task::solve && !unit) {
      diagonal = reciprocal(diagonal);
      accurate &= is_accurate(diagonal);
    }
    factors[factor_index(i, i)] = factor<T>(diagonal);
  });
  return accurate;
}

// Solves or multiplies a few rows of B in place. `add_earlier` adds to x what earlier rows have in
// them; `panels` keeps what later rows will take their share of.
template <task Task, int Rows, int Panels, class T, class AddEarlier>
QVX_INLINE inline void apply_corner(const factor<T>* a, bool unit, const matrix_view<T>& b,
                                    pack<T>* panels, i64 gap, AddEarlier&& add_earlier) {
  pack<T> x[Rows][Panels] = {};
  if constexpr (Task == task::multiply)
    read_rows<Rows, Panels>(
        b, [&](int i, int v, pack<T> row)
               __attribute__((always_inline)) { panels[v * gap + i] = row; });
  add_earlier(x);
  if constexpr (Task == task::solve)
    read_rows<Rows, Panels>(
        b, [&](int i, int v, pack<T> row)
               __attribute__((always_inline)) { x[i][v] = row - x[i][v]; });
  unroll<Rows>([&](auto l) __attribute__((always_inline)) {
    unroll<Panels>([&](auto v) __attribute__((always_inline)) {
      pack<T> row = Task == task::solve ? x[l][v] : panels[v * gap + l];
      const pack<T> scaled = unit ? row : a[factor_index(l, l)] * row;
      if constexpr (Task == task::solve)
        panels[v * gap + l] = row = x[l][v] = scaled;
      else
        x[l][v] += scaled;
      unroll<Rows - 1 - l>([&](auto below) __attribute__((always_inline)) {
        constexpr int i = l + 1 + below;
        const pack<T> share = a[factor_index(i, l)] * row;
        x[i][v] = Task == task::solve ? x[i][v] - share : x[i][v] + share;
      });
    });
  });
  write_rows(b, x);
}

// A tile of B for routines that need all of its rows and columns: in place where B has so many,
// else a copy that goes back at the end.
template <int Rows, int Panels, class T>
class complete_tile {
 public:
  QVX_INLINE complete_tile(T* first, std::ptrdiff_t row, std::ptrdiff_t column, i64 rows,
                           i64 columns)
      : b_{first, row, column},
        rows_(std::min<i64>(rows, Rows)),
        columns_(std::min<i64>(columns, Panels * lanes<T>)) {
    if (!partial()) return;
    std::fill_n(copy_, Rows * Panels, pack<T>{});
    copy_rows<way::in>(b_, rows_, columns_, copy_, Panels);
  }
  complete_tile(const complete_tile&) = delete;
  QVX_INLINE ~complete_tile() {
    if (partial()) copy_rows<way::out>(b_, rows_, columns_, copy_, Panels);
  }

  QVX_INLINE matrix_view<T> view() {
    if (partial()) return {reinterpret_cast<T*>(copy_), Panels * lanes<T>, 1};
    return {b_.data, b_.row, b_.column};
  }

 private:
  bool partial() const { return rows_ < Rows || columns_ < Panels * lanes<T>; }

  matrix_view<T> b_;
  i64 rows_, columns_;
  pack<T> copy_[Rows * Panels];
};

// For diagonals so small or large that their reciprocals aren't accurate, and for zeros there.
template <class T>
[[gnu::noinline]] void solve_dividing(const matrix_view<const T>& a, i64 order,
                                      const matrix_view<T>& b, i64 n) {
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < order; i++) {
      T x = *b.at(i, j);
      for (i64 l = 0; l < i; l++) x -= a(i, l) * *b.at(l, j);
      *b.at(i, j) = divide(x, a(i, i));
    }
}

// The whole operation for a lower triangle of a few rows.
template <task Task, int Rows, class T>
void apply_narrow(const matrix_view<const T>& a, bool unit, const matrix_view<T>& b, i64 n) {
  factor<T> factors[factor_count(Rows)];
  if (!pack_corner<Task, Rows>(a, unit, factors)) return solve_dividing(a, Rows, b, n);
  for (i64 j = 0; j < n; j += lanes<T>) {
    complete_tile<Rows, 1, T> rows(b.at(0, j), b.row, b.column, Rows, n - j);
    pack<T> panel[Rows];
    apply_corner<Task, Rows, 1>(factors, unit, rows.view(), panel, 0, [](auto&) {});
  }
}

}  // namespace qvx::level3
