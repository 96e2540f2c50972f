// Complex numbers as they lie in memory: one double complex or two single complex in a register.
#pragma once

#include <algorithm>

#include "common/integers.h"
#include "common/pack.h"
#include "common/unroll.h"

namespace qvx::fft {

template <class R>
struct complex_pack {
  pack<R> z;

  QVX_INLINE friend complex_pack operator+(complex_pack a, complex_pack b) { return {a.z + b.z}; }
  QVX_INLINE friend complex_pack operator-(complex_pack a, complex_pack b) { return {a.z - b.z}; }
  QVX_INLINE friend complex_pack operator-(complex_pack a) { return {-a.z}; }
  QVX_INLINE friend complex_pack operator*(complex_pack a, double c) { return {a.z * R(c)}; }
  QVX_INLINE friend complex_pack times_i(complex_pack a) {
    const pack<R> signs = repeated<complex<R>>(R(-0.0), R(0));
    return {pack<R>(_mm_xor_ps(__m128(exchanged(a.z)), __m128(signs)))};
  }
  QVX_INLINE friend complex_pack times_i(complex_pack a, double c) {
    return {exchanged(a.z) * repeated<complex<R>>(R(-c), R(c))};
  }
};

// Calls body(i) for packs of neighbouring values. A last one that isn't full overlaps the one
// before.
template <class R, class Body>
QVX_INLINE inline void overlapping_packs(i64 count, const Body& body) {
  constexpr int step = width<complex<R>>;
  for (i64 i = 0; i < count; i += step) {
    if (step > 1) i = std::min(i, count - step);
    body(i);
  }
}

template <class R>
QVX_INLINE inline complex_pack<R> load_at(const char* place) {
  return {load(reinterpret_cast<const complex<R>*>(place))};
}

// The same value of two lines or, in double precision, that of the first.
template <class R>
QVX_INLINE inline complex_pack<R> load_lines(const R* line, const R* next) {
  return {gather<width<complex<R>>>(
      [&](int k) { return reinterpret_cast<const complex<R>*>(k ? next : line); })};
}
template <class R>
QVX_INLINE inline void store_lines(R* line, R* next, complex_pack<R> x) {
  store<1>(reinterpret_cast<complex<R>*>(line), x.z);
  if constexpr (sizeof(R) == 4) _mm_storeh_pi(reinterpret_cast<__m64*>(next), x.z);
}

}  // namespace qvx::fft
