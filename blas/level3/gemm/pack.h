// Operands in the order in which the register tile reads them.
#pragma once

#include <algorithm>

#include "tile.h"
#include "view.h"

namespace qvx::gemm {

// A vector of elements `stride` apart. A stride known to be 1 takes one load.
template <class Stride>
QVX_INLINE __m128 gather(const float* x, Stride stride) {
  if constexpr (!std::is_integral_v<Stride>) return _mm_loadu_ps(x);
  return _mm_setr_ps(x[0], x[stride], x[2 * stride], x[3 * stride]);
}
template <class Stride>
QVX_INLINE __m128d gather(const double* x, Stride stride) {
  if constexpr (!std::is_integral_v<Stride>) return _mm_loadu_pd(x);
  return _mm_loadh_pd(_mm_load_sd(x), x + stride);
}
template <class Stride>
QVX_INLINE __m128 gather(const cfloat* x, Stride stride) {
  return _mm_castpd_ps(gather(reinterpret_cast<const double*>(x), stride));
}
template <class Stride>
QVX_INLINE __m128d gather(const cdouble* x, Stride) {
  return _mm_loadu_pd(&x->re);
}

// Multiplies vectors by alpha, after conjugating them where that is wanted.
template <class T>
class scaling {
  using V = vector<T>;

 public:
  scaling(T alpha, bool conjugate) {
    if constexpr (is_complex<T>) {
      re_ = V{} + alpha.re, im_ = V{} + alpha.im;
      for (int i = 1; i < tile<T>::height * 2; i += 2) sign_[i] = conjugate ? -0.0f : 0.0f;
    } else {
      re_ = V{} + alpha;
    }
  }
  QVX_INLINE V operator()(V x) const {
    if constexpr (std::is_same_v<T, cfloat>) {
      x = _mm_xor_ps(x, sign_);
      return _mm_addsub_ps(re_ * x, im_ * _mm_shuffle_ps(x, x, _MM_SHUFFLE(2, 3, 0, 1)));
    } else if constexpr (std::is_same_v<T, cdouble>) {
      x = _mm_xor_pd(x, sign_);
      return _mm_addsub_pd(re_ * x, im_ * _mm_shuffle_pd(x, x, 1));
    } else {
      return re_ * x;
    }
  }

 private:
  V re_{}, im_{}, sign_{};
};

// `rows` rows of alpha*A as panels, `gap` vectors from one panel to the next. Rows that the last
// panel lacks are zero.
template <class T>
void pack_panels(matrix_view<const T> a, std::int64_t rows, std::int64_t depth, T alpha,
                 vector<T>* panels, std::ptrdiff_t gap) {
  constexpr int height = tile<T>::height, together = 4;
  const scaling<T> scaled(alpha, a.conjugate);
  const std::int64_t full = rows / height;
  const auto pack = [&](auto stride) {
    // Columns are read a few at a time from top to bottom, rows from end to end.
    const std::int64_t run = std::is_integral_v<decltype(stride)> ? depth : together;
    for (std::int64_t first = 0; first < depth; first += run)
      for (std::int64_t p = 0; p < full; p++) {
        const T* from = a.at(p * height, first);
        vector<T>* to = panels + p * gap + first;
        std::int64_t l = std::min(run, depth - first);
        for (; l >= together; l -= together, from += together * a.column, to += together)
          unroll<together>([&](auto u) __attribute__((always_inline)) {
            to[u] = scaled(gather(from + u * a.column, stride));
          });
        for (; l > 0; l--, from += a.column) *to++ = scaled(gather(from, stride));
      }
  };
  if (a.row == 1)
    pack(std::integral_constant<std::ptrdiff_t, 1>{});
  else
    pack(a.row);
  if (full * height == rows) return;
  for (std::int64_t l = 0; l < depth; l++) {
    T last[height] = {};
    for (std::int64_t i = full * height; i < rows; i++) last[i % height] = *a.at(i, l);
    panels[full * gap + l] = scaled(gather(last, std::integral_constant<std::ptrdiff_t, 1>{}));
  }
}

// One element in a step of a strip.
template <class T>
QVX_INLINE void set_strip_element(cell* step, int column, T value) {
  if constexpr (is_complex<T>) {
    step[2 * column] = make_cell(value.re);
    step[2 * column + 1] = make_cell(value.im);
  } else {
    step[column] = make_cell(value);
  }
}

// Up to tile<T>::columns columns of B as a strip. Those that it lacks repeat the last.
template <class T>
void pack_strip(matrix_view<const T> b, std::int64_t depth, std::int64_t columns, cell* strip) {
  constexpr int width = tile<T>::columns;
  const T* from[width];
  for (int j = 0; j < width; j++) from[j] = b.at(0, std::min<std::int64_t>(j, columns - 1));
  const auto pack = [&](auto conjugate) {
    for (std::int64_t l = 0; l < depth; l++, strip += tile<T>::numbers)
      unroll<width>([&](auto j) __attribute__((always_inline)) {
        set_strip_element(strip, j, conj<conjugate>(from[j][l * b.row]));
      });
  };
  if (b.conjugate)
    pack(std::true_type{});
  else
    pack(std::false_type{});
}

// Cuts `depth` rows and `width` columns of x into runs of rows that are stored one way, and calls
// f(view of the run, its first row, its rows) for each.
template <class T, class F>
void for_runs(const operand<T>& x, std::int64_t depth, std::int64_t width, F&& f) {
  if (x.stored == shape::full) return f(x.view, 0, depth);
  constexpr int widest = tile<T>::rows;
  const std::int64_t begin = std::clamp<std::int64_t>(-x.diagonal, 0, depth);
  const std::int64_t end = std::clamp<std::int64_t>(width - x.diagonal, 0, depth);
  matrix_view<const T> mirrored = x.view.sub(-x.diagonal, x.diagonal).transposed();
  mirrored.conjugate ^= x.hermitian;
  const bool lower = x.stored == shape::lower;
  if (begin > 0) f(lower ? mirrored : x.view, 0, begin);
  if (begin < end) {
    T crossing[widest * widest];
    for (std::int64_t l = begin; l < end; l++)
      for (std::int64_t j = 0; j < width; j++) crossing[(l - begin) * widest + j] = x(l, j);
    f(matrix_view<const T>{crossing, widest, 1}, begin, end - begin);
  }
  if (end < depth) f((lower ? x.view : mirrored).sub(end, 0), end, depth - end);
}

template <class T>
void pack_panels(const operand<T>& a, std::int64_t rows, std::int64_t depth, T alpha,
                 vector<T>* panels, std::ptrdiff_t gap) {
  const std::int64_t most = a.stored == shape::full ? rows : tile<T>::rows;
  for (std::int64_t i = 0; i < rows; i += most, panels += most / tile<T>::height * gap) {
    const std::int64_t some = std::min(most, rows - i);
    for_runs(a.sub(i, 0).transposed(), depth, some,
             [&](matrix_view<const T> view, std::int64_t first, std::int64_t count) {
               pack_panels(view.transposed(), some, count, alpha, panels + first, gap);
             });
  }
}

template <class T>
void pack_strip(const operand<T>& b, std::int64_t depth, std::int64_t columns, cell* strip) {
  for_runs(b, depth, columns,
           [&](matrix_view<const T> view, std::int64_t first, std::int64_t count) {
             pack_strip(view, count, columns, strip + first * tile<T>::numbers);
           });
}

}  // namespace qvx::gemm
