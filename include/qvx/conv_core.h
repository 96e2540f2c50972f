// What convolution tasks call in the core.
#pragma once

#include "qvx/api.h"
#include "qvx/conv.h"

extern "C" {

// Calls slice(i, count, record) for i = 0 ... count - 1, possibly on several threads at once, and
// returns when all are done. The core chooses the count, at least 1.
QVX_CORE_API std::int32_t qvx_conv_do_parallel(void (*slice)(std::int32_t, std::int32_t, void*),
                                               void* record);

// The core's own task interface.
QVX_CORE_API qvx::signature::newtask qvx_conv_newtask;
QVX_CORE_API qvx::signature::newtaskx qvx_conv_newtaskx;
QVX_CORE_API qvx::signature::edittask qvx_conv_edittask;
QVX_CORE_API qvx::signature::copytask qvx_conv_copytask;
QVX_CORE_API qvx::signature::deletetask qvx_conv_deletetask;
QVX_CORE_API qvx::signature::exec qvx_conv_exec;
QVX_CORE_API qvx::signature::execx qvx_conv_execx;
}
