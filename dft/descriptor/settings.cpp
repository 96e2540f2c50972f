// The table of operations through which the core reads and changes a descriptor.
#include <algorithm>

#include "dft/descriptor/descriptor.h"

namespace qvx::dft {
namespace {

using strides_of = i64 dft_dim::*;

template <i64 dft_descriptor::*Offset, strides_of Stride>
std::int32_t get_strides(const dft_descriptor* d, i64* strides) {
  strides[0] = d->*Offset;
  for (int i = 0; i < d->dims.count; i++) strides[1 + i] = d->dims.records[i].*Stride;
  return success;
}

template <i64 dft_descriptor::*Offset, strides_of Stride>
std::int32_t set_strides(dft_descriptor* d, const i64* strides) {
  d->reset(d);
  d->*Offset = strides[0];
  for (int i = 0; i < d->dims.count; i++) d->dims.records[i].*Stride = strides[1 + i];
  return success;
}

std::int32_t get_lengths(const dft_descriptor* d, i64* lengths) {
  for (int i = 0; i < d->dims.count; i++) lengths[i] = d->dims.records[i].length;
  return success;
}

i64 name_bytes(i64 count) {
  return std::clamp<i64>(count, 0, sizeof(dft_descriptor::name));
}

std::int32_t get_name(const dft_descriptor* d, char* name, i64 count) {
  std::copy_n(d->name, name_bytes(count), name);
  return success;
}

std::int32_t set_name(dft_descriptor* d, const char* name, i64 count, char fill) {
  std::fill(std::copy_n(name, name_bytes(count), d->name), d->name + sizeof(d->name), fill);
  return success;
}

std::int32_t get_scale(const dft_descriptor* d, double* scale, std::int32_t which) {
  if (which != forward_scale && which != backward_scale) return invalid_argument;
  *scale = which == forward_scale ? d->forward_scale : d->backward_scale;
  return success;
}

std::int32_t set_scale(dft_descriptor* d, double value, std::int32_t which) {
  if (which != forward_scale && which != backward_scale) return invalid_argument;
  double& scale = which == forward_scale ? d->forward_scale : d->backward_scale;
  if (scale != value) d->reset(d);
  scale = value;
  return success;
}

// The record of the batch.
template <strides_of Field>
std::int32_t get_batch(const dft_descriptor* d, i64* value) {
  *value = d->howmany.records[0].*Field;
  return success;
}

// Takes effect with the next commit.
template <i64 dft_descriptor::*Copy, strides_of Field>
std::int32_t set_batch(dft_descriptor* d, i64 value) {
  d->*Copy = d->howmany.records[0].*Field = value;
  return success;
}

std::int32_t get_thread_limit(const dft_descriptor* d, i64* limit) {
  if (d->commit_status == committed)
    *limit = std::min(d->threads, answer(d->service_hooks->default_threads, d, 1));
  else
    *limit = answer(d->service_hooks->single_thread, d, 0) ? 1 : d->thread_limit;
  return success;
}

std::int32_t set_thread_limit(dft_descriptor* d, i64 limit) {
  if (limit < 0) return invalid_argument;
  d->thread_limit = answer(d->service_hooks->single_thread, d, 0) ? 1 : std::int32_t(limit);
  return success;
}

}  // namespace

const dft_method_table method_table = {
    .commit = &commit,
    .recommit = &recommit,
    .get_input_strides = &get_strides<&dft_descriptor::input_offset, &dft_dim::input_stride>,
    .get_output_strides = &get_strides<&dft_descriptor::output_offset, &dft_dim::output_stride>,
    .set_input_strides = &set_strides<&dft_descriptor::input_offset, &dft_dim::input_stride>,
    .set_output_strides = &set_strides<&dft_descriptor::output_offset, &dft_dim::output_stride>,
    .get_lengths = &get_lengths,
    .get_name = &get_name,
    .set_name = &set_name,
    .get_scale = &get_scale,
    .set_scale = &set_scale,
    .copy = &copy_descriptor,
    .get_input_distance = &get_batch<&dft_dim::input_stride>,
    .get_output_distance = &get_batch<&dft_dim::output_stride>,
    .get_number_of_transforms = &get_batch<&dft_dim::length>,
    .set_input_distance = &set_batch<&dft_descriptor::input_distance, &dft_dim::input_stride>,
    .set_output_distance = &set_batch<&dft_descriptor::output_distance, &dft_dim::output_stride>,
    .set_number_of_transforms = &set_batch<&dft_descriptor::number_of_transforms, &dft_dim::length>,
    .get_thread_limit = &get_thread_limit,
    .set_thread_limit = &set_thread_limit,
};

}  // namespace qvx::dft
