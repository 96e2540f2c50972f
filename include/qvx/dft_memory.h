// The core's memory for transforms: 64-byte aligned blocks. Sizes are signed 32-bit numbers here; a
// refused request gives null.
#pragma once

#include "qvx/core.h"

extern "C" {
QVX_CORE_API void* qvx_dft_wvrMalloc(std::int32_t bytes);
QVX_CORE_API void qvx_dft_wvrFree(void* block);
}
