// Single rows of a few neighbouring values. Here the steps and counts that a codelet takes would
// cost as much as the transform.
#pragma once

#include <array>

#include "qvx/complex.h"

namespace qvx::fft {

inline constexpr int longest_short_row = 16;

// Source and destination are the same or don't overlap.
template <class R>
using short_row = void(const complex<R>* from, complex<R>* to, R scale);

// By direction (1 is forward), whether there is a scale other than one, and length.
template <class R>
struct short_rows {
  static const std::array<short_row<R>*, longest_short_row + 1> list[2][2];
};

}  // namespace qvx::fft
