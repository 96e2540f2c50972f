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

// Copies `rows` rows of `count` right-hand sides into a panel, or back out of it.
template <way Way, class T>
void copy_panel(matrix_view<T> b, i64 rows, i64 count, vector<T>* panel) {
  constexpr int n = lanes<T>;
  i64 i = 0;
  if (count >= n && b.column == 1) {
    for (; i < rows; i++)
      if constexpr (Way == way::in)
        panel[i] = load(b.at(i, 0));
      else
        store(b.at(i, 0), panel[i]);
  } else if (count >= n && (b.row == 1 || b.row == -1)) {
    const bool up = b.row < 0;  // the last row of a block comes first in memory
    for (; i + n <= rows; i += n) {
      T* const block = b.at(up ? i + n - 1 : i, 0);
      vector<T> x[n];
      unroll<n>([&](auto q) __attribute__((always_inline)) {
        x[q] = Way == way::in ? load(block + q * b.column) : panel[up ? i + n - 1 - q : i + q];
      });
      transpose(x, block);
      unroll<n>([&](auto q) __attribute__((always_inline)) {
        if constexpr (Way == way::in)
          panel[up ? i + n - 1 - q : i + q] = x[q];
        else
          store(block + q * b.column, x[q]);
      });
    }
  }
  for (; i < rows; i++)
    for (int j = 0; j < n; j++) {
      T& element = reinterpret_cast<T*>(panel + i)[j];
      if constexpr (Way == way::in)
        element = j < count ? *b.at(i, j) : T(0);
      else if (j < count)
        *b.at(i, j) = element;
    }
}

}  // namespace qvx::level3
