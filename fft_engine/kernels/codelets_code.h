// The code of the codelets. It takes a while to compile, so several files share the work.
#pragma once

#include <algorithm>

#include "common/cache.h"
#include "fft_engine/kernels/codelets.h"
#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {

// In single precision a register holds the same value of two lines. Those of neighbours lie
// together.
template <int N, bool Scaled, bool Neighbours, class R>
void run_codelet(const R* from, i64 stride, i64 distance, R* to, i64 to_stride, i64 to_distance,
                 i64 count, bool forward, R scale) {
  constexpr int lines = width<complex<R>>, size = sizeof(R);
  const pack<R> factor = repeated<R>(scale);
  // The backward transform has the results of the forward one in opposite order, but for the first.
  const i64 end = forward ? 0 : N * to_stride;
  legs<N> leg(size * stride), to_leg(size * (forward ? to_stride : -to_stride));
  for (; count > 0; count -= lines, from += lines * distance, to += lines * to_distance) {
    if (count < lines) distance = to_distance = 0;  // the last line fills the register alone
    const i64 next = size * distance, to_next = size * to_distance;
    const auto values = leg.from(from), results = to_leg.from(to + end);
    small_dft<N>(
        [&](auto n) QVX_INLINE -> complex_pack<R> {
          const char* const place = leg.template at<n>(values);
          if constexpr (Neighbours) return {load(reinterpret_cast<const complex<R>*>(place))};
          return load_lines(reinterpret_cast<const R*>(place),
                            reinterpret_cast<const R*>(place + next));
        },
        [&](auto k, complex_pack<R> x) QVX_INLINE {
          char* const place = k ? to_leg.template at<k>(results) : reinterpret_cast<char*>(to);
          if (Scaled) x.z = x.z * factor;
          if constexpr (Neighbours)
            store(reinterpret_cast<complex<R>*>(place), x.z);
          else
            store_lines(reinterpret_cast<R*>(place), reinterpret_cast<R*>(place + to_next), x);
        });
  }
}

// Lines of neighbours go in pairs, but for the last of an odd number.
template <int N, bool Scaled, class R>
void run_neighbours(const R* from, i64 stride, R* to, i64 to_stride, i64 count, bool forward,
                    R scale) {
  const i64 pairs = count / 2 * 2;
  run_codelet<N, Scaled, true, R>(from, stride, 2, to, to_stride, 2, pairs, forward, scale);
  if (count > pairs)
    run_codelet<N, Scaled, false, R>(from + 2 * pairs, stride, 0, to + 2 * pairs, to_stride, 0, 1,
                                     forward, scale);
}

// The processor reads so far ahead of a few points that lines whole pages apart leave the first
// cache before their results are stored. A call for each register holds it back.
template <class R>
__attribute__((noinline)) void run_one_by_one(codelet<R>* run, const R* from, i64 stride,
                                              i64 distance, R* to, i64 to_stride, i64 to_distance,
                                              i64 count, bool forward, R scale) {
  constexpr i64 lines = width<complex<R>>;
  for (; count > 0; count -= lines, from += lines * distance, to += lines * to_distance)
    run(from, stride, distance, to, to_stride, to_distance, std::min(count, lines), forward, scale);
}

template <int N, class R>
void run_codelet(const R* from, i64 stride, i64 distance, R* to, i64 to_stride, i64 to_distance,
                 i64 count, bool forward, R scale) {
  constexpr bool usual = is_usual(N);
  const bool scaled = !usual || scale != 1;
  if constexpr (usual && sizeof(R) == 4)
    if (distance == 2 && to_distance == 2) {
      const auto run = scaled ? run_neighbours<N, true, R> : run_neighbours<N, false, R>;
      return run(from, stride, to, to_stride, count, forward, scale);
    }
  const auto run = scaled ? run_codelet<N, true, false, R> : run_codelet<N, !usual, false, R>;
  constexpr i64 size = sizeof(R);
  if (N <= 5 && count > 16 &&
      (are_pages_apart(distance * size) || are_pages_apart(to_distance * size)))
    return run_one_by_one(run, from, stride, distance, to, to_stride, to_distance, count, forward,
                          scale);
  run(from, stride, distance, to, to_stride, to_distance, count, forward, scale);
}

template <int N, class R>
constexpr codelet<R>* codelet_or_null() {
  if constexpr (sizeof(R) == 8 || N % 2 || N <= 32 || N == 64)
    return &run_codelet<N, R>;
  else
    return nullptr;
}

template <class R, int First, int Last>
constexpr auto codelets_between = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{codelet_or_null<First + I, R>()...};
}
(std::make_integer_sequence<int, Last - First + 1>{});

template <class R, int First, int Last>
const std::array<codelet<R>*, Last - First + 1> codelets<R, First, Last>::list =
    codelets_between<R, First, Last>;

}  // namespace qvx::fft
