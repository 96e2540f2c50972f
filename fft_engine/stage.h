// One stage of many transforms side by side: takes one factor out of their length.
#pragma once

#include <cstdint>

#include "dft/kernels/planar.h"

namespace qvx {

// How values lie in memory, a vector of neighbouring transforms at a time.
enum class form {
  planar,       // planar<R>, 16-byte aligned
  interleaved,  // complex numbers as callers have them
  transposed,   // planar; the lanes become rows and the results of one transform the lanes
  rotated,      // interleaved, after a product with a table that is laid out like the results
};

// Value k of transform (i, j) lies at data + i * outer + j * inner + k * leg, in bytes. Interleaved
// values are conjugated by `re` and `im` on their way in (sign bits) and scaled on their way out.
template <class R>
struct places {
  char* data;
  std::int64_t outer, inner, leg;
  pack<R> re = {}, im = {};
};

// Twiddles: for planar results the same for a vector, factor - 1 for each i; for transposed ones
// each lane has its own; for rotated ones the table.
template <class R>
using stage_routine = void(const places<R>& from, const places<R>& to, std::int64_t outer,
                           std::int64_t inner, const planar<R>* twiddles);

inline constexpr int largest_kernel = 16;

template <class R>
stage_routine<R>* stage_kernel(form from, form to, int factor);

}  // namespace qvx
