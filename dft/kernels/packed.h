// Complex numbers as they lie in memory: one double complex or two single complex in a register.
#pragma once

#include "qvx/pack.h"
#include "qvx/unroll.h"

namespace qvx {

template <class R>
struct packed {
  pack<R> z;

  QVX_INLINE friend packed operator+(packed a, packed b) { return {a.z + b.z}; }
  QVX_INLINE friend packed operator-(packed a, packed b) { return {a.z - b.z}; }
  QVX_INLINE friend packed operator-(packed a) { return {-a.z}; }
  QVX_INLINE friend packed operator*(packed a, double c) { return {a.z * R(c)}; }
  QVX_INLINE friend packed times_i(packed a) {
    const pack<R> signs = repeated<complex<R>>(R(-0.0), R(0));
    return {pack<R>(_mm_xor_ps(__m128(exchanged(a.z)), __m128(signs)))};
  }
  QVX_INLINE friend packed times_i(packed a, double c) {
    return {exchanged(a.z) * repeated<complex<R>>(R(-c), R(c))};
  }
};

}  // namespace qvx
