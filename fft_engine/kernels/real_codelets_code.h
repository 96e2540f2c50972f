// The code of the real codelets. It takes a while to compile, so several files share the work.
#pragma once

#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/real_codelets.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {

// A real value of one line or, in single precision, the same one of two lines.
QVX_INLINE inline complex_pack<double> load_real(const double* line, const double*) {
  return {load<1>(line)};
}
QVX_INLINE inline complex_pack<float> load_real(const float* line, const float* next) {
  return {interleave_low<8>(load<1>(line), load<1>(next))};
}
QVX_INLINE inline void store_real(double* line, double*, complex_pack<double> x) {
  _mm_store_sd(line, x.z);
}
QVX_INLINE inline void store_real(float* line, float* next, complex_pack<float> x) {
  _mm_store_ss(next, _mm_movehl_ps(x.z, x.z));
  _mm_store_ss(line, x.z);
}

// (re, re), (im, im), (re, 0) and (re, -im).
QVX_INLINE inline complex_pack<double> real_parts(complex_pack<double> x) {
  return {_mm_movedup_pd(x.z)};
}
QVX_INLINE inline complex_pack<float> real_parts(complex_pack<float> x) {
  return {_mm_moveldup_ps(x.z)};
}
QVX_INLINE inline complex_pack<double> imaginary_parts(complex_pack<double> x) {
  return {_mm_unpackhi_pd(x.z, x.z)};
}
QVX_INLINE inline complex_pack<float> imaginary_parts(complex_pack<float> x) {
  return {_mm_movehdup_ps(x.z)};
}
QVX_INLINE inline complex_pack<double> without_imaginary(complex_pack<double> x) {
  return {_mm_move_sd(_mm_setzero_pd(), x.z)};
}
QVX_INLINE inline complex_pack<float> without_imaginary(complex_pack<float> x) {
  return {_mm_blend_ps(x.z, _mm_setzero_ps(), 0b1010)};
}
template <class R>
QVX_INLINE inline complex_pack<R> conj(complex_pack<R> x) {
  return {pack<R>(_mm_xor_ps(__m128(x.z), __m128(repeated<complex<R>>(R(0), R(-0.0)))))};
}

// Reals of as many lines as a register takes.
template <class R>
struct real_lines {
  const R *from, *next_from;
  R *to, *next_to;
  bool perm;
  pack<R> scale;

  QVX_INLINE complex_pack<R> get(int place) const {
    return load_lines(from + place, next_from + place);
  }
  QVX_INLINE complex_pack<R> get_real(int place) const {
    return load_real(from + place, next_from + place);
  }
  QVX_INLINE void put(int place, complex_pack<R> x, pack<R> factor) const {
    store_lines<R>(to + place, next_to + place, {x.z * factor});
  }
  QVX_INLINE void put_real(int place, complex_pack<R> x) const {
    store_real(to + place, next_to + place, {x.z * scale});
  }
};

// Even lengths. With Z the spectrum of the h pairs x[0] + i x[1], x[2] + i x[3], ..., that of the n
// reals x is
//
//   X[k] = (Z[k] + conj Z[h-k]) / 2 + w (Z[k] - conj Z[h-k]) / 2,   w = -i exp(-2 pi i k / n),
//
// and the same with the conjugate of w leads from 2 X back to Z. This does both for k and h - k,
// without the halves.
template <int K, int N, bool Forward, class R>
QVX_INLINE inline void recombine(complex_pack<R>& a, complex_pack<R>& b) {
  constexpr cdouble w = constant_root(4 * K + N, 4 * N);
  const complex_pack<R> mirrored = conj(b), even = a + mirrored, difference = a - mirrored;
  const complex_pack<R> odd = difference * w.re + times_i(difference, Forward ? w.im : -w.im);
  a = even + odd;
  b = conj(even - odd);
}

