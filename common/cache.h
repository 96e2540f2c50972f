// The caches that the kernels' choices count on: those of the processor that they were measured on,
// an AMD EPYC of family 26.
#pragma once

#include <xmmintrin.h>

#include <algorithm>
#include <bit>
#include <cstdint>

#include "common/integers.h"
#include "common/unroll.h"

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

// Has neighbouring bytes come to the first cache. It must be inlined: to the compiler it has no
// effect, so a call would be dropped. Unrolled, it asks faster than the processor takes note.
QVX_INLINE inline void fetch(const void* first, i64 bytes) {
  for (i64 i = 0; i < bytes; i += 64)
    _mm_prefetch(static_cast<const char*>(first) + i, _MM_HINT_T0);
}

// The same for rows that lie `distance` bytes apart.
QVX_INLINE inline void fetch_rows(const char* first, i64 distance, int count, i64 bytes) {
  for (int i = 0; i < count; i++) fetch(first + i * distance, bytes);
}

}  // namespace qvx
