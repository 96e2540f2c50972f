// Arrays of zeros.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "common/integers.h"

namespace qvx {

template <class T>
void clear(T* x, i64 count) {
  // For few values a call would cost more than the stores. A call for many would write past the
  // caches, and whoever needs the array next would wait for the memory.
  constexpr i64 few = 512 / sizeof(T), most = (64 << 10) / sizeof(T);
  if (count <= few) return void(std::fill_n(x, count, T(0)));
  for (i64 i = 0; i < count; i += most)
    std::memset(static_cast<void*>(x + i), 0, std::size_t(std::min(most, count - i)) * sizeof(T));
}

}  // namespace qvx
