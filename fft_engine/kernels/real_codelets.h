// Whole real transforms of lengths up to 64 and of usual ones up to 256, many lines in one call, as
// codelets.h has them for complex data.
//
// Source and destination are the same lines or don't overlap.
#pragma once

#include <array>

#include "common/integers.h"

namespace qvx::fft {

inline constexpr int longest_real_codelet = 256;

// Neighbouring reals and their spectra: half spectra, or packed with the real value n / 2 in place
// of the imaginary part of value 0 (`perm`). A result has the same bits however many lines a call
// brings.
template <class R>
using real_codelet = void(const R* from, i64 distance, R* to, i64 to_distance, i64 count, bool perm,
                          R scale);

// By direction (1 is forward) and length.
template <class R, int First, int Last>
struct real_codelets {
  static const std::array<real_codelet<R>*, Last - First + 1> list[2];
};

// For lines of this length, or null.
template <class R>
real_codelet<R>* real_codelet_of(i64 length, bool forward) {
  const auto n = std::size_t(length);
  if (n <= 32) return real_codelets<R, 1, 32>::list[forward][n - 1];
  if (n <= 64) return real_codelets<R, 33, 64>::list[forward][n - 33];
  return n <= longest_real_codelet ? real_codelets<R, 65, 256>::list[forward][n - 65] : nullptr;
}

}  // namespace qvx::fft
