#include "dft/compute/complex.h"
#include "dft/compute/compute.h"
#include "dft/compute/scratch.h"
#include "dft/compute/shares.h"
#include "fft_engine/kernels/short_rows.h"
#include "qvx/dft_core.h"

namespace qvx::dft {
namespace {

template <class R, bool Forward>
std::int32_t compute_in_parallel(dft_descriptor* d, void* input, void* output, void* work) {
  if (is_in_place(d))
    return core_driver<R, Forward>(qvx_dft_compute_forward_z_par, qvx_dft_compute_forward_c_par,
                                   qvx_dft_compute_backward_z_par,
                                   qvx_dft_compute_backward_c_par)(&d, input, work);
  return core_driver<R, Forward>(qvx_dft_compute_forward_z_out_par,
                                 qvx_dft_compute_forward_c_out_par,
                                 qvx_dft_compute_backward_z_out_par,
                                 qvx_dft_compute_backward_c_out_par)(&d, input, output, work);
}

// Arrays: data; input, output; or the pairs of these with split storage.
template <class R, bool Forward>
std::int32_t compute(dft_descriptor* d, void* a1, void* a2, void* a3, void* a4) {
  const scratch<char> work(i64(d->max_work_bytes));
  if (!work) return no_memory;
  const bool same = is_in_place(d), parts = is_split(d);
  const auto array = [&](void* first, void* second, i64 offset) {
    return parts ? values<R>{static_cast<R*>(first), static_cast<R*>(second)} + offset
                 : interleaved_values<R>(first) + 2 * offset;
  };
  const values<R> input = array(a1, a2, d->input_offset);
  const values<R> output = same    ? input
                           : parts ? array(a3, a4, d->output_offset)
                                   : array(a2, a2, d->output_offset);
  const int unit = parts ? 1 : 2;
  const i64 count = d->number_of_transforms;
  const i64 distance = same ? d->input_distance : d->output_distance;
  return each_outer_batch(d, unit, unit, [&](i64 in, i64 out) {
    const values<R> x = input + in, y = output + out;
    // The core's drivers take interleaved data only.
    if (parts && count > 1)
      return in_shares(d, count, [&](i64 first, i64 transforms) {
        const scratch<char> own(i64(d->max_work_bytes));
        if (!own) return std::int32_t(no_memory);
        return transform_complex(d, Forward, same, transforms, x + first * d->input_distance,
                                 y + first * distance, own.get());
      });
    const bool one_line = count == 1 && d->committed_rank == 1;
    if (one_line && d->threads > 1 && d->aux_object)
      return (d->*fields<R>::parallel_line[Forward])(x.re, y.re, d, work.get());
    if (one_line || d->threads == 1 || parts)
      return transform_complex(d, Forward, same, count, x, y, work.get());
    return compute_in_parallel<R, Forward>(d, x.re, y.re, work.get());
  });
}

// Interleaved data of one transform.
template <class R>
struct arrays {
  complex<R>*input, *output;

  arrays(const dft_descriptor* d, void* a1, void* a2)
      : input(static_cast<complex<R>*>(a1) + d->input_offset),
        output(is_in_place(d) ? input : static_cast<complex<R>*>(a2) + d->output_offset) {}
};

// One plane after the other.
template <class R, bool Forward>
std::int32_t compute_planes(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(i64(d->max_work_bytes));
  if (!work) return no_memory;
  arrays<R> x(d, a1, a2);
  const dft_descriptor* const next = d->next_node;
  const bool same = is_in_place(d);
  const auto stride = same ? &dft_descriptor::input_stride : &dft_descriptor::output_stride;
  const i64 column = d->*stride, row = next->*stride;
  for (i64 t = 0; t < d->number_of_transforms; t++) {
    auto status =
        complex_lines<R, Forward>(d, fft_values(x.input, d->input_stride, next->input_stride),
                                  fft_values(x.output, column, row), next->length, work.get());
    const auto columns = fft_values(x.output, row, column);
    if (!status) status = complex_lines<R, Forward>(next, columns, columns, d->length, work.get());
    if (status) return status;
    x.input += d->input_distance;
    x.output += same ? d->input_distance : d->output_distance;
  }
  return success;
}

// A line whose values are neighbours on both sides.
template <class R, bool Forward>
std::int32_t compute_row(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const auto& spec = complex_spec<R>(d);
  const scratch<char> work(fft_dft_spec_line_size(spec));
  if (!work) return no_memory;
  const arrays<R> x(d, a1, a2);
  fft_dft_row<R>(spec, x.input, x.output, Forward, d->*fields<R>::scale[Forward], work.get());
  return success;
}

template <class R, bool Forward>
std::int32_t compute_lines(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(i64(d->max_work_bytes));
  if (!work) return no_memory;
  const arrays<R> x(d, a1, a2);
  const bool same = is_in_place(d);
  const i64 count = d->number_of_transforms;
  const loop batch =
      batch_of(d, count, d->input_distance, same ? d->input_distance : d->output_distance);
  return complex_lines<R, Forward>(
      d, fft_values(x.input, d->input_stride, batch.in),
      fft_values(x.output, same ? d->input_stride : d->output_stride, batch.out), count,
      work.get());
}

template <class R, bool Forward, bool Scaled>
std::int32_t compute_short_row(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const arrays<R> x(d, a1, a2);
  fft::short_rows<R>::list[Forward][Scaled][std::size_t(d->length)](x.input, x.output,
                                                                    d->*fields<R>::scale[Forward]);
  return success;
}

template <class R, bool Forward>
std::int32_t compute_short_line(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const arrays<R> x(d, a1, a2);
  fft::run_row_codelet(d->length, x.input, d->input_stride, x.output,
                       is_in_place(d) ? d->input_stride : d->output_stride, Forward,
                       d->*fields<R>::scale[Forward]);
  return success;
}

// Whether a batch is better done in other ways than one transform after the other.
bool goes_together(dft_descriptor* root) {
  const bool same = is_in_place(root);
  const i64 out = same ? root->input_distance : root->output_distance;
  return done_together(complex_axes(root, 2, same), {1, 2 * root->input_distance, 2 * out}) > 1;
}

template <class R, bool Forward>
dft_compute_routine* routine_for(dft_descriptor* root) {
  if (!is_plain(root) || root->committed_rank > 2 || !root->complex_spec)
    return &compute<R, Forward>;
  const i64 count = root->number_of_transforms;
  if (root->committed_rank == 2)
    return count == 1 || !goes_together(root) ? &compute_planes<R, Forward> : &compute<R, Forward>;
  if (count != 1) return &compute_lines<R, Forward>;
  if (root->flags & direct && root->length <= fft::longest_short_row)
    return root->*fields<R>::scale[Forward] == 1 ? &compute_short_row<R, Forward, false>
                                                 : &compute_short_row<R, Forward, true>;
  if (fft::has_row_codelet<R>(root->length)) return &compute_short_line<R, Forward>;
  return root->flags & direct ? &compute_row<R, Forward> : &compute_lines<R, Forward>;
}

}  // namespace

template <class R>
void choose_complex_routines(dft_descriptor* root) {
  root->compute_forward = routine_for<R, true>(root);
  root->compute_backward = routine_for<R, false>(root);
}
template void choose_complex_routines<float>(dft_descriptor*);
template void choose_complex_routines<double>(dft_descriptor*);

}  // namespace qvx::dft
