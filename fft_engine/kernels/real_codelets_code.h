// The code of the real codelets. It takes a while to compile, so several files share the work.
#pragma once

#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/planar.h"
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

// (a.re, b.re) and (a.im, b.im).
QVX_INLINE inline complex_pack<double> real_parts(complex_pack<double> a, complex_pack<double> b) {
  return {_mm_unpacklo_pd(a.z, b.z)};
}
QVX_INLINE inline complex_pack<float> real_parts(complex_pack<float> a, complex_pack<float> b) {
  return {_mm_blend_ps(a.z, _mm_moveldup_ps(b.z), 0b1010)};
}
QVX_INLINE inline complex_pack<double> imaginary_parts(complex_pack<double> a,
                                                       complex_pack<double> b) {
  return {_mm_unpackhi_pd(a.z, b.z)};
}
QVX_INLINE inline complex_pack<float> imaginary_parts(complex_pack<float> a,
                                                      complex_pack<float> b) {
  return {_mm_blend_ps(_mm_movehdup_ps(a.z), b.z, 0b1010)};
}
// (re, 0) and (re, -im).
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
  // The real values 0 and n / 2.
  QVX_INLINE void put_ends(int n, complex_pack<R> ends) const {
    if (perm) return put(0, ends, scale);
    put(0, without_imaginary(ends), scale);
    put(n, without_imaginary(imaginary_parts(ends, ends)), scale);
  }
  QVX_INLINE void put_real(int place, complex_pack<R> x) const {
    store_real(to + place, next_to + place, {x.z * scale});
  }
};

// Even lengths, as transforms of h = N / 2 pairs. The parts of a pair's harmonic are those of E and
// O, the spectra of the even and the odd reals, and
//
//   X[k] = E[k] + w^k O[k],   X[h-k] = conj(E[k] - w^k O[k]),   w = exp(-2 pi i / N).
template <int N, class R>
QVX_INLINE inline void to_spectrum(const real_lines<R>& x) {
  constexpr int h = N / 2;
  harmonics<h>([&](auto n) QVX_INLINE { return x.get(2 * n); },
               [&](auto k, harmonic<complex_pack<R>> z) QVX_INLINE {
                 if constexpr (k == 0) {
                   x.put_ends(N, real_parts(z.re, z.re) + conj(imaginary_parts(z.re, z.re)));
                 } else if constexpr (2 * k == h) {
                   x.put(h, conj(z.re), x.scale);
                 } else {
                   const complex_pack<R> even = real_parts(z.re, z.im);
                   const complex_pack<R> odd = rotate<k, N>(imaginary_parts(z.re, z.im));
                   x.put(2 * k, even + odd, x.scale);
                   x.put(2 * (h - k), conj(even - odd), x.scale);
                 }
               });
}

// From the spectrum X of reals to twice that of their pairs, for k and h - k: the formula stands in
// fft_engine/recombine.h.
template <int K, int N, class R>
QVX_INLINE inline void recombine(complex_pack<R>& a, complex_pack<R>& b) {
  constexpr cdouble w = constant_root(4 * K + N, 4 * N);
  const complex_pack<R> mirrored = conj(b), even = a + mirrored, difference = a - mirrored;
  const complex_pack<R> odd = difference * w.re + times_i(difference, -w.im);
  a = even + odd;
  b = conj(even - odd);
}

template <int N, class R>
QVX_INLINE inline void from_spectrum(const real_lines<R>& x) {
  constexpr int h = N / 2;
  complex_pack<R> z[h];
  const complex_pack<R> first = x.get(0), middle = x.perm ? first : x.get(N);
  z[0] = real_parts(first, first) +
         conj(x.perm ? imaginary_parts(middle, middle) : real_parts(middle, middle));
  unroll<(h - 1) / 2>([&](auto i) QVX_INLINE {
    constexpr int k = i + 1;
    z[k] = x.get(2 * k);
    z[h - k] = x.get(2 * (h - k));
    recombine<k, N>(z[k], z[h - k]);
  });
  if constexpr (h % 2 == 0) z[h / 2] = conj(x.get(h)) * 2;
  small_dft<h>([&](auto n) QVX_INLINE { return z[n]; },
               [&](auto k, complex_pack<R> value)
                   QVX_INLINE { x.put((h - k) % h * 2, value, x.scale); });
}

