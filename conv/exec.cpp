// Executions: unpacks a task, checks it and calls what computes it.
#include "common/export.h"
#include "conv/compute.h"
#include "qvx/complex.h"
#include "qvx/conv_core.h"

namespace qvx::conv {
namespace {

// A missing vector of lengths counts as zeros, which the checks refuse. Without strides an array is
// dense.
shape unpack(i32 rank, const i32* length, const i32* stride) {
  shape s = {rank, {}, {}};
  if (length) std::copy_n(length, rank, s.length);
  if (!stride) return dense(s);
  std::copy_n(stride, rank, s.stride);
  return s;
}

geometry unpack(const conv_task& task, const i32* x_stride, const i32* y_stride,
                const i32* z_stride) {
  geometry g = {task.kind == convolve,
                unpack(task.rank, task.x_shape, x_stride),
                unpack(task.rank, task.y_shape, y_stride),
                unpack(task.rank, task.z_shape, z_stride),
                {},
                {}};
  for (int d = 0; d < task.rank; d++) {
    // Of the kinds that are neither, all correlate, but from 0 on.
    g.start[d] = task.start ? task.start[d] : task.kind == correlate ? 1 - g.x.length[d] : 0;
    g.step[d] = task.decimation ? task.decimation[d] : 1;
  }
  return g;
}

// The first fault decides. A line has its lengths checked along with its arrays, other tasks have
// theirs dimension by dimension.
i32 check(const geometry& g, const void* x, const void* y, const void* z) {
  const bool line = g.x.rank == 1;
  if (!x) return no_x;
  if (line && g.x.length[0] < 1) return bad_x_shape;
  if (!y) return no_y;
  if (line && g.y.length[0] < 1) return bad_y_shape;
  if (!z) return no_z;
  for (int d = 0; d < g.x.rank; d++) {
    const i64 nx = g.x.length[d], ny = g.y.length[d], nz = g.z.length[d];
    if (nx < 1) return bad_x_shape;
    if (ny < 1) return bad_y_shape;
    if (nz < 1) return bad_z_shape;
    if (g.z.stride[d] == 0) return bad_z_stride;
    const i64 first = g.convolution ? 0 : 1 - nx, last = first + nx + ny - 2;
    if (g.start[d] < first || g.start[d] > last) return bad_start;
    if (g.step[d] < 1 || g.start[d] + (nz - 1) * g.step[d] > last) return bad_decimation;
  }
  return success;
}

i32 run(task_record& task, const void* x, const i32* x_stride, const void* y, const i32* y_stride,
        void* z, const i32* z_stride) {
  const bool single_data = task.data_precision == single;
  const bool single_sums = task.internal_precision == single;
  if (task.rank == 1 && !single_data && single_sums) return unsupported_precision;
  if (task.rank < 1 || task.rank > most_dimensions) return bad_rank;
  const geometry g = unpack(task, x_stride, y_stride, z_stride);
  if (const i32 fault = check(g, x, y, z)) return fault;
  if (task.domain == complex_data)
    return !single_data  ? compute<cdouble, cdouble>(g, task.mode, x, y, z, task.plans)
           : single_sums ? compute<cfloat, cfloat>(g, task.mode, x, y, z, task.plans)
                         : compute<cfloat, cdouble>(g, task.mode, x, y, z, task.plans);
  return !single_data  ? compute<double, double>(g, task.mode, x, y, z, task.plans)
         : single_sums ? compute<float, float>(g, task.mode, x, y, z, task.plans)
                       : compute<float, double>(g, task.mode, x, y, z, task.plans);
}

i32 exec(conv_task* task, const void* x, const i32* x_stride, const void* y, const i32* y_stride,
         void* z, const i32* z_stride) {
  if (!task) return null_argument;
  if (task->status) return task->status;
  task->committed = 1;
  return task->status =
             run(static_cast<task_record&>(*task), x, x_stride, y, y_stride, z, z_stride);
}

i32 execx(conv_task* task, const void* y, const i32* y_stride, void* z, const i32* z_stride) {
  if (!task) return null_argument;
  return exec(task, task->x_data, task->x_stride, y, y_stride, z, z_stride);
}

// An exported name can't be a jump to another library, but it can be one to a function that calls
// it.
template <auto Routine, class... A>
i32 handed_on(A... arguments) {
  return Routine(arguments...);
}

}  // namespace

QVX_EXPORT(qvx_conv_tq9_exec, signature::exec, exec)
QVX_EXPORT(qvx_conv_tq9_execx, signature::execx, execx)

#define HAND_ON(name, routine) \
  QVX_EXPORT(qvx_conv_tq9_##name, signature::routine, handed_on<&qvx_conv_##routine>)
HAND_ON(NewTask, newtask)
HAND_ON(NewTaskX, newtaskx)
HAND_ON(EditTask, edittask)
HAND_ON(CopyTask, copytask)
HAND_ON(DeleteTask, deletetask)
HAND_ON(Exec, exec)
HAND_ON(ExecX, execx)

}  // namespace qvx::conv
