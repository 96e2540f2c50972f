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
  vector<T> parts[is_complex<T> ? 2 : 1];

  factor() = default;
  explicit factor(T x) {
    const vector<T> zero = {};
    if constexpr (!is_complex<T>)
      parts[0] = zero + x;
    else if constexpr (sizeof(T) == sizeof(cfloat))
      parts[0] = zero + x.re, parts[1] = _mm_setr_ps(-x.im, x.im, -x.im, x.im);
    else
      parts[0] = zero + x.re, parts[1] = _mm_setr_pd(-x.im, x.im);
  }

  QVX_INLINE friend vector<T> operator*(const factor& a, vector<T> x) {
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
  if constexpr (std::is_same_v<T, cdouble>) {
    const double norm = x.re * x.re + x.im * x.im;
    if (norm > 1e-290 && norm < 1e290) return {x.re / norm, -x.im / norm};
  }
  return divide(T(1), x);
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
template <task Task, class T>
bool pack_corner(matrix_view<const T> a, i64 rows, bool unit, factor<T>* factors) {
  bool accurate = true;
  for (i64 i = 0; i < rows; i++) {
    for (i64 l = 0; l < i; l++) *factors++ = factor<T>(a(i, l));
    T diagonal = unit ? T(1) : a(i, i);
    if (Task == task::solve && !unit) {
      diagonal = reciprocal(diagonal);
      accurate = accurate && is_accurate(diagonal);
    }
    *factors++ = factor<T>(diagonal);
  }
  return accurate;
}

// Solves or multiplies in place. The rows after row l take their share of it when it is solved, or
// before it is multiplied itself.
template <task Task, int Rows, int Vectors, class T>
QVX_INLINE void apply_corner(const factor<T>* a, bool unit, vector<T> (&x)[Rows][Vectors]) {
  unroll<Rows>([&](auto step) __attribute__((always_inline)) {
    constexpr int l = Task == task::solve ? step : Rows - 1 - step;
    unroll<Vectors>([&](auto v) __attribute__((always_inline)) {
      const auto scale = [&] { return unit ? x[l][v] : a[factor_index(l, l)] * x[l][v]; };
      if constexpr (Task == task::solve) x[l][v] = scale();
      unroll<Rows - 1 - l>([&](auto below) __attribute__((always_inline)) {
        constexpr int i = l + 1 + below;
        const vector<T> share = a[factor_index(i, l)] * x[l][v];
        x[i][v] = Task == task::solve ? x[i][v] - share : x[i][v] + share;
      });
      if constexpr (Task == task::multiply) x[l][v] = scale();
    });
  });
}

// The whole operation for a triangle of at most 8 rows.
constexpr int narrow = 8;

template <task Task, int Rows, class T>
void apply_narrow(const factor<T>* a, bool unit, matrix_view<T> b, i64 n) {
  const auto apply = [&](T * rows, std::ptrdiff_t row) __attribute__((always_inline)) {
    vector<T> x[Rows][1];
    unroll<Rows>([&](auto i) __attribute__((always_inline)) { x[i][0] = load(rows + i * row); });
    apply_corner<Task>(a, unit, x);
    unroll<Rows>([&](auto i) __attribute__((always_inline)) { store(rows + i * row, x[i][0]); });
  };
  for (i64 j = 0; j < n; j += lanes<T>) {
    if (b.column == 1 && n - j >= lanes<T>) {
      apply(b.at(0, j), b.row);
    } else {
      vector<T> panel[Rows];
      copy_panel<way::in>(b.sub(0, j), Rows, n - j, panel);
      apply(reinterpret_cast<T*>(panel), lanes<T>);
      copy_panel<way::out>(b.sub(0, j), Rows, n - j, panel);
    }
  }
}

}  // namespace qvx::level3
