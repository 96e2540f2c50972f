// Whole real transforms of lines wherever they lie, several side by side: a register holds the same
// value of each. Neighbouring values alone have real_codelets.h.
#pragma once

#include <array>

#include "common/integers.h"

namespace qvx::fft {

inline constexpr int longest_real_line_codelet = 64;

// Lines of reals anywhere, and their half spectra or packed ones (`perm`), whose values have both
// parts side by side. Steps count reals. Source and destination are the same lines or don't
// overlap. A result has the same bits however many lines a call brings.
template <class R>
using real_line_codelet = void(const R* from, i64 stride, i64 distance, R* to, i64 to_stride,
                               i64 to_distance, i64 count, bool perm, R scale);

// By length.
template <class R, bool Forward>
struct real_line_codelets {
  static const std::array<real_line_codelet<R>*, longest_real_line_codelet + 1> list;
};

// For lines of this length, or null.
template <class R>
real_line_codelet<R>* real_line_codelet_of(i64 length, bool forward) {
  if (length > longest_real_line_codelet) return nullptr;
  return (forward ? real_line_codelets<R, true>::list
                  : real_line_codelets<R, false>::list)[std::size_t(length)];
}

// Whether rows gain by it. Those of up to 4 reals and large primes have faster codelets of their
// own, and long even ones come from memory faster one after the other.
template <class R>
bool are_better_side_by_side(i64 length) {
  return length > 4 && (length <= 28 || length % 2) && length != 19 && length != 23 &&
         real_line_codelet_of<R>(length, true);
}

}  // namespace qvx::fft