// In single precision a line of 8, 12, 16 or more reals fills registers alone, with the reals
// 4 n to 4 n + 3. From their spectra F_j, j = 0 to 3, transforms of length 4 lead to that of x:
//
//   X[k + m N / 4] = sum over j of (-i)^(j m) w^(j k) F_j[k],   w = exp(-2 pi i / N).

// w^(j k)
template <int K, int N>
inline planar<float> turns_of_four() {
  constexpr cfloat a(constant_root(K, N)), b(constant_root(2 * K, N)), c(constant_root(3 * K, N));
  return {pack<float>{1, a.re, b.re, c.re}, pack<float>{0, a.im, b.im, c.im}};
}

// A transform of length 4, two values to a register.
template <bool Forward>
QVX_INLINE inline void transform_four(__m128& low, __m128& high) {
  const __m128 sum = low + high, difference = low - high;
  const __m128 even = _mm_movelh_ps(sum, difference);
  const __m128 odd = _mm_shuffle_ps(sum, difference, _MM_SHUFFLE(2, 3, 3, 2));
  const __m128 signs = Forward ? _mm_setr_ps(0, 0, 0, -0.0f) : _mm_setr_ps(0, 0, -0.0f, 0);
  const __m128 turned = _mm_xor_ps(odd, signs);
  low = even + turned;
  high = even - turned;
}

template <int N>
QVX_INLINE inline void to_spectrum_by_four(const real_lines<float>& x) {
  constexpr int q = N / 4;
  const auto put = [&](int k, int l, __m128 values) QVX_INLINE {
    store_lines<float>(x.to + 2 * k, x.to + 2 * l, {values * x.scale});
  };
  harmonics<q>([&](auto n) QVX_INLINE { return complex_pack<float>{load(x.from + 4 * n)}; },
               [&](auto k, harmonic<complex_pack<float>> f) QVX_INLINE {
                 const planar<float> w = turns_of_four<k, N>();
                 planar<float> turned{f.re.z, pack<float>{}};
                 if constexpr (2 * k == q) turned = {f.re.z * w.re, f.re.z * w.im};
                 if constexpr (2 * k % q != 0) turned = planar<float>{f.re.z, f.im.z} * w;
                 __m128 near = interleave_low<4>(turned.re, turned.im);
                 __m128 far = interleave_high<4>(turned.re, turned.im);
                 transform_four<true>(near, far);
                 put(k, k + q, near);
                 if constexpr (k == 0) {
                   const __m128 ends = interleave_low<4>(near, far);
                   x.put_ends(N, {interleave_low<8>(ends, ends)});
                 } else if constexpr (2 * k != q) {
                   put(2 * q - k, q - k, conj(complex_pack<float>{far}).z);
                 }
               });
}

