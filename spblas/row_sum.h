// Sums of products in registers.
#pragma once

#include "spblas/pack.h"

namespace qvx::spblas {

// A row's products v*x in the lanes of a register. Complex ones are summed as v*x.re and v*x.im;
// they are crossed at the end, where the conjugation of v costs nothing.
template <class T>
struct row_sum {
  pack<T> products{};

  void add(pack<T> v, pack<T> x) { products += v * x; }
  void add(pack<T> v, split_factor<T> x) { products += v * x.value; }
  void add(pack<T> v, pack<T> x, __m128i mask) { products += pack<T>(__m128i(v * x) & mask); }
  void add_one(const T* v, const T* x) { products[0] += *v * *x; }
  void operator+=(row_sum other) { products += other.products; }
};

template <class R>
struct row_sum<complex<R>> {
  using T = complex<R>;
  row_sum<R> by_re, by_im;

  template <class... Mask>
  void add(pack<T> v, pack<T> x, Mask... mask) {
    if constexpr (sizeof(T) == 16) {
      by_re.add(v, pack<T>{x[0], x[0]}, mask...);
      by_im.add(v, pack<T>{x[1], x[1]}, mask...);
    } else {
      by_re.add(v, _mm_moveldup_ps(x), mask...);
      by_im.add(v, _mm_movehdup_ps(x), mask...);
    }
  }
  void add(pack<T> v, split_factor<T> x) {
    by_re.products += v * x.re;
    by_im.products += v * x.im;
  }
  void add_one(const T* v, const T* x) {
    if constexpr (sizeof(T) == 16) {
      by_re.add(load(v), _mm_loaddup_pd(&x->re));
      by_im.add(load(v), _mm_loaddup_pd(&x->im));
    } else {
      add(load<1>(v), load<1>(x));
    }
  }
  void operator+=(row_sum other) { by_re += other.by_re, by_im += other.by_im; }
};

// One lane of a row_sum, in memory. Those of a sum are neighbours.
template <class T>
struct lane_sum {
  T products;

  QVX_INLINE void add(const T* v, const T* x) { products += *v * *x; }
  static row_sum<T> joined(const lane_sum* lanes) { return {load(&lanes->products)}; }
};

template <class R>
struct lane_sum<complex<R>> {
  using T = complex<R>;
  T by_re, by_im;

  QVX_INLINE void add(const T* v, const T* x) {
    if constexpr (sizeof(T) == 16) {
      store(&by_re, load(&by_re) + load(v) * _mm_loaddup_pd(&x->re));
      store(&by_im, load(&by_im) + load(v) * _mm_loaddup_pd(&x->im));
    } else {
      const __m128 both = __m128(_mm_loaddup_pd(reinterpret_cast<const double*>(v)));
      const __m128 parts = load<1>(x);
      store(&by_re, load(&by_re) + both * _mm_unpacklo_ps(parts, parts));
    }
  }
  static row_sum<T> joined(const lane_sum* lanes) {
    if constexpr (sizeof(T) == 16) {
      return {{load(&lanes->by_re)}, {load(&lanes->by_im)}};
    } else {
      const __m128 first = load(&lanes[0].by_re), second = load(&lanes[1].by_re);
      return {{_mm_movelh_ps(first, second)}, {_mm_movehl_ps(second, first)}};
    }
  }
};

// The lanes of a sum, complex ones crossed.
template <class T>
pack<T> joined(bool conjugate, row_sum<T> a) {
  if constexpr (is_complex<T>)
    return conjugate ? a.by_re.products * repeated<T>(1, -1) + exchanged(a.by_im.products)
                     : a.by_re.products + exchanged(a.by_im.products) * repeated<T>(-1, 1);
  else
    return a.products;
}

// The same with x conjugated instead.
template <class T>
pack<T> joined_factors(bool conjugate, row_sum<T> a) {
  if constexpr (is_complex<T>)
    return a.by_re.products +
           exchanged(a.by_im.products) * (conjugate ? repeated<T>(1, -1) : repeated<T>(-1, 1));
  else
    return a.products;
}

// The sums of as many rows as a pack has elements.
template <class T>
pack<T> total(bool conjugate, row_sum<T> a, row_sum<T> b = {}, row_sum<T> c = {},
              row_sum<T> d = {}) {
  return across<T>(joined(conjugate, a), joined(conjugate, b), joined(conjugate, c),
                   joined(conjugate, d));
}

}  // namespace qvx::spblas
