// Spectra of real data of even length, from transforms of half the length whose values are pairs of
// reals, and the way back.
#pragma once

#include <algorithm>

#include "common/integers.h"
#include "common/pack.h"

namespace qvx::fft {

// With Z the spectrum of the h pairs x[0] + i x[1], x[2] + i x[3], ..., that of x is
//
//   X[k] = (Z[k] + conj Z[h-k]) / 2 + w (Z[k] - conj Z[h-k]) / 2,   w = -i exp(-pi i k / h),
//
// and the same with the conjugate of w leads from 2 X back to Z. This does both for k and h - k,
// without the halves. C is a complex value or a vector of them.
template <class C>
QVX_INLINE inline void recombine(C& a, C& b, C w) {
  const C even{a.re + b.re, a.im - b.im}, odd = C{a.re - b.re, a.im + b.im} * w;
  a = even + odd;
  b = C{even.re - odd.re, odd.im - even.im};
}

// Conjugates, and two single values change places: the other end of a row, as it is here.
QVX_INLINE inline __m128d mirrored(__m128d z) {
  return _mm_xor_pd(z, _mm_setr_pd(0, -0.0));
}
QVX_INLINE inline __m128 mirrored(__m128 z) {
  return _mm_xor_ps(_mm_shuffle_ps(z, z, 0x4E), _mm_setr_ps(0, -0.0f, 0, -0.0f));
}

// a * w, or a * conj(w). Loads spread the parts of one number for free.
template <bool Conjugate>
QVX_INLINE inline __m128d product(__m128d a, const cdouble* w) {
  const __m128d re = _mm_loaddup_pd(&w->re), im = _mm_loaddup_pd(&w->im);
  return subtract_add<double>(a * re, exchanged(a) * (Conjugate ? -im : im));
}
template <bool Conjugate>
QVX_INLINE inline __m128 product(__m128 a, const cfloat* w) {
  const __m128 two = load(w), re = _mm_moveldup_ps(two), im = _mm_movehdup_ps(two);
  return subtract_add<float>(a * re, exchanged(a) * (Conjugate ? -im : im));
}

// Between value 0 of Z and the real values 0 and h of X, kept as one complex number.
template <class R>
complex<R> real_ends(complex<R> z) {
  return {z.re + z.im, z.re - z.im};
}

// Values `first` to `end` - 1 of a line of neighbouring values, up to the middle, and their
// partners h - k. The twiddles are those from `first` on.
template <class R, bool Backward>
QVX_INLINE inline void recombine_row(const complex<R>* from, complex<R>* to, i64 h, i64 first,
                                     i64 end, const complex<R>* w) {
  constexpr int step = width<complex<R>>;
  // Both ends move towards the middle, where packs would overlap.
  const i64 stop = std::min(end - step, (h + 1 - 2 * step) >> 1);
  i64 k = first;
  for (i64 last = h + 1 - step - k; k <= stop; k += step, last -= step, w += step) {
    const pack<R> a = load(from + k), b = mirrored(load(from + last));
    const pack<R> even = a + b, odd = product<Backward>(a - b, w);
    store(to + k, pack<R>(even + odd));
    store(to + last, mirrored(even - odd));
  }
  for (; k < end; k++, w++) {
    complex<R> a = from[k], b = from[h - k];
    recombine(a, b, conj<Backward>(*w));
    to[h - k] = b;
    to[k] = a;
  }
}

}  // namespace qvx::fft
