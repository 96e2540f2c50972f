// Right-hand sides side by side: a panel has as many as a vector has lanes, one vector for a row.
#pragma once

#include <algorithm>

#include "blas/level3/gemm/pack.h"
#include "blas/level3/gemm/view.h"

namespace qvx::level3 {

using gemm::matrix_view;
using i64 = std::int64_t;

template <class T>
inline constexpr int lanes = gemm::tile<T>::height;

QVX_INLINE inline void transpose(__m128 (&x)[4], const float*) {
  _MM_TRANSPOSE4_PS(x[0], x[1], x[2], x[3]);
}
QVX_INLINE inline void transpose(__m128d (&x)[2], const double*) {
  const __m128d first = _mm_unpacklo_pd(x[0], x[1]);
  x[1] = _mm_unpackhi_pd(x[0], x[1]), x[0] = first;
}
QVX_INLINE inline void transpose(__m128 (&x)[2], const cfloat*) {
  const __m128 first = _mm_movelh_ps(x[0], x[1]);
  x[1] = _mm_movehl_ps(x[1], x[0]), x[0] = first;
}
QVX_INLINE inline void transpose(__m128d (&)[1], const cdouble*) {}

// Up to `count` elements that are `stride` apart. Lanes without one of their own repeat the last.
template <class T>
QVX_INLINE inline pack<T> load_lanes(const T* from, std::ptrdiff_t stride, i64 count = lanes<T>) {
  if (count >= lanes<T>) return gemm::gather(from, stride);
  const T* const last = from + (count - 1) * stride;
  if constexpr (lanes<T> == 4)
    return _mm_setr_ps(*from, count > 1 ? from[stride] : *last, *last, *last);
  else
    return gemm::gather(from, std::ptrdiff_t(0));
}
template <class T>
QVX_INLINE inline void store_lanes(T* to, std::ptrdiff_t stride, pack<T> x, i64 count = lanes<T>) {
  unroll<lanes<T>>([&](auto q) __attribute__((always_inline)) {
    if (q < count) to[q * stride] = reinterpret_cast<const T*>(&x)[q];
  });
}

// A vector for each of the first rows of b and each panel of right-hand sides, as a register tile
// wants them. Where a row's elements aren't neighbours, those of a column are: they are read
// together and transposed.
template <int Rows, int Panels, class T, class Use>
QVX_INLINE inline void read_rows(const matrix_view<T>& b, Use&& use) {
  constexpr int width = lanes<T>, blocks = Rows / width * width;
  if (b.column == 1) {
    unroll<Rows>([&](auto i) __attribute__((always_inline)) {
      unroll<Panels>([&](auto v)
                         __attribute__((always_inline)) { use(i, v, load(b.at(i, v * width))); });
    });
    return;
  }
  unroll<Panels>([&](auto v) __attribute__((always_inline)) {
    unroll<blocks / width>([&](auto block) __attribute__((always_inline)) {
      constexpr int i = block * width;
      const T* const first = b.at(b.row < 0 ? i + width - 1 : i, v * width);
      pack<T> x[width];
      unroll<width>([&](auto q)
                        __attribute__((always_inline)) { x[q] = load(first + q * b.column); });
      transpose(x, first);
      if (b.row < 0) std::reverse(x, x + width);
      unroll<width>([&](auto q) __attribute__((always_inline)) { use(i + q, v, x[q]); });
    });
    unroll<Rows - blocks>([&](auto i) __attribute__((always_inline)) {
      use(blocks + i, v, gemm::gather(b.at(blocks + i, v * width), b.column));
    });
  });
}

template <int Rows, int Panels, class T>
QVX_INLINE inline void write_rows(const matrix_view<T>& b, const pack<T> (&rows)[Rows][Panels]) {
  constexpr int width = lanes<T>, blocks = Rows / width * width;
  if (b.column == 1) {
    unroll<Rows>([&](auto i) __attribute__((always_inline)) {
      unroll<Panels>([&](auto v)
                         __attribute__((always_inline)) { store(b.at(i, v * width), rows[i][v]); });
    });
    return;
  }
  unroll<Panels>([&](auto v) __attribute__((always_inline)) {
    unroll<blocks / width>([&](auto block) __attribute__((always_inline)) {
      constexpr int i = block * width;
      T* const first = b.at(b.row < 0 ? i + width - 1 : i, v * width);
      pack<T> x[width];
      unroll<width>([&](auto q) __attribute__((always_inline)) { x[q] = rows[i + q][v]; });
      if (b.row < 0) std::reverse(x, x + width);
      transpose(x, first);
      unroll<width>([&](auto q)
                        __attribute__((always_inline)) { store(first + q * b.column, x[q]); });
    });
    unroll<Rows - blocks>([&](auto i) __attribute__((always_inline)) {
      store_lanes(b.at(blocks + i, v * width), b.column, rows[blocks + i][v]);
    });
  });
}

enum class way { in, out };

// Copies rows of which a tile lacks some, or some columns, into whole vectors or back.
template <way Way, class T>
[[gnu::noinline]] void copy_rows(const matrix_view<T>& b, i64 rows, i64 columns, pack<T>* tile,
                                 int panels) {
  for (i64 i = 0; i < rows; i++, tile += panels)
    for (i64 v = 0; v * lanes<T> < columns; v++) {
      T* const at = b.at(i, v * lanes<T>);
      if constexpr (Way == way::in)
        tile[v] = load_lanes(at, b.column, columns - v * lanes<T>);
      else
        store_lanes(at, b.column, tile[v], columns - v * lanes<T>);
    }
}

}  // namespace qvx::level3
