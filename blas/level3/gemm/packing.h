// Operands in the order in which the register tile reads them.
#pragma once

#include <algorithm>

#include "blas/level3/gemm/operand.h"
#include "blas/level3/gemm/tile.h"
#include "common/scalar.h"

namespace qvx::gemm {

// The first `Count` elements of a vector, `stride` apart, then zeros.
template <int Count, class T, class Stride>
QVX_INLINE inline pack<T> gather(const T* x, Stride stride) {
  if constexpr (std::is_same_v<Stride, unit_stride>)
    return load<Count>(x);
  else
    return qvx::gather<Count>([=](int k) { return x + k * stride; });
}

// The vectors of the next steps. Rows of real numbers that are neighbours are read two steps at a
// time.
template <int Steps, class T, class Row, class Column>
QVX_INLINE inline void load_steps(const T* x, Row row, Column column, pack<T> (&steps)[Steps]) {
  constexpr int size = width<T>;
  constexpr bool pairs = std::is_same_v<Column, unit_stride> && Steps % 2 == 0;
  if constexpr (pairs && std::is_same_v<T, float>) {
    // Two elements of two rows come without a shuffle of their own.
    const auto rows = [&](int i, int u) QVX_INLINE {
      const T* const from = x + i * row + u;
      return _mm_loadh_pi(load<2>(from), reinterpret_cast<const __m64*>(from + row));
    };
    unroll<Steps / 2>([&](auto pair) QVX_INLINE {
      const pack<T> above = rows(0, 2 * pair), below = rows(2, 2 * pair);
      steps[2 * pair] = even_places(above, below), steps[2 * pair + 1] = odd_places(above, below);
    });
  } else if constexpr (pairs && std::is_same_v<T, double>) {
    unroll<Steps / 2>([&](auto pair) QVX_INLINE {
      const pack<T> above = load(x + 2 * pair), below = load(x + row + 2 * pair);
      steps[2 * pair] = even_places(above, below), steps[2 * pair + 1] = odd_places(above, below);
    });
  } else {
    unroll<Steps>([&](auto u) QVX_INLINE { steps[u] = gather<size>(x + u * column, row); });
  }
}

// Calls use(l, vector) for the first `steps` columns of x, of which a vector takes as many rows as
// it has room for, or fewer: the rest is zero then.
template <class T, class Row, class Column, class Use>
QVX_INLINE inline void each_vector(const T* x, Row row, Column column, i64 rows, i64 steps,
                                   Use&& use) {
  constexpr int height = width<T>, together = 4;
  i64 l = 0;
  if (rows < height) {
    unroll<height - 1>([&](auto i) QVX_INLINE {
      if (rows == i + 1)
        for (; l < steps; l++, x += column) use(l, gather<i + 1>(x, row));
    });
    return;
  }
  for (; l + together <= steps; l += together, x += together * column) {
    pack<T> next[together];
    load_steps(x, row, column, next);
    unroll<together>([&](auto u) QVX_INLINE { use(l + u, next[u]); });
  }
  for (; l < steps; l++, x += column) use(l, gather<height>(x, row));
}

// Calls f(row stride, column stride), one of them as a constant where it is 1.
template <class T, class F>
QVX_INLINE inline void with_strides(const matrix_view<T>& x, F&& f) {
  if (x.row == 1)
    f(unit_stride{}, x.column);
  else if (x.column == 1)
    f(x.row, unit_stride{});
  else
    f(x.row, x.column);
}

// `rows` rows of A as panels, `stride` elements from one panel to the next. put(place, vector)
// stores a vector; rows that the last panel lacks are zero in it.
template <class T, class Put>
QVX_INLINE inline void fill_panels(matrix_view<const T> a, i64 rows, i64 depth, T* panels,
                                   std::ptrdiff_t stride, const Put& put) {
  constexpr int height = width<T>, line = 4;
  with_strides(a, [&](auto row, auto column) {
    // Contiguous columns are read a few at a time from top to bottom, rows from end to end.
    const i64 run = std::is_same_v<decltype(row), unit_stride> ? line : depth;
    for (i64 l = 0; l < depth; l += run)
      for (i64 i = 0; i < rows; i += height) {
        T* const to = panels + i / height * stride + l * height;
        each_vector(a.at(i, l), row, column, rows - i, std::min(run, depth - l),
                    [&](i64 step, pack<T> x) QVX_INLINE { put(to + step * height, x); });
      }
  });
}

// The same after each vector has gone through `prepare`.
template <class T, class Prepare>
void pack_panels(matrix_view<const T> a, i64 rows, i64 depth, T* panels, std::ptrdiff_t stride,
                 const Prepare& prepare) {
  fill_panels(a, rows, depth, panels, stride,
              [&](T* to, pack<T> x) QVX_INLINE { store(to, prepare(x)); });
}

QVX_INLINE inline void store_cells(cell* to, __m128d x) {
  _mm_storeu_pd(to, x);
}
QVX_INLINE inline void store_cells(cell* to, __m128 x) {
  _mm_storeu_pd(to, _mm_castps_pd(_mm_unpacklo_ps(x, x)));
  _mm_storeu_pd(to + 2, _mm_castps_pd(_mm_unpackhi_ps(x, x)));
}

// Up to tile<T>::columns columns of B as a strip. Those that it lacks are zero.
template <class T>
void pack_strip(matrix_view<const T> b, i64 depth, i64 columns, cell* strip) {
  constexpr int height = width<T>, numbers = tile<T>::numbers;
  const sign_change<T> signs(b.conjugate);
  with_strides(b.transposed(), [&](auto row, auto column) {
    const i64 run = std::is_same_v<decltype(row), unit_stride> ? 4 : depth;
    for (i64 l = 0; l < depth; l += run)
      for (int j = 0; j < tile<T>::columns; j += height) {
        cell* to = strip + l * numbers + j / height * (16 / sizeof(real_of<T>));
        each_vector(b.at(l, j), row, column, columns - j, std::min(run, depth - l),
                    [&](i64 step, pack<T> x)
                        QVX_INLINE { store_cells(to + step * numbers, signs(x)); });
      }
  });
}

// A strip where it is, for one that isn't used often enough to gain from packing.
template <class T>
struct columns_in_place {
  const T* at[tile<T>::columns];
  std::ptrdiff_t row;

