// Right-hand sides side by side: one vector a row, as many of them as a vector has lanes.
#pragma once

#include "blas/level3/gemm/tile.h"
#include "blas/level3/gemm/view.h"

namespace qvx::level3 {

using gemm::matrix_view;
using gemm::unroll;
using gemm::vector;
using i64 = std::int64_t;

template <class T>
inline constexpr int lanes = gemm::tile<T>::height;

template <class T>
QVX_INLINE vector<T> load(const T* from) {
  return gemm::load(reinterpret_cast<const real_of<T>*>(from));
}
template <class T>
QVX_INLINE void store(T* to, vector<T> x) {
  gemm::store(reinterpret_cast<real_of<T>*>(to), x);
}

QVX_INLINE void transpose(__m128 (&x)[4], float*) {
  _MM_TRANSPOSE4_PS(x[0], x[1], x[2], x[3]);
}
QVX_INLINE void transpose(__m128d (&x)[2], double*) {
  const __m128d first = _mm_unpacklo_pd(x[0], x[1]);
  x[1] = _mm_unpackhi_pd(x[0], x[1]), x[0] = first;
}
QVX_INLINE void transpose(__m128 (&x)[2], cfloat*) {
  const __m128 first = _mm_movelh_ps(x[0], x[1]);
  x[1] = _mm_movehl_ps(x[1], x[0]), x[0] = first;
}
QVX_INLINE void transpose(__m128d (&)[1], cdouble*) {}

enum class way { in, out };

// The general case of copy_panel, from row `first` on.
template <way Way, class T>
[[gnu::noinline]] void copy_elements(const matrix_view<T>& b, i64 j, i64 first, i64 rows, i64 n,
                                     vector<T>* panel, i64 step) {
  for (i64 i = first; i < rows; i++) {
    T* const row = reinterpret_cast<T*>(panel + i * step);
    for (int q = 0; q < lanes<T>; q++)
      if constexpr (Way == way::in)
        row[q] = j + q < n ? *b.at(i, j + q) : T(0);
      else if (j + q < n)
        *b.at(i, j + q) = row[q];
  }
}

// Copies the right-hand sides from number j on, up to n of them, into a panel, or back out of it.
// The panel's rows may run backwards: `step` is 1 or -1.
template <way Way, class T>
QVX_INLINE void copy_panel(const matrix_view<T>& b, i64 j, i64 rows, i64 n, vector<T>* panel,
                           i64 step) {
  constexpr int width = lanes<T>;
  i64 i = 0;
  if (n - j < width) {
  } else if (b.column == 1) {
    for (; i < rows; i++)
      if constexpr (Way == way::in)
        panel[i * step] = load(b.at(i, j));
      else
        store(b.at(i, j), panel[i * step]);
  } else {
    for (; i + width <= rows; i += width) {
      T* const block = b.at(i, j);
      vector<T> x[width];
      unroll<width>([&](auto q) __attribute__((always_inline)) {
        x[q] = Way == way::in ? load(block + q * b.column) : panel[(i + q) * step];
      });
      transpose(x, block);
      unroll<width>([&](auto q) __attribute__((always_inline)) {
        if constexpr (Way == way::in)
          panel[(i + q) * step] = x[q];
        else
          store(block + q * b.column, x[q]);
      });
    }
  }
  if (i < rows) copy_elements<Way>(b, j, i, rows, n, panel, step);
}

}  // namespace qvx::level3
