// Committing: settle the dimensions, then offer the transform to the methods of its kind.
#include "dft/descriptor/descriptor.h"
#include "dft/descriptor/dims.h"

namespace qvx::dft {
namespace {

// Complex dimensions may be taken in any order and without the lengths of 1.
bool refresh_dims(dft_descriptor* d) {
  const bool any_order = is_complex_domain(d);
  const bool same_strides = any_order && is_in_place(d);
  if (!copy(d->committed_dims, d->dims, same_strides) ||
      !copy(d->committed_howmany, d->howmany, same_strides))
    return false;
  if (any_order) {
    sort(d->committed_dims);
    drop_unit(d->committed_dims);
    sort(d->committed_howmany);
    drop_unit(d->committed_howmany);
    merge(d->committed_howmany);
  }
  return true;
}

void take_committed_values(dft_descriptor* d) {
  const dft_dim &first = d->committed_dims.records[0], &batch = d->committed_howmany.records[0];
  d->committed_rank = d->committed_dims.count;
  d->length = first.length;
  d->input_stride = first.input_stride;
  d->output_stride = first.output_stride;
  d->number_of_transforms = batch.length;
  d->input_distance = batch.input_stride;
  d->output_distance = batch.output_stride;
  d->committed_forward_scale = d->forward_scale;
  d->committed_backward_scale = d->backward_scale;
  d->committed_forward_scale_s = float(d->forward_scale);
  d->committed_backward_scale_s = float(d->backward_scale);
}

// In place, real rows and their complex half spectra share one array: where the complex side steps
// by one value, the real side steps by two.
bool sides_fit(const dft_descriptor* d) {
  if (!is_in_place(d) || is_complex_domain(d) || d->conjugate_even_storage != half_spectrum)
    return true;
  bool to_complex = true, to_real = true, either = true;
  const auto compare = [&](i64 input, i64 output) {
    to_complex &= input == 2 * output;
    to_real &= output == 2 * input;
    either &= input == 2 * output || output == 2 * input;
  };
  compare(d->input_offset, d->output_offset);
  for (int i = 1; i < d->committed_rank; i++)
    compare(d->committed_dims.records[i].input_stride, d->committed_dims.records[i].output_stride);
  if (d->input_stride != 1 || d->output_stride != 1) return either;
  if (d->number_of_transforms > 1) compare(d->input_distance, d->output_distance);
  return to_complex || to_real;
}

}  // namespace

std::int32_t commit(dft_descriptor* d) {
  if (refresh_dims(d)) return recommit(d);
  d->reset(d);
  return no_memory;
}

std::int32_t recommit(dft_descriptor* d) {
  d->reset(d);
  take_committed_values(d);
  if (!sides_fit(d)) return invalid_argument;
  d->threads = d->thread_limit ? d->thread_limit : answer(d->service_hooks->default_threads, d, 1);
  d->hook0_answer = answer(d->service_hooks->limits_apply, d, 0);
  std::int32_t failure = invalid_argument;
  for (auto method = d->method_list; *method; method++) {
    const std::int32_t status = (*method)->commit(*method, d);
    if (status == success) return success;
    if (status != not_applicable) failure = status;
    d->reset(d);
  }
  return failure;
}

}  // namespace qvx::dft
