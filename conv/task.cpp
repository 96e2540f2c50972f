// The life of a task's record.
#include <algorithm>
#include <new>

#include "common/export.h"
#include "common/memory.h"
#include "conv/line_plans.h"

namespace qvx::conv {
namespace {

// An optional vector and the place for its entries.
struct vector_field {
  i32* conv_task::*entries;
  vector conv_task::*store;

  void set(conv_task& task, const i32* value) const {
    task.*entries = nullptr;
    if (!value) return;
    task.*entries = task.*store;
    std::copy_n(value, std::max(task.rank, 0), task.*store);
  }
};

constexpr vector_field start = {&conv_task::start, &conv_task::start_store};
constexpr vector_field decimation = {&conv_task::decimation, &conv_task::decimation_store};
constexpr vector_field x_shape = {&conv_task::x_shape, &conv_task::x_shape_store};
constexpr vector_field y_shape = {&conv_task::y_shape, &conv_task::y_shape_store};
constexpr vector_field z_shape = {&conv_task::z_shape, &conv_task::z_shape_store};
constexpr vector_field x_stride = {&conv_task::x_stride, &conv_task::x_stride_store};

// Null when there was no memory.
lasting<task_record> new_record() {
  lasting<task_record> record(1, 4096);
  if (record) new (record.get()) task_record{};
  return record;
}

i32 new_task_with_x(conv_task** handle, i32 kind, i32 aux_code, i32 mode, i32 domain, i32 precision,
                    i32 rank, const i32* x_lengths, const i32* y_lengths, const i32* z_lengths,
                    const void* x, const i32* x_strides) {
  if (!handle) return null_argument;
  if (rank > most_dimensions) return bad_rank;
  lasting<task_record> record = new_record();
  if (!record) return no_task_memory;
  conv_task& task = record[0];
  task.kind = kind;
  task.aux_code = aux_code;
  task.mode = mode;
  task.domain = domain;
  task.data_precision = task.internal_precision = precision;
  task.rank = rank;
  x_shape.set(task, x_lengths);
  y_shape.set(task, y_lengths);
  z_shape.set(task, z_lengths);
  x_stride.set(task, x_strides);
  task.x_data = x;
  *handle = record.release();
  return success;
}

i32 new_task(conv_task** handle, i32 kind, i32 aux_code, i32 mode, i32 domain, i32 precision,
             i32 rank, const i32* x_lengths, const i32* y_lengths, const i32* z_lengths) {
  return new_task_with_x(handle, kind, aux_code, mode, domain, precision, rank, x_lengths,
                         y_lengths, z_lengths, nullptr, nullptr);
}

i32 change(conv_task& task, i32 setting, const i32* value) {
  if (!value) return null_argument;
  switch (setting) {
    case mode_setting:
      task.mode = *value;
      return success;
    case aux_setting:
      task.aux_setting = *value;
      return success;
    case start_setting:
      start.set(task, value);
      return success;
    case decimation_setting:
      decimation.set(task, value);
      return success;
    case internal_precision_setting:
      task.internal_precision = *value;
      return success;
  }
  return setting >= 1 && setting <= last_setting ? fixed_setting : unknown_setting;
}

i32 edit_task(conv_task* task, i32 setting, const i32* value) {
  if (!task) return null_argument;
  if (task->status) return task->status;
  task->committed = 0;
  return change(*task, setting, value);
}

i32 copy_task(conv_task** handle, conv_task* source) {
  if (!handle || !source) return null_argument;
  if (source->status) return source->status;
  lasting<task_record> record = new_record();
  if (!record) return no_task_memory;
  conv_task& copy = record[0];
  copy = *source;
  for (const vector_field& field : {start, decimation, x_shape, y_shape, z_shape, x_stride})
    field.set(copy, source->*field.entries);
  if (copy.internal_buffer && (!copy.copy_routine || copy.copy_routine(&copy, &copy.internal_buffer,
                                                                       source->internal_buffer)))
    return attachment_not_copied;
  *handle = record.release();
  return success;
}

// Failed tasks are released like any other, and so are those whose attachment doesn't let go.
i32 delete_task(conv_task** handle) {
  if (!handle) return null_argument;
  auto* const task = static_cast<task_record*>(*handle);
  if (!task) return success;
  i32 result = success;
  if (task->internal_buffer) {
    if (!task->release_routine || task->release_routine(task, task->internal_buffer))
      result = attachment_not_released;
    if (task->internal_buffer) lasting_memory::give_back(task->internal_buffer);
  }
  task->~task_record();
  lasting_memory::give_back(task);
  *handle = nullptr;
  return result;
}

}  // namespace

QVX_EXPORT(qvx_conv_tq9_newtask, signature::newtask, new_task)
QVX_EXPORT(qvx_conv_tq9_newtaskx, signature::newtaskx, new_task_with_x)
QVX_EXPORT(qvx_conv_tq9_edittask, signature::edittask, edit_task)
QVX_EXPORT(qvx_conv_tq9_copytask, signature::copytask, copy_task)
QVX_EXPORT(qvx_conv_tq9_deletetask, signature::deletetask, delete_task)

}  // namespace qvx::conv
