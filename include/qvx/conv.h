// Tasks that convolve or correlate arrays: the record behind them, and the routines that work on
// it.
//
// Of arrays x and y the convolution has the elements sum over i of x(i) * y(k - i), the correlation
// those of x(i) * y(k + i); nothing is conjugated. Element m of the result z is the one with the
// index k = start + m * decimation, in every dimension.
#pragma once

#include <cstdint>

namespace qvx {

struct conv_task;

namespace conv {

constexpr std::int32_t most_dimensions = 7;

enum kind : std::int32_t { convolve = 1, correlate = 2 };            // others correlate, too
enum mode : std::int32_t { automatic = 0, direct = 1, by_fft = 2 };  // others are by_fft
enum domain : std::int32_t { real_data = 1, complex_data = 2 };      // others are real
enum precision : std::int32_t { single = 1, double_ = 2 };           // others are double

// What `edit` changes; some codes up to 19 belong to settings that it doesn't change.
enum setting : std::int32_t {
  mode_setting = 3,
  aux_setting = 4,
  start_setting = 5,
  decimation_setting = 6,
  internal_precision_setting = 9,
  last_setting = 19,
};

enum status : std::int32_t {
  success = 0,
  no_task_memory = -4,
  null_argument = -5,
  unsupported_precision = -2000,
  no_memory = -2001,
  unknown_setting = -2211,
  fixed_setting = -2212,
  attachment_not_copied = -2230,
  attachment_not_released = -2240,
  bad_rank = -2301,
  bad_start = -2302,
  bad_decimation = -2303,  // or the last element of the result lies outside
  bad_x_shape = -2311,
  bad_y_shape = -2312,
  bad_z_shape = -2313,
  bad_z_stride = -2323,
  no_x = -2331,
  no_y = -2332,
  no_z = -2333,
  transform_failed = -2800,
};

// One entry for each dimension, the fastest one first.
using vector = std::int32_t[most_dimensions];

}  // namespace conv

// The vectors' pointers are null where a vector is absent and lead to the record's own copies
// where not. Once an execution has failed its status stays, and the task can only be deleted. The
// kernel library keeps things of its own behind the record.
struct conv_task {
  std::int32_t status;
  std::int32_t kind;
  std::int32_t aux_code;  // this and aux_setting are only kept for the core
  std::int32_t mode;
  std::int32_t aux_setting;
  std::int32_t *start, *decimation;
  std::int32_t domain;
  std::int32_t data_precision, internal_precision;
  std::int32_t rank;
  std::int32_t *x_shape, *y_shape, *z_shape;
  std::int32_t* x_stride;
  const void* x_data;  // the caller's, for executions without an x of their own
  conv::vector start_store, decimation_store;
  conv::vector x_shape_store, y_shape_store, z_shape_store, x_stride_store;
  std::int32_t committed;

  // What the core may attach. The routines answer 0 for success; the buffer itself goes back to the
  // core's memory after its release.
  void* internal_buffer;
  std::int32_t (*release_routine)(conv_task*, void* buffer);
  std::int32_t (*copy_routine)(conv_task* copy, void** copied_buffer, void* source_buffer);

  std::int32_t reserved[26];
};
static_assert(sizeof(conv_task) == 400);

// The routines' types, each with the names behind qvx_conv_tq9_ that have it.
namespace signature {

// newtask, NewTask; vectors may be null
using newtask = std::int32_t(conv_task** task, std::int32_t kind, std::int32_t aux_code,
                             std::int32_t mode, std::int32_t domain, std::int32_t precision,
                             std::int32_t rank, const std::int32_t* x_shape,
                             const std::int32_t* y_shape, const std::int32_t* z_shape);
// newtaskx, NewTaskX
using newtaskx = std::int32_t(conv_task** task, std::int32_t kind, std::int32_t aux_code,
                              std::int32_t mode, std::int32_t domain, std::int32_t precision,
                              std::int32_t rank, const std::int32_t* x_shape,
                              const std::int32_t* y_shape, const std::int32_t* z_shape,
                              const void* x, const std::int32_t* x_stride);
// edittask, EditTask
using edittask = std::int32_t(conv_task* task, std::int32_t setting, const std::int32_t* value);
// copytask, CopyTask
using copytask = std::int32_t(conv_task** copy, conv_task* source);
// deletetask, DeleteTask
using deletetask = std::int32_t(conv_task** task);
// exec, Exec; strides may be null for dense arrays
using exec = std::int32_t(conv_task* task, const void* x, const std::int32_t* x_stride,
                          const void* y, const std::int32_t* y_stride, void* z,
                          const std::int32_t* z_stride);
// execx, ExecX
using execx = std::int32_t(conv_task* task, const void* y, const std::int32_t* y_stride, void* z,
                           const std::int32_t* z_stride);

}  // namespace signature
}  // namespace qvx
