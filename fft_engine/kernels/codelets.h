// Whole transforms of lengths up to 64, each in one straight run of code: a line stays in registers
// from its first load to its last store.
//
// Source and destination are the same lines or don't overlap.
#pragma once

#include <array>

#include "common/integers.h"
#include "common/unroll.h"
#include "qvx/complex.h"

namespace qvx::fft {

inline constexpr int longest_codelet = 64;

// Lines of complex values anywhere, as long as both parts of a value are neighbours. Steps count
// reals. A result has the same bits however many lines a call brings.
template <class R>
using codelet = void(const R* from, i64 stride, i64 distance, R* to, i64 to_stride, i64 to_distance,
                     i64 count, bool forward, R scale);

// By length. In single precision the even lengths above 32 have none, but for 64.
template <class R, int First, int Last>
struct codelets {
  static const std::array<codelet<R>*, Last - First + 1> list;
};

// Usual lengths have code without the factor and, in single precision, for neighbouring lines.
constexpr bool is_usual(i64 length) {
  return length <= 16 || length == 20 || length == 24 || length == 25 || length == 30 ||
         length == 32 || length == 64;
}

// For lines of this length, or null.
template <class R>
codelet<R>* codelet_of(i64 length) {
  const auto n = std::size_t(length);
  if (n <= 32) return codelets<R, 1, 32>::list[n - 1];
  if (n <= 48) return codelets<R, 33, 48>::list[n - 33];
  return n <= longest_codelet ? codelets<R, 49, longest_codelet>::list[n - 49] : nullptr;
}

// In single precision a line that is alone would leave registers half empty. Even lengths from 18
// on (above 64 the usual ones) have codelets for such a line, by whether its values are neighbours
// (1) and by length.
inline constexpr int longest_row_codelet = 128;
using row_codelet = void(const cfloat* from, i64 stride, cfloat* to, i64 to_stride, bool forward,
                         float scale);
extern const std::array<row_codelet*, longest_row_codelet + 1> row_codelets[2];

template <class R>
bool has_row_codelet(i64 length) {
  return length <= longest_codelet ||
         (sizeof(R) == 4 && length <= longest_row_codelet && row_codelets[0][std::size_t(length)]);
}

// One line, if there is a codelet for it. Steps count complex values.
template <class R>
QVX_INLINE inline void run_row_codelet(i64 length, const complex<R>* from, i64 stride,
                                       complex<R>* to, i64 to_stride, bool forward, R scale) {
  if constexpr (sizeof(R) == 4)
    if (const auto codelet = row_codelets[stride == 1 && to_stride == 1][std::size_t(length)])
      return codelet(from, stride, to, to_stride, forward, scale);
  codelet_of<R>(length)(&from->re, 2 * stride, 0, &to->re, 2 * to_stride, 0, 1, forward, scale);
}

}  // namespace qvx::fft
