// Tasks and work arrays come from the core.
#pragma once

#include "common/memory.h"

namespace qvx::conv {

struct conv_memory {
  static void* take(std::uint64_t bytes, std::int32_t alignment) {
    return qvx_serv_malloc(bytes, alignment);
  }
  static void give_back(void* block) { qvx_serv_free(block); }
};

template <class T>
using work_array = buffer<T, conv_memory>;

}  // namespace qvx::conv
