// Whole transforms of lengths up to 64, each in one straight run of code: a line stays in registers
// from its first load to its last store.
//
// Source and destination are the same lines or don't overlap.
#pragma once

#include <array>
#include <cstdint>

#include "common/unroll.h"
#include "qvx/complex.h"

namespace qvx::fft {

inline constexpr int longest_codelet = 64;

// Lines of complex values anywhere, as long as both parts of a value are neighbours. Steps count
// reals. A result has the same bits however many lines a call brings.
template <class R>
using codelet = void(const R* from, std::int64_t stride, std::int64_t distance, R* to,
                     std::int64_t to_stride, std::int64_t to_distance, std::int64_t count,
                     bool forward, R scale);

// By length. In single precision the even lengths above 32 have none, but for 64.
template <class R, int First, int Last>
struct codelets {
  static const std::array<codelet<R>*, Last - First + 1> list;
};

// For lines of this length, or null.
template <class R>
codelet<R>* codelet_of(std::int64_t length) {
  const auto n = std::size_t(length);
  if (n <= 32) return codelets<R, 1, 32>::list[n - 1];
  if (n <= 48) return codelets<R, 33, 48>::list[n - 33];
  return n <= longest_codelet ? codelets<R, 49, longest_codelet>::list[n - 49] : nullptr;
}

// In single precision a line that is alone would leave registers half empty. Even lengths from 4 on
// have codelets for such a line, by whether its values are neighbours (1) and by length.
using row_codelet = void(const cfloat* from, std::int64_t stride, cfloat* to,
                         std::int64_t to_stride, bool forward, float scale);
extern const std::array<row_codelet*, longest_codelet + 1> row_codelets[2];

// One line of any length up to 64. Steps count complex values.
template <class R>
QVX_INLINE inline void run_row_codelet(std::int64_t length, const complex<R>* from,
                                       std::int64_t stride, complex<R>* to, std::int64_t to_stride,
                                       bool forward, R scale) {
  if constexpr (sizeof(R) == 4)
    if (const auto codelet = row_codelets[stride == 1 && to_stride == 1][std::size_t(length)])
      return codelet(from, stride, to, to_stride, forward, scale);
  codelet_of<R>(length)(&from->re, 2 * stride, 0, &to->re, 2 * to_stride, 0, 1, forward, scale);
}

}  // namespace qvx::fft
