// Complex numbers side by side: a register of real parts beside a register of imaginary parts.
#pragma once

#include "common/pack.h"
#include "common/unroll.h"

namespace qvx::fft {

template <class R>
struct planar {
  pack<R> re, im;

  QVX_INLINE friend planar operator+(planar a, planar b) { return {a.re + b.re, a.im + b.im}; }
  QVX_INLINE friend planar operator-(planar a, planar b) { return {a.re - b.re, a.im - b.im}; }
  QVX_INLINE friend planar operator*(planar a, double c) { return {a.re * R(c), a.im * R(c)}; }
  QVX_INLINE friend planar operator*(planar a, planar b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
  }
  QVX_INLINE friend planar operator-(planar a) { return {-a.re, -a.im}; }
  QVX_INLINE friend planar times_i(planar a) { return {-a.im, a.re}; }
  QVX_INLINE friend planar times_i(planar a, double c) { return {a.im * R(-c), a.re * R(c)}; }
};

template <class R>
planar<R> broadcast(complex<R> z) {
  return {pack<R>{} + z.re, pack<R>{} + z.im};
}

// The numbers in opposite order.
template <class R>
QVX_INLINE inline planar<R> reversed(planar<R> z) {
  return {qvx::reversed<R>(z.re), qvx::reversed<R>(z.im)};
}

// Between memory and registers: as they are, or from and to interleaved complex numbers.
template <class R>
QVX_INLINE inline planar<R> load_planar(const void* from) {
  const auto* z = static_cast<const planar<R>*>(from);
  return {z->re, z->im};  // a copy of the whole would go through the stack
}
template <class R>
QVX_INLINE inline void store_planar(void* to, planar<R> z) {
  auto* place = static_cast<planar<R>*>(to);
  place->re = z.re;
  place->im = z.im;
}

template <class R>
QVX_INLINE inline planar<R> load_interleaved(const void* from) {
  const auto* reals = static_cast<const R*>(from);
  const pack<R> a = load(reals), b = load(reals + width<R>);
  return {even_places(a, b), odd_places(a, b)};
}
template <class R>
QVX_INLINE inline void store_interleaved(void* to, planar<R> z) {
  auto* reals = static_cast<R*>(to);
  store(reals, interleave_low<sizeof(R)>(z.re, z.im));
  store(reals + width<R>, interleave_high<sizeof(R)>(z.re, z.im));
}

}  // namespace qvx::fft
