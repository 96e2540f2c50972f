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
    if constexpr (std::is_same_v<T, float>)
      parts[0] = _mm_set1_ps(x);
    else if constexpr (std::is_same_v<T, double>)
      parts[0] = _mm_set1_pd(x);
    else if constexpr (std::is_same_v<T, cfloat>)
      parts[0] = _mm_set1_ps(x.re), parts[1] = _mm_setr_ps(-x.im, x.im, -x.im, x.im);
    else
      parts[0] = _mm_set1_pd(x.re), parts[1] = _mm_setr_pd(-x.im, x.im);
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
QVX_INLINE bool pack_corner(const matrix_view<const T>& a, bool unit, factor<T>* factors) {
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

// The whole operation for a lower triangle of a few rows. `up` is set where the last row of B
// belongs to the first of A.
template <task Task, int Rows, class T>
void apply_narrow(const matrix_view<const T>& a, bool up, bool unit, const matrix_view<T>& b,
                  i64 n) {
  factor<T> factors[factor_count(Rows)];
  if (!pack_corner<Task, Rows>(a, unit, factors))
    return solve_dividing(a, Rows, up ? b.rows_reversed(Rows) : b, n);
  const auto apply = [&](T * rows, std::ptrdiff_t row) __attribute__((always_inline)) {
    if (up) rows += (Rows - 1) * row, row = -row;
    vector<T> x[Rows][1];
    unroll<Rows>([&](auto i) __attribute__((always_inline)) { x[i][0] = load(rows + i * row); });
    apply_corner<Task>(factors, unit, x);
    unroll<Rows>([&](auto i) __attribute__((always_inline)) { store(rows + i * row, x[i][0]); });
  };
  for (i64 j = 0; j < n; j += lanes<T>) {
    if (b.column == 1 && n - j >= lanes<T>) {
      apply(b.at(0, j), b.row);
    } else {
      vector<T> panel[Rows];
      copy_panel<way::in>(b, j, Rows, n, panel, 1);
      apply(reinterpret_cast<T*>(panel), lanes<T>);
      copy_panel<way::out>(b, j, Rows, n, panel, 1);
    }
  }
}

}  // namespace qvx::level3
