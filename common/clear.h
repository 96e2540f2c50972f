// Arrays of zeros.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "common/integers.h"

namespace qvx {

// In parts, since a call for many values would write past the caches, and whoever needs the array
// next would wait for the memory.
template <class T>
void clear(T* x, i64 count) {
  constexpr i64 most = (64 << 10) / sizeof(T);
  for (; count > 0; x += most, count -= most)
    std::memset(static_cast<void*>(x), 0, std::size_t(std::min(most, count)) * sizeof(T));
}

// For arrays that may be short: there the call alone would cost more than the stores.
template <class T>
void clear_short(T* x, i64 count) {
  if (count > 16) return clear(x, count);
  for (i64 i = 0; i < count; i++) {
    x[i] = T(0);
    asm volatile("");  // or the compiler takes the instruction for long fills, slow to start
  }
}

}  // namespace qvx
