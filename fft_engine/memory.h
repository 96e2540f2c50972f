// Tables that live as long as the spec that owns them.
#pragma once

#include <limits>

#include "common/memory.h"

namespace qvx::fft {

// Blocks are 64-byte aligned, whatever is asked for.
struct spec_memory {
  static void* take(std::uint64_t bytes, std::int32_t) {
    constexpr std::uint64_t most = std::numeric_limits<std::int32_t>::max();
    return bytes <= most ? qvx_dft_wvrMalloc(std::int32_t(bytes)) : nullptr;
  }
  static void give_back(void* block) { qvx_dft_wvrFree(block); }
};

template <class T>
using table = buffer<T, spec_memory>;

}  // namespace qvx::fft
