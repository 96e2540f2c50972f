// Whole real transforms of neighbouring columns: a register holds the same value of several ones.
#pragma once

#include <array>

#include "common/integers.h"

namespace qvx::fft {

inline constexpr int longest_real_column_codelet = 64;

// Reals and their half spectra, which don't overlap. Steps from row to row count reals. There must
// be as many columns as fill a register.
template <class R>
using real_column_codelet = void(const R* from, i64 row, R* to, i64 to_row, i64 columns, R scale);

// By direction (1 is forward) and length.
template <class R>
struct real_column_codelets {
  static const std::array<real_column_codelet<R>*, longest_real_column_codelet + 1> list[2];
};

}  // namespace qvx::fft
