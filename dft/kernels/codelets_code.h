// The code of the codelets. Each precision is compiled in a file of its own: it takes a while.
#pragma once

#include <algorithm>

#include "dft/kernels/codelets.h"
#include "dft/kernels/legs.h"
#include "dft/kernels/packed.h"
#include "dft/kernels/small_dft.h"

namespace qvx {

// A register holds a complex value of one line or, in single precision, the same one of two lines,
// `next` bytes apart: 8 when they are neighbours.
template <bool Neighbours, class R>
QVX_INLINE inline packed<R> load_lines(const char* place, std::int64_t next) {
  const auto* const value = reinterpret_cast<const complex<R>*>(place);
  if constexpr (sizeof(R) == 8 || Neighbours)
    return {load(value)};
  else
    return {_mm_loadh_pi(load<1>(value), reinterpret_cast<const __m64*>(place + next))};
}
template <bool Neighbours, class R>
QVX_INLINE inline void store_lines(char* place, std::int64_t next, packed<R> x) {
  auto* const value = reinterpret_cast<complex<R>*>(place);
  if constexpr (sizeof(R) == 8 || Neighbours) {
    store(value, x.z);
  } else {
    store<1>(value, x.z);
    _mm_storeh_pi(reinterpret_cast<__m64*>(place + next), x.z);
  }
}

template <int N, bool Scaled, bool Neighbours, class R>
void run_codelet(const R* from, std::int64_t stride, std::int64_t distance, R* to,
                 std::int64_t to_stride, std::int64_t to_distance, std::int64_t count, bool forward,
                 R scale) {
  constexpr int lines = width<complex<R>>, size = sizeof(R);
  const pack<R> factor = repeated<R>(scale);
  // The backward transform has the results of the forward one in opposite order, but for the first.
  const std::int64_t end = forward ? 0 : N * to_stride;
  legs<N> leg(size * stride), to_leg(size * (forward ? to_stride : -to_stride));
  for (; count > 0; count -= lines, from += lines * distance, to += lines * to_distance) {
    if (count < lines) distance = to_distance = 0;  // the last line fills the register alone
    const std::int64_t next = size * distance, to_next = size * to_distance;
    const auto values = leg.from(from), results = to_leg.from(to + end);
    small_dft<N>(
        [&](auto n)
            QVX_INLINE { return load_lines<Neighbours, R>(leg.template at<n>(values), next); },
        [&](auto k, packed<R> x) QVX_INLINE {
          char* const place = k ? to_leg.template at<k>(results) : reinterpret_cast<char*>(to);
          store_lines<Neighbours, R>(place, to_next, {Scaled ? x.z * factor : x.z});
        });
  }
}

// The usual lengths have code without the factor, and for neighbours.
template <int N, class R>
void run_codelet(const R* from, std::int64_t stride, std::int64_t distance, R* to,
                 std::int64_t to_stride, std::int64_t to_distance, std::int64_t count, bool forward,
                 R scale) {
  constexpr bool usual = N <= 32 || N == 64, two = usual && sizeof(R) == 4;
  if (two && distance == 2 && to_distance == 2) {
    (scale == 1 ? run_codelet<N, !two, two, R>
                : run_codelet<N, true, two, R>)(from, stride, 2, to, to_stride, 2, count / 2 * 2,
                                                forward, scale);
    from += count / 2 * 4;
    to += count / 2 * 4;
    count %= 2;
  }
  (usual && scale == 1 ? run_codelet<N, !usual, false, R>
                       : run_codelet<N, true, false, R>)(from, stride, distance, to, to_stride,
                                                         to_distance, count, forward, scale);
}

// In single precision a register would be half empty. So it takes the even and the odd values of
// the line. With their transforms E and O, result k is E[k] + w^k O[k] and, N / 2 further,
// E[k] - w^k O[k].
template <int N>
void run_halves(const cfloat* from, cfloat* to, bool forward, float scale) {
  constexpr int h = N / 2;
  alignas(16) cfloat halves[N];  // E[0] O[0] E[1] O[1] ...
  cfloat* const end = forward ? halves : halves + N;
  std::int64_t step = forward ? 16 : -16;
  asm("" : "+r"(step));  // or the compiler keeps two addresses for each k
  small_dft<h>([&](auto n) QVX_INLINE { return packed<float>{load(from + 2 * n)}; },
               [&](auto k, packed<float> x) QVX_INLINE {
                 char* const place = reinterpret_cast<char*>(k ? end : halves) + k * step;
                 store(reinterpret_cast<cfloat*>(place), x.z * scale);
               });
  const __m128 sign = _mm_set1_ps(forward ? 0.0f : -0.0f);
  unroll<(h + 1) / 2>([&](auto i) QVX_INLINE {
    constexpr int k = std::min(2 * i, h - 2);  // if h is odd, the last two overlap those before
    constexpr cfloat w(constant_root(k, N)), v(constant_root(k + 1, N));
    const __m128 a = load(halves + 2 * k), b = load(halves + 2 * k + 2);
    const __m128 even = _mm_movelh_ps(a, b), odd = _mm_movehl_ps(b, a);
    const __m128 turned = odd * _mm_setr_ps(w.re, w.re, v.re, v.re) +
                          exchanged(odd) * _mm_xor_ps(sign, _mm_setr_ps(-w.im, w.im, -v.im, v.im));
    store(to + k, even + turned);
    store(to + k + h, even - turned);
  });
}

template <int N, class R>
void run_row(const complex<R>* from, complex<R>* to, bool forward, R scale) {
  if constexpr (sizeof(R) == 4 && N % 2 == 0 && N > 2)
    run_halves<N>(from, to, forward, scale);
  else
    run_codelet<N>(&from->re, 2, 0, &to->re, 2, 0, 1, forward, scale);
}

template <class R>
constexpr auto line_codelets = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array<codelet<R>*, longest_codelet + 1>{nullptr, &run_codelet<I + 1, R>...};
}
(std::make_integer_sequence<int, longest_codelet>{});

template <class R>
constexpr auto row_codelets = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array<row_codelet<R>*, longest_codelet + 1>{nullptr, &run_row<I + 1, R>...};
}
(std::make_integer_sequence<int, longest_codelet>{});

template <class R>
const std::array<codelet<R>*, longest_codelet + 1> codelets<R>::lines = line_codelets<R>;
template <class R>
const std::array<row_codelet<R>*, longest_codelet + 1> codelets<R>::rows = row_codelets<R>;

}  // namespace qvx
