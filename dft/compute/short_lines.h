// Short lines of reals, many in one call: each stays in registers from its first load to its last
// store.
//
// Source and destination are the same lines or don't overlap. A result has the same bits however
// many lines a call brings.
#pragma once

#include <array>
#include <cstdint>

namespace qvx::dft {

inline constexpr int longest_short = 16;
inline constexpr int longest_short_real = 32;

// Neighbouring reals and their spectra: half spectra, or packed in the layout `perm`.
template <class R>
using short_real_lines = void(const R* from, std::int64_t distance, R* to, std::int64_t to_distance,
                              std::int64_t count, bool perm, R scale);

// The routines by direction (1 is forward) and length. Odd lengths above
// `longest_short` have none.
template <class R>
struct short_dft {
  static const std::array<short_real_lines<R>*, longest_short_real + 1> real[2];
};
extern template struct short_dft<float>;
extern template struct short_dft<double>;

}  // namespace qvx::dft