  explicit columns_in_place(const matrix_view<const T>& b) : row(b.row) {
    for (int j = 0; j < tile<T>::columns; j++) at[j] = b.at(0, j);
  }
  QVX_INLINE pack<T> operator()(int q, int l) const {
    if constexpr (is_complex<T>)
      return repeated<real_of<T>>(q % 2 ? at[q / 2][l * row].im : at[q / 2][l * row].re);
    else
      return repeated<real_of<T>>(at[q][l * row]);
  }
  QVX_INLINE void advance(int steps) {
    unroll<tile<T>::columns>([&](auto j) QVX_INLINE { at[j] += steps * row; });
  }
};

// Cuts `depth` rows and `width` columns of x, at most `Widest`, into runs of rows that are stored
// one way, and calls f(view of the run, its first row, its rows) for each.
template <int Widest, class T, class F>
void for_runs(const operand<T>& x, i64 depth, i64 width, F&& f) {
  if (x.stored == shape::full) return f(x.view, 0, depth);
  const i64 begin = std::clamp<i64>(-x.diagonal, 0, depth);
  const i64 end = std::clamp<i64>(width - x.diagonal, 0, depth);
  matrix_view<const T> mirrored = x.view.sub(-x.diagonal, x.diagonal).transposed();
  mirrored.conjugate ^= x.hermitian;
  const bool lower = x.stored == shape::lower;
  const matrix_view<const T>&before = lower ? x.view : mirrored,  // the diagonal in a row
      &behind = lower ? mirrored : x.view;
  if (begin > 0) f(behind, 0, begin);
  if (begin < end) {
    T crossing[Widest * Widest];
    for (i64 l = begin; l < end; l++) {
      T* const row = crossing + (l - begin) * Widest;
      const i64 own = l + x.diagonal;
      for (i64 j = 0; j < own; j++) row[j] = before(l, j);
      row[own] = x(l, own);
      for (i64 j = own + 1; j < width; j++) row[j] = behind(l, j);
    }
    f(matrix_view<const T>{crossing, Widest, 1}, begin, end - begin);
  }
  if (end < depth) f(before.sub(end, 0), end, depth - end);
}

template <class T>
void pack_panels(const operand<T>& a, i64 rows, i64 depth, const scalar<T>& alpha, T* panels,
                 std::ptrdiff_t stride) {
  const i64 most = a.stored == shape::full ? rows : tile<T>::rows;
  for (i64 i = 0; i < rows; i += most, panels += most / width<T> * stride) {
    const i64 some = std::min(most, rows - i);
    for_runs<tile<T>::rows>(a.sub(i, 0).transposed(), depth, some,
                            [&](matrix_view<const T> view, i64 first, i64 count) {
                              alpha.with_packs(view.conjugate, [&](const auto& multiply) {
                                pack_panels(view.transposed(), some, count,
                                            panels + first * width<T>, stride, multiply);
                              });
                            });
  }
}

template <class T>
void pack_strip(const operand<T>& b, i64 depth, i64 columns, cell* strip) {
  for_runs<tile<T>::rows>(b, depth, columns, [&](matrix_view<const T> view, i64 first, i64 count) {
    pack_strip(view, count, columns, strip + first * tile<T>::numbers);
  });
}

}  // namespace qvx::gemm
