// The core's side of convolution tasks. Its task interface leads to the kernel library's.
#include <algorithm>

#include "core/core.h"
#include "qvx/conv_core.h"

using namespace qvx;
using i32 = std::int32_t;

i32 qvx_conv_do_parallel(void (*slice)(i32, i32, void*), void* record) {
  const i32 count = std::max(core::threads().most, 1);
  core::parallel_for(count, [&](int i) { slice(i, count, record); });
  return 0;
}

#define FORWARD(name, parameters, ...)                                               \
  i32 qvx_conv_##name parameters {                                                   \
    static const auto routine = core::entry<signature::name>("qvx_conv_tq9_" #name); \
    return routine(__VA_ARGS__);                                                     \
  }
FORWARD(newtask,
        (conv_task * *task, i32 kind, i32 aux_code, i32 mode, i32 domain, i32 precision, i32 rank,
         const i32* x_shape, const i32* y_shape, const i32* z_shape),
        task, kind, aux_code, mode, domain, precision, rank, x_shape, y_shape, z_shape)
FORWARD(newtaskx,
        (conv_task * *task, i32 kind, i32 aux_code, i32 mode, i32 domain, i32 precision, i32 rank,
         const i32* x_shape, const i32* y_shape, const i32* z_shape, const void* x,
         const i32* x_stride),
        task, kind, aux_code, mode, domain, precision, rank, x_shape, y_shape, z_shape, x, x_stride)
FORWARD(edittask, (conv_task * task, i32 setting, const i32* value), task, setting, value)
FORWARD(copytask, (conv_task * *copy, conv_task* source), copy, source)
FORWARD(deletetask, (conv_task * *task), task)
FORWARD(exec,
        (conv_task * task, const void* x, const i32* x_stride, const void* y, const i32* y_stride,
         void* z, const i32* z_stride),
        task, x, x_stride, y, y_stride, z, z_stride)
FORWARD(execx, (conv_task * task, const void* y, const i32* y_stride, void* z, const i32* z_stride),
        task, y, y_stride, z, z_stride)
