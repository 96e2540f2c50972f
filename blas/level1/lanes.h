// 16-byte vectors of neighbouring elements.
//
// A routine's formula is written once, on such vectors. It serves `whole` vectors and `single`
// elements, whose other lanes are zero.
#pragma once

#include <immintrin.h>

#include <cstdint>
#include <cstring>
#include <type_traits>

#include "qvx/complex.h"

namespace qvx::level1 {

using i64 = std::int64_t;

template <class T>
struct lanes_type {
  typedef real_of<T> type __attribute__((vector_size(16)));
};
template <class T>
using lanes = typename lanes_type<T>::type;

template <class T>
inline constexpr i64 width = 16 / sizeof(T);

template <class T>
inline constexpr bool is_double = std::is_same_v<real_of<T>, double>;

struct whole {};
struct single {};

template <class T>
lanes<T> load(whole, const T* x) {
  lanes<T> v;
  std::memcpy(&v, x, 16);
  return v;
}

template <class T>
lanes<T> load(single, const T* x) {
  if constexpr (sizeof(T) == 16) {
    return load(whole{}, x);
  } else {
    std::conditional_t<sizeof(T) == 8, double, float> bits;
    std::memcpy(&bits, x, sizeof(T));
    return lanes<T>(lanes<decltype(bits)>{bits});
  }
}

template <class T>
void store(whole, T* x, lanes<T> v) {
  std::memcpy(x, &v, 16);
}

template <class T>
void store(single, T* x, lanes<T> v) {
  std::memcpy(x, &v, sizeof(T));
}

// One or two elements in double precision.
template <class Count>
__m128d load_double(Count count, const double* x) {
  return load(count, x);
}
inline __m128d load_double(whole, const float* x) {
  return _mm_cvtps_pd(load(single{}, reinterpret_cast<const cfloat*>(x)));
}
inline __m128d load_double(single, const float* x) {
  return _mm_cvtps_pd(load(single{}, x));
}

template <class T>
lanes<T> broadcast(real_of<T> a) {
  if constexpr (is_double<T>)
    return lanes<T>{a, a};
  else
    return lanes<T>{a, a, a, a};
}

// The same pair in every complex element.
template <class T>
lanes<T> broadcast(real_of<T> re, real_of<T> im) {
  if constexpr (sizeof(T) == 16)
    return lanes<T>{re, im};
  else
    return lanes<T>{re, im, re, im};
}

// (re, im) becomes (im, re).
inline __m128 swap_parts(__m128 v) {
  return _mm_shuffle_ps(v, v, _MM_SHUFFLE(2, 3, 0, 1));
}
inline __m128d swap_parts(__m128d v) {
  return _mm_shuffle_pd(v, v, 1);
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

// A complex vector as twice as many real elements.
template <class T>
auto* parts(T* x) {
  if constexpr (is_complex<std::remove_const_t<T>>)
    return &x->re;
  else
    return x;
}

}  // namespace qvx::level1
