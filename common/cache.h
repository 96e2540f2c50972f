// The caches that the kernels' choices count on: those of the processor that they were measured on,
// an AMD EPYC of family 26.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "common/integers.h"

namespace qvx {

// Bytes that a core has to itself, and in the last cache, which it shares with others.
inline constexpr i64 own_cache = 1 << 20, last_cache = 32 << 20;

// How many values stay in the first cache that lie so many bytes apart: 8 at whole pages, twice as
// many at half the distance, and so on. A power of two.
inline i64 cached_at(i64 distance) {
  return 8 << (12 - std::min(std::countr_zero(std::uint64_t(distance)), 12));
}

// Whether values so many bytes apart have the fewest places there.
inline bool are_pages_apart(i64 distance) {
  return distance % 4096 == 0;
}

}  // namespace qvx
