// Whole transforms of lengths up to 64, each in one straight run of code: a line stays in registers
// from its first load to its last store.
//
// Source and destination are the same lines or don't overlap.
#pragma once

#include <array>
#include <cstdint>

#include "qvx/complex.h"

namespace qvx {

inline constexpr int longest_codelet = 64;

// Lines of complex values anywhere, as long as both parts of a value are neighbours. Steps count
// reals. A result has the same bits however many lines a call brings.
template <class R>
using codelet = void(const R* from, std::int64_t stride, std::int64_t distance, R* to,
                     std::int64_t to_stride, std::int64_t to_distance, std::int64_t count,
                     bool forward, R scale);

// One line of neighbouring values.
template <class R>
using row_codelet = void(const complex<R>* from, complex<R>* to, bool forward, R scale);

// By length.
template <class R>
struct codelets {
  static const std::array<codelet<R>*, longest_codelet + 1> lines;
  static const std::array<row_codelet<R>*, longest_codelet + 1> rows;
};
extern template struct codelets<float>;
extern template struct codelets<double>;

}  // namespace qvx