template <int N, class R>
QVX_INLINE inline void to_spectrum(const real_lines<R>& x) {
  constexpr int h = N / 2;
  complex_pack<R> z[h];
  small_dft<h>([&](auto n) QVX_INLINE { return x.get(2 * n); },
               [&](auto k, complex_pack<R> value) QVX_INLINE { z[k] = value; });
  const complex_pack<R> ends = real_parts(z[0]) + conj(imaginary_parts(z[0]));  // values 0 and h
  if (x.perm) {
    x.put(0, ends, x.scale);
  } else {
    x.put(0, without_imaginary(ends), x.scale);
    x.put(N, without_imaginary(imaginary_parts(ends)), x.scale);
  }
  const pack<R> half = x.scale * R(0.5);
  unroll<(h - 1) / 2>([&](auto i) QVX_INLINE {
    constexpr int k = i + 1;
    recombine<k, N, true>(z[k], z[h - k]);
    x.put(2 * k, z[k], half);
    x.put(2 * (h - k), z[h - k], half);
  });
  if constexpr (h % 2 == 0) x.put(h, conj(z[h / 2]), x.scale);
}

template <int N, class R>
QVX_INLINE inline void from_spectrum(const real_lines<R>& x) {
  constexpr int h = N / 2;
  complex_pack<R> z[h];
  const complex_pack<R> first = x.get(0);
  z[0] = real_parts(first) + conj(x.perm ? imaginary_parts(first) : real_parts(x.get(N)));
  unroll<(h - 1) / 2>([&](auto i) QVX_INLINE {
    constexpr int k = i + 1;
    z[k] = x.get(2 * k);
    z[h - k] = x.get(2 * (h - k));
    recombine<k, N, false>(z[k], z[h - k]);
  });
  if constexpr (h % 2 == 0) z[h / 2] = conj(x.get(h)) * 2;
  small_dft<h>([&](auto n) QVX_INLINE { return z[n]; },
               [&](auto k, complex_pack<R> value)
                   QVX_INLINE { x.put((h - k) % h * 2, value, x.scale); });
}

// Odd lengths: complex transforms without imaginary parts. In the layout `perm` the spectrum lacks
// that of value 0.
template <int N, class R>
QVX_INLINE inline void to_odd_spectrum(const real_lines<R>& x) {
  complex_pack<R> first;
  small_dft<N>([&](auto n) QVX_INLINE { return x.get_real(n); },
               [&](auto k, complex_pack<R> value) QVX_INLINE {
                 if constexpr (k > 0 && k <= N / 2)
                   x.put(2 * k - x.perm, value, x.scale);
                 else if constexpr (k == 0)
                   first = value;
               });
  if (x.perm)
    x.put_real(0, first);
  else
    x.put(0, without_imaginary(first), x.scale);
}
template <int N, class R>
QVX_INLINE inline void from_odd_spectrum(const real_lines<R>& x) {
  complex_pack<R> z[N];
  z[0] = x.get_real(0);
  unroll<N / 2>([&](auto i) QVX_INLINE {
    constexpr int k = i + 1;
    z[k] = x.get(2 * k - x.perm);
    z[N - k] = conj(z[k]);
  });
  small_dft<N>([&](auto n) QVX_INLINE { return z[n]; },
               [&](auto k, complex_pack<R> value) QVX_INLINE { x.put_real((N - k) % N, value); });
}

template <int N, bool Forward, class R>
void run_real_codelet(const R* from, i64 distance, R* to, i64 to_distance, i64 count, bool perm,
                      R scale) {
  constexpr int lines = width<complex<R>>;
  for (; count > 0; count -= lines, from += lines * distance, to += lines * to_distance) {
    if (count < lines) distance = to_distance = 0;  // the last line fills the register alone
    const real_lines<R> x{from, from + distance, to, to + to_distance, perm, repeated<R>(scale)};
    if constexpr (N % 2)
      Forward ? to_odd_spectrum<N>(x) : from_odd_spectrum<N>(x);
    else
      Forward ? to_spectrum<N>(x) : from_spectrum<N>(x);
  }
}

template <int N, bool Forward, class R>
constexpr real_codelet<R>* real_codelet_or_null() {
  if constexpr (N % 2 || N <= 32 || N == 64)
    return &run_real_codelet<N, Forward, R>;
  else
    return nullptr;
}

template <class R, int First, int Last, bool Forward>
constexpr auto real_codelets_between = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{real_codelet_or_null<First + I, Forward, R>()...};
}
(std::make_integer_sequence<int, Last - First + 1>{});

template <class R, int First, int Last>
const std::array<real_codelet<R>*, Last - First + 1> real_codelets<R, First, Last>::list[2] = {
    real_codelets_between<R, First, Last, false>, real_codelets_between<R, First, Last, true>};

}  // namespace qvx::fft
