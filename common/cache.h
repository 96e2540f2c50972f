// The processor's first cache.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "common/integers.h"

namespace qvx {

// How many values stay there that lie so many bytes apart: 8 at whole pages, twice as many at half
// the distance, and so on. A power of two.
inline i64 cached_at(i64 distance) {
  return 8 << (12 - std::min(std::countr_zero(std::uint64_t(distance)), 12));
}

}  // namespace qvx
