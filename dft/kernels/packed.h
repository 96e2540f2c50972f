// Complex numbers as they lie in memory: one double complex or two single complex in a register.
#pragma once

#include <pmmintrin.h>

#include "qvx/unroll.h"

namespace qvx {

template <class R>
struct packed;

template <>
struct packed<double> {
  __m128d z;

  QVX_INLINE friend packed operator+(packed a, packed b) { return {a.z + b.z}; }
  QVX_INLINE friend packed operator-(packed a, packed b) { return {a.z - b.z}; }
  QVX_INLINE friend packed operator-(packed a) { return {-a.z}; }
  QVX_INLINE friend packed operator*(packed a, double c) { return {a.z * _mm_set1_pd(c)}; }
  QVX_INLINE friend packed times_i(packed a) {
    return {_mm_xor_pd(_mm_shuffle_pd(a.z, a.z, 1), _mm_setr_pd(-0.0, 0.0))};
  }
  QVX_INLINE friend packed times_i(packed a, double c) {
    return {_mm_shuffle_pd(a.z, a.z, 1) * _mm_setr_pd(-c, c)};
  }
};

template <>
struct packed<float> {
  __m128 z;

  QVX_INLINE friend packed operator+(packed a, packed b) { return {a.z + b.z}; }
  QVX_INLINE friend packed operator-(packed a, packed b) { return {a.z - b.z}; }
  QVX_INLINE friend packed operator-(packed a) { return {-a.z}; }
  QVX_INLINE friend packed operator*(packed a, double c) { return {a.z * _mm_set1_ps(float(c))}; }
  QVX_INLINE friend packed times_i(packed a) {
    return {_mm_xor_ps(_mm_shuffle_ps(a.z, a.z, 0xB1), _mm_setr_ps(-0.0f, 0.0f, -0.0f, 0.0f))};
  }
  QVX_INLINE friend packed times_i(packed a, double c) {
    const float s = float(c);
    return {_mm_shuffle_ps(a.z, a.z, 0xB1) * _mm_setr_ps(-s, s, -s, s)};
  }
};

}  // namespace qvx
