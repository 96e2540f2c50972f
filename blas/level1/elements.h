// What the routines do with the elements of their vectors.
//
// A routine's formula is written once, on packs. It serves `whole` packs and `single` elements,
// whose other places are zero.
#pragma once

#include "common/integers.h"
#include "common/pack.h"
#include "common/unroll.h"

namespace qvx::level1 {

template <class T>
inline constexpr bool is_double = std::is_same_v<real_of<T>, double>;

struct whole {};
struct aligned : whole {};  // y lies at a multiple of 16 bytes
struct single {};
struct apart : single {};     // but with the formula of whole packs, where that differs
struct isolated : single {};  // where no element has neighbours

template <class Count>
inline constexpr bool like_packs = std::is_base_of_v<whole, Count> || std::is_same_v<Count, apart>;

template <class T>
pack<T> load(whole, const T* x) {
  return qvx::load(x);
}
template <class T>
pack<T> load(single, const T* x) {
  return qvx::load<1>(x);
}

template <class Count, class T>
pack<T> load_y(Count count, const T* y) {
  if constexpr (std::is_same_v<Count, aligned>)
    return qvx::load<width<T>, true>(y);
  else
    return load(count, y);
}

template <class T>
void store(whole, T* x, pack<T> v) {
  qvx::store(x, v);
}
template <class T>
void store(single, T* x, pack<T> v) {
  qvx::store<1>(x, v);
}

// One or two elements in double precision.
template <class Count>
__m128d load_double(Count count, const double* x) {
  return load(count, x);
}
inline __m128d load_double(whole, const float* x) {
  return _mm_cvtps_pd(qvx::load<2>(x));
}
inline __m128d load_double(single, const float* x) {
  return _mm_cvtps_pd(qvx::load<1>(x));
}

inline __m128 magnitude(__m128 v) {
  return _mm_and_ps(v, _mm_castsi128_ps(_mm_set1_epi32(0x7fffffff)));
}
inline __m128d magnitude(__m128d v) {
  return _mm_and_pd(v, _mm_castsi128_pd(_mm_set1_epi64x(0x7fffffffffffffff)));
}

// |x| or |re| + |im|.
template <class T>
real_of<T> magnitude(const T& x) {
  if constexpr (is_complex<T>)
    return std::fabs(x.re) + std::fabs(x.im);
  else
    return std::fabs(x);
}

// The same for a pack of elements from x on, with an increment that may be the constant one.
template <class T, class Increment>
QVX_INLINE inline pack<T> magnitudes(const T* x, Increment incx) {
  const auto next = [=](int first) QVX_INLINE {
    if constexpr (std::is_same_v<Increment, constant<1>>)
      return magnitude(load(whole{}, x + first));
    else
      return magnitude(gather<width<T>>([=](int k) { return x + (first + k) * incx; }));
  };
  if constexpr (is_complex<T>) {
    const auto low = next(0), high = next(width<T>);
    return even_places(low, high) + odd_places(low, high);
  } else {
    return next(0);
  }
}

// A complex vector as twice as many real elements.
template <class T>
auto* parts(T* x) {
  if constexpr (is_complex<std::remove_const_t<T>>)
    return &x->re;
  else
    return x;
}

}  // namespace qvx::level1
