// Tables that live as long as the record that owns them.
#pragma once

#include <limits>

#include "common/memory.h"

namespace qvx {

// Blocks are 64-byte aligned, whatever is asked for.
struct fft_memory {
  static void* take(std::uint64_t bytes, std::int32_t) {
    constexpr std::uint64_t most = std::numeric_limits<std::int32_t>::max();
    return bytes <= most ? qvx_dft_wvrMalloc(std::int32_t(bytes)) : nullptr;
  }
  static void give_back(void* block) { qvx_dft_wvrFree(block); }
};

template <class T>
using fft_table = buffer<T, fft_memory>;

}  // namespace qvx
