// The services of the core library that the kernels call.
#pragma once

#include <cstdint>

#include "qvx/api.h"

extern "C" {

// Memory. A refused request gives null. Blocks go back through the routine of their own pair.
QVX_CORE_API void* qvx_serv_allocate(std::uint64_t bytes, std::int32_t alignment);
QVX_CORE_API void qvx_serv_deallocate(void* block);
QVX_CORE_API void* qvx_serv_malloc(std::uint64_t bytes, std::int32_t alignment);
QVX_CORE_API void* qvx_serv_calloc(std::uint64_t count, std::uint64_t size, std::int32_t alignment);
QVX_CORE_API void qvx_serv_free(void* block);
// For transforms, in blocks that are 64-byte aligned.
QVX_CORE_API void* qvx_dft_wvrMalloc(std::int32_t bytes);
QVX_CORE_API void qvx_dft_wvrFree(void* block);

// The processor. Of the cache record the kernels read two words: whether the size is known, and the
// size in bytes.
struct qvx_cache_record {
  std::int32_t available;
  std::int32_t reserved[2];
  std::int32_t size;
  std::int32_t more[2];
};
static_assert(sizeof(qvx_cache_record) == 24);
QVX_CORE_API void qvx_serv_cache_info(qvx_cache_record* record);
QVX_CORE_API std::int32_t qvx_serv_get_cache_size(std::int32_t);
QVX_CORE_API std::int32_t qvx_serv_get_microarchitecture();

// Messages about a routine, whose name has `length` letters. The first gives non-zero, after a
// warning, for a null block.
QVX_CORE_API std::int32_t qvx_serv_check_ptr_and_warn(const void* block, const char* routine,
                                                      std::int32_t length);
QVX_CORE_API void qvx_serv_xerbla(const char* routine, const std::int64_t* argument,
                                  std::int32_t length);

// The message catalogue. A message's values fill its gaps in order: texts by address, floating
// numbers as double. Its text lasts until the next call. The other two write on the screen, one a
// formatted text, the other (with 1 as its first argument) a message.
QVX_CORE_API const char* qvx_serv_get_msg(std::int32_t number, std::int32_t count, ...);
QVX_CORE_API std::int32_t qvx_serv_printf_s(const char* format, ...);
QVX_CORE_API std::int32_t qvx_serv_print(std::int32_t, std::int32_t number, std::int32_t count,
                                         ...);

// The core's version as text, cut to `size`.
QVX_CORE_API std::int32_t qvx_serv_get_version_string_c(char* text, std::int32_t size);
}
