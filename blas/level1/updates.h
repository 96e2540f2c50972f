// Vector updates, moves, scalings and rotations, dense and sparse.
#pragma once

#include <algorithm>
#include <utility>

#include "blas/level1/sums.h"
#include "blas/level1/walks.h"

namespace qvx::level1 {

// y += alpha * x. Whole complex packs add the halves of the product one after the other.
template <class T>
auto axpy_step(T alpha) {
  return [a = factor<T>(alpha)](auto count, const T* px, T* py) {
    const auto x = load(count, px), y = load_y(count, py);
    if constexpr (is_complex<T> && like_packs<decltype(count)>)
      store(count, py, y + a.straight * x + a.crossed * exchanged(x));
    else
      store(count, py, y + a * x);
  };
}

template <class T>
QVX_INLINE inline void axpy(i64 n, T alpha, const T* x, i64 incx, T* y, i64 incy) {
  if (n < 1 || alpha == T(0)) return;
  if (incy != 0) return for_pairs(n, x, incx, y, incy, axpy_step(alpha));
  // All terms go into one element.
  x = first_element(n, x, incx);
  const auto term = [=](i64 i) { return alpha * x[i * incx]; };
  if constexpr (std::is_same_v<T, float>)
    *y = sum_in_blocks<8>(*y, n, gathered<T>(term));
  else
    *y = sum_in_turn<(std::is_same_v<T, cdouble> ? 2 : 1)>(*y, 0, n, term);
}

template <class T>
void axpyi(i64 count, T alpha, const T* x, const i64* indices, T* y) {
  if (alpha != T(0)) for_listed(count, x, indices, y, axpy_step(alpha));
}

template <class T>
QVX_INLINE inline void axpby(i64 n, T alpha, const T* x, i64 incx, T beta, T* y, i64 incy) {
  if (alpha == T(0) && beta == T(1)) return;
  const factor<T> a(alpha), b(beta);
  if (beta == T(0))
    return for_pairs(n, x, incx, y, incy, [=](auto count, const T* px, T* py) {
      store(count, py, a * load(count, px));
    });
  for_pairs(n, x, incx, y, incy, [=](auto count, const T* px, T* py) {
    const auto x = load(count, px), y = load(count, py);
    // Double complex packs add whole products, others the halves of the second.
    if constexpr (!is_complex<T> || (is_double<T> && like_packs<decltype(count)>))
      store(count, py, a * x + b * y);
    else
      store(count, py, a * x + b.straight * y + b.crossed * exchanged(y));
  });
}

// The factor is of the elements' type or real.
template <class T, class S>
QVX_INLINE inline void scal(i64 n, S alpha, T* x, i64 incx) {
  if constexpr (is_complex<T> && !is_complex<S>)
    if (incx == 1) return scal(2 * n, alpha, parts(x), 1);
  if (std::is_same_v<T, double> && alpha == S(1)) return;
  for_pairs(n, x, incx, x, incx, [a = factor<S>(alpha)](auto count, T*, T* px) {
    store(count, px, a * load(count, px));
  });
}

template <class T>
QVX_INLINE inline void copy(i64 n, const T* x, i64 incx, T* y, i64 incy) {
  if (incx == 1 && incy == 1)
    std::copy_n(x, n, y);
  else
    for_pairs(n, x, incx, y, incy, [](auto, const T* px, T* py) { *py = *px; });
}

template <class T>
void swap(i64 n, T* x, i64 incx, T* y, i64 incy) {
  for_pairs(n, x, incx, y, incy, [](auto count, T* px, T* py) {
    const auto x = load(count, px);
    store(count, px, load(count, py));
    store(count, py, x);
  });
}

template <class T>
void gthr(i64 count, const T* y, T* x, const i64* indices) {
  for_listed(count, x, indices, y, [](auto, T* px, const T* py) { *px = *py; });
}

// Clears what it has taken.
template <class T>
void gthrz(i64 count, T* y, T* x, const i64* indices) {
  for_listed(count, x, indices, y, [](auto, T* px, T* py) { *px = std::exchange(*py, T(0)); });
}

template <class T>
void sctr(i64 count, const T* x, const i64* indices, T* y) {
  for_listed(count, x, indices, y, [](auto, const T* px, T* py) { *py = *px; });
}

// x = xx * x + xy * y and y = yx * x + yy * y, both from the old values. Strided elements share a
// pack if they are short enough.
template <class T>
auto transform_step(real_of<T> xx, real_of<T> xy, real_of<T> yx, real_of<T> yy) {
  return [xx = repeated<T>(xx), xy = repeated<T>(xy), yx = repeated<T>(yx), yy = repeated<T>(yy)](
             auto count, T* px, T* py) {
    if constexpr (sizeof(T) <= 8 && std::is_same_v<decltype(count), isolated>) {
      using element = std::conditional_t<sizeof(T) == 8, double, float>;
      const auto swapped = [](pack<T> v) { return pack<T>(exchanged(pack<element>(v))); };
      const auto both = gather<2>([=](int k) { return k == 0 ? px : py; });
      const pack<T> sums = interleave_low<sizeof(T)>(xx, yy) * both +
                           interleave_low<sizeof(T)>(xy, yx) * swapped(both);
      store(count, px, sums);
      store(count, py, swapped(sums));
    } else {
      const auto x = load(count, px), y = load(count, py);
      store(count, px, xx * x + xy * y);
      store(count, py, yx * x + yy * y);
    }
  };
}

// x = c * x + s * y and y = c * y - conj(s) * x. The sine is of the elements' type or real.
template <class T, class S>
void rot(i64 n, T* x, i64 incx, T* y, i64 incy, real_of<T> c, S s) {
  if constexpr (!is_complex<S>) {
    for_pairs(n, x, incx, y, incy, transform_step<T>(c, s, -s, c));
  } else {
    // c * v + f * w; the two precisions add the products in different orders.
    const auto combine = [c = repeated<T>(c)](pack<T> v, T f, pack<T> w) {
      if constexpr (is_double<T>)
        return c * v + repeated<T>(f.re) * w + repeated<T>(-f.im, f.im) * exchanged(w);
      else
        return c * v + repeated<T>(f.re, f.im) * _mm_moveldup_ps(w) +
               repeated<T>(-f.im, f.re) * _mm_movehdup_ps(w);
    };
    for_pairs(n, x, incx, y, incy, [=](auto count, T* px, T* py) {
      const auto x = load(count, px), y = load(count, py);
      store(count, px, combine(x, s, y));
      store(count, py, combine(y, -conj(s), x));
    });
  }
}

template <class R>
void roti(i64 count, R* x, const i64* indices, R* y, R c, R s) {
  if (c != 1 || s != 0) for_listed(count, x, indices, y, transform_step<R>(c, s, -s, c));
}

// The modified Givens rotation. `h` holds a flag, h11, h21, h12 and h22; the flag tells which of
// them are used, the others being 1 or -1.
template <class R>
void rotm(i64 n, R* x, i64 incx, R* y, i64 incy, const R* h) {
  const auto apply = [=](R h11, R h12, R h21, R h22) {
    for_pairs(n, x, incx, y, incy, transform_step<R>(h11, h12, h21, h22));
  };
  const R flag = h[0];
  if (flag == -2) return;
  if (flag < 0)
    apply(h[1], h[3], h[2], h[4]);
  else if (flag == 0)
    apply(1, h[3], h[2], 1);
  else
    apply(h[1], 1, -1, h[4]);
}

}  // namespace qvx::level1