// Backward, the values re + i im and re - i im of a pair of frequencies become re - im and re + im.
// Harmonics of these (Hartley's transform) have the results n and N / 4 - n as re - im and re + im.
template <int N>
QVX_INLINE inline void from_spectrum_by_four(const real_lines<float>& x) {
  constexpr int q = N / 4;
  complex_pack<float> f[q];
  unroll<q / 2 + 1>([&](auto k) QVX_INLINE {
    const auto get = [&](int k, int l)
                         QVX_INLINE { return load_lines(x.from + 2 * k, x.from + 2 * l); };
    __m128 near = get(k, k + q).z, far = conj(get(k ? 2 * q - k : q, q - k)).z;
    if constexpr (k == 0) {  // values 0 and N / 2 are real
      near = _mm_blend_ps(near, _mm_load_ss(x.from), 0b0011);
      far = _mm_blend_ps(far, _mm_load_ss(x.from + (x.perm ? 1 : N)), 0b0011);
    }
    transform_four<false>(near, far);
    const pack<float> re = even_places(near, far), im = odd_places(near, far);
    const planar<float> w = turns_of_four<k, N>();
    if constexpr (k == 0) {
      f[0] = {re};
    } else {
      const pack<float> real = re * w.re + im * w.im, imaginary = im * w.re - re * w.im;
      if constexpr (2 * k == q) {
        f[k] = {real};
      } else {
        f[k] = {real - imaginary};
        f[q - k] = {real + imaginary};
      }
    }
  });
  const auto put = [&](int n, __m128 values) QVX_INLINE { store(x.to + 4 * n, values * x.scale); };
  harmonics<q>([&](auto k) QVX_INLINE { return f[k]; },
               [&](auto n, harmonic<complex_pack<float>> z) QVX_INLINE {
                 if constexpr (2 * n % q == 0) {
                   put(n, z.re.z);
                 } else {
                   put(n, z.re.z - z.im.z);
                   put(q - n, z.re.z + z.im.z);
                 }
               });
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

// Short odd lengths and primes by definition. A cosine and a sine share a register, so the sums of
//
//   re X[k] = x[0] + sum of (x[n] + x[N-n]) c,   im X[k] = sum of (x[n] - x[N-n]) s,
//
// over n up to N / 2, with c + i s = exp(-2 pi i k n / N), cost half of those above.
constexpr bool is_direct(int length) {
  return length > 3 && length < 32 && (length <= 13 || first_factor(length) == 1);
}

template <int N, int K, class R>
QVX_INLINE inline complex_pack<R> direct_sum(complex_pack<R> first,
                                             const complex_pack<R> (&x)[N / 2]) {
  unroll<N / 2>([&](auto i) QVX_INLINE {
    constexpr cdouble w = constant_root(K * (i + 1), N);
    first = first + complex_pack<R>{x[i].z * repeated<complex<R>>(R(w.re), R(w.im))};
  });
  return first;
}

template <int N, class R>
QVX_INLINE inline void to_spectrum_directly(const real_lines<R>& x) {
  const complex_pack<R> first = x.get_real(0);
  complex_pack<R> pairs[N / 2], total = first;
  unroll<N / 2>([&](auto i) QVX_INLINE {
    const complex_pack<R> a = x.get_real(i + 1), b = x.get_real(N - 1 - i);
    pairs[i] = real_parts(a, a) + conj(real_parts(b, b));
    total = total + pairs[i];
  });
  if (x.perm)
    x.put_real(0, total);
  else
    x.put(0, without_imaginary(total), x.scale);
  unroll<N / 2>([&](auto i) QVX_INLINE {
    constexpr int k = i + 1;
    x.put(2 * k - x.perm, direct_sum<N, k>(first, pairs), x.scale);
  });
}
template <int N, class R>
QVX_INLINE inline void from_spectrum_directly(const real_lines<R>& x) {
  const complex_pack<R> first = x.get_real(0);
  complex_pack<R> values[N / 2], total = first;
  unroll<N / 2>([&](auto i) QVX_INLINE {
    const complex_pack<R> value = x.get(2 * i + 2 - x.perm);
    values[i] = value + value;
    total = total + values[i];
  });
  x.put_real(0, total);
  unroll<N / 2>([&](auto i) QVX_INLINE {
    constexpr int n = i + 1;
    const complex_pack<R> sums = direct_sum<N, n>(first, values), exchanged{qvx::exchanged(sums.z)};
    x.put_real(n, sums + exchanged);
    x.put_real(N - n, sums - exchanged);
  });
}

template <int N, bool Forward, class R>
void run_real_codelet(const R* from, i64 distance, R* to, i64 to_distance, i64 count, bool perm,
                      R scale) {
  constexpr bool by_four = sizeof(R) == 4 && N % 4 == 0 && N > 4;
  constexpr int lines = by_four ? 1 : width<complex<R>>;
  for (; count > 0; count -= lines, from += lines * distance, to += lines * to_distance) {
    const bool two = lines == 2 && count > 1;  // or a line fills the register alone
    const real_lines<R> x{from, two ? from + distance : from,
                          to,   two ? to + to_distance : to,
                          perm, repeated<R>(scale)};
    if constexpr (by_four)
      Forward ? to_spectrum_by_four<N>(x) : from_spectrum_by_four<N>(x);
    else if constexpr (N % 2 && is_direct(N))
      Forward ? to_spectrum_directly<N>(x) : from_spectrum_directly<N>(x);
    else if constexpr (N % 2)
      Forward ? to_odd_spectrum<N>(x) : from_odd_spectrum<N>(x);
    else
      Forward ? to_spectrum<N>(x) : from_spectrum<N>(x);
  }
}

template <int N, bool Forward, class R>
constexpr real_codelet<R>* real_codelet_or_null() {
  constexpr bool usual = N <= 144 && (N % 10 == 0 || N % 12 == 0 || N % 16 == 0);
  constexpr bool by_four = sizeof(R) == 4 && (N == 240 || N == 256);
  if constexpr (N <= 64 || usual || by_four)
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
