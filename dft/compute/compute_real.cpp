#include "common/pack.h"
#include "dft/compute/compute.h"
#include "dft/compute/half_spectrum.h"
#include "dft/compute/packed_spectrum.h"
#include "qvx/dft_core.h"

namespace qvx::dft {
namespace {

template <class R, bool Forward>
std::int32_t compute_in_parallel(dft_descriptor* d, void* input, void* output, void* work) {
  const bool same = is_in_place(d);
  if (has_half_spectrum(d))
    return (same ? core_driver<R, Forward>(
                       qvx_dft_compute_forward_dz_par, qvx_dft_compute_forward_sc_par,
                       qvx_dft_compute_backward_zd_par, qvx_dft_compute_backward_cs_par)
                 : core_driver<R, Forward>(
                       qvx_dft_compute_forward_dz_out_par, qvx_dft_compute_forward_sc_out_par,
                       qvx_dft_compute_backward_zd_out_par, qvx_dft_compute_backward_cs_out_par))(
        &d, input, output, work);
  if (same)
    return core_driver<R, Forward>(qvx_dft_compute_forward_d_par, qvx_dft_compute_forward_s_par,
                                   qvx_dft_compute_backward_d_par,
                                   qvx_dft_compute_backward_s_par)(&d, input, work);
  return core_driver<R, Forward>(qvx_dft_compute_forward_d_out_par,
                                 qvx_dft_compute_forward_s_out_par,
                                 qvx_dft_compute_backward_d_out_par,
                                 qvx_dft_compute_backward_s_out_par)(&d, input, output, work);
}

// Arrays: data; or input, output.
template <class R, bool Forward>
std::int32_t compute(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(i64(d->max_work_bytes));
  if (!work) return no_memory;
  const sides<R, Forward> all(d, a1, a2);
  const bool same = is_in_place(d), half = has_half_spectrum(d);
  const i64 count = d->number_of_transforms;
  return each_outer_batch(d, all.in_unit, all.out_unit, [&](i64 in, i64 out) {
    R *const x = all.input + in, *const y = all.output + (same && !half ? in : out);
    if (d->threads > 1) return compute_in_parallel<R, Forward>(d, x, y, work.get());
    if (!half) return transform_packed(d, Forward, same, count, x, y, work.get());
    return (same ? transform_half_spectrum_in_place<R>
                 : transform_half_spectrum<R>)(d, Forward, count, x, y, work.get());
  });
}

// Small planes and their half spectra, one after the other.
template <class R, bool Forward>
std::int32_t compute_small_planes(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const i64 columns = d->length / 2 + 1, rows = d->next_node->length;
  const scratch<char> work(i64(d->max_work_bytes));
  const scratch<R> half(Forward ? 0 : 2 * columns * rows);
  if (!work) return no_memory;
  sides<R, Forward> all(d, a1, a2);
  dft_descriptor* const next = d->next_node;
  const i64 in = all.in_unit * d->input_stride, in_row = all.in_unit * next->input_stride;
  const i64 out = all.out_unit * d->output_stride, out_row = all.out_unit * next->output_stride;
  for (i64 t = 0; t < d->number_of_transforms; t++) {
    R *const x = all.input, *const y = all.output;
    std::int32_t status;
    if constexpr (Forward) {
      const fft_lines<R> spectrum = {y, y + 1, out_row, out};
      status = to_spectra<R>(&real_line<R, true>, d, {x, in, in_row}, {y, y + 1, out, out_row},
                             rows, work.get());
      if (!status) status = complex_lines<R, true>(next, spectrum, spectrum, columns, work.get());
    } else {
      R* const z = half.get();
      status = complex_lines<R, false>(next, {x, x + 1, in_row, in}, {z, z + 1, 2 * columns, 2},
                                       columns, work.get());
      if (!status)
        status =
            from_spectra<R>(d, {z, z + 1, 2, 2 * columns}, {y, out, out_row}, rows, work.get());
    }
    if (status) return status;
    all.input += all.in_unit * d->input_distance;
    all.output += all.out_unit * d->output_distance;
  }
  return success;
}

// Several lines and their half spectra.
template <class R, bool Forward>
std::int32_t compute_lines(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(i64(d->max_work_bytes));
  if (!work) return no_memory;
  const sides<R, Forward> all(d, a1, a2);
  const i64 count = d->number_of_transforms;
  const auto spectra = [](R* data, i64 stride, i64 distance) {
    return fft_lines<R>{data, data + 1, 2 * stride, 2 * distance};
  };
  if constexpr (Forward)
    return to_spectra<R>(&real_line<R, true>, d, {all.input, d->input_stride, d->input_distance},
                         spectra(all.output, d->output_stride, d->output_distance), count,
                         work.get());
  else
    return from_spectra<R>(d, spectra(all.input, d->input_stride, d->input_distance),
                           {all.output, d->output_stride, d->output_distance}, count, work.get());
}

template <class R, bool Forward>
std::int32_t compute_line(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(fft_dft_spec_line_size(real_spec<R>(d)));
  if (!work) return no_memory;
  const sides<R, Forward> all(d, a1, a2);
  return real_line<R, Forward>(all.input, all.output, d, work.get());
}

template <class R, bool Forward>
std::int32_t compute_short_line(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const sides<R, Forward> all(d, a1, a2);
  fft::real_codelet_of<R>(d->length, Forward)(all.input, 0, all.output, 0, 1, !is_ccs(d),
                                              d->*fields<R>::scale[Forward]);
  return success;
}

// Wherever the line and its spectrum lie, and in any format: by way of a row that the codelet
// takes.
template <class R, bool Forward>
std::int32_t compute_short_strided_line(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const sides<R, Forward> all(d, a1, a2);
  const i64 n = d->length, reals = places_of(layout(d), n).reals;
  const bool half = has_half_spectrum(d), one_side = is_in_place(d) && !half;
  const i64 in = all.in_unit * d->input_stride;
  const i64 out = all.out_unit * (one_side ? d->input_stride : d->output_stride);
  R row[fft::longest_real_codelet + 4];
  row[0] = 0;  // g++ 16 warns, since it can't see that all of it will be filled

  // Stored one by one, the reals would keep the codelet waiting, which loads several at once.
  const auto load_row = [&](i64 count, auto place) {
    for (i64 i = 0; i < count; i += width<R>)
      store(row + i, qvx::gather<width<R>>([&](i64 k) {
              return all.input + place(std::min(i + k, count - 1)) * in;
            }));
  };
  const auto in_order = [](i64 i) { return i; };
  // Where real i of the row is in a packed spectrum: the codelet has the layout `perm`.
  const bool moved = layout(d) == fft_layout::pack;
  const auto packed_place = [&](i64 i) { return !moved || i == 0 ? i : i == 1 ? n - 1 : i - 1; };

  if (Forward)
    load_row(n, in_order);
  else if (half)
    gather<R>({all.input, all.input + 1, in, 0}, n / 2 + 1, 1, row, 0);
  else
    load_row(reals, packed_place);
  fft::real_codelet_of<R>(n, Forward)(row, 0, row, 0, 1, !is_ccs(d), d->*fields<R>::scale[Forward]);
  if (!Forward)
    scatter<R>(row, 0, n, 1, {all.output, out, 0});
  else if (half)
    scatter<R>(row, 0, n / 2 + 1, 1, {all.output, all.output + 1, out, 0});
  else
    for (i64 i = 0; i < reals; i++) all.output[packed_place(i) * out] = row[i];
  return success;
}

// Whether half spectra have an array of their own, or rows of reals lie exactly under theirs.
template <bool Forward>
bool are_sides_apart(const dft_descriptor* root) {
  if (!is_in_place(root)) return true;
  const auto coincide = [](i64 input, i64 output) {
    return Forward ? input == 2 * output : 2 * input == output;
  };
  const dft_descriptor* const next = root->next_node;
  return root->input_stride == 1 && root->output_stride == 1 &&
         coincide(root->input_offset, root->output_offset) &&
         (!next || coincide(next->input_stride, next->output_stride)) &&
         (root->number_of_transforms == 1 || coincide(root->input_distance, root->output_distance));
}

// Whether planes are small and not better done together.
template <class R, bool Forward>
bool are_small_planes(dft_descriptor* root) {
  if (root->committed_rank != 2) return false;
  const axes a = half_spectrum_axes(root, Forward);
  const i64 count = root->number_of_transforms;
  return 2 * a.points() <= scratch<R>::on_stack &&
         (count == 1 || done_together(a, half_spectrum_batch(root, Forward, count)) == 1);
}

// In place with offsets, reals may overlap their half spectrum in ways that only compute() sorts
// out, or a row of its own.
template <class R, bool Forward>
dft_compute_routine* routine_for(dft_descriptor* root) {
  if (!is_plain(root)) return &compute<R, Forward>;
  if (root->number_of_transforms != 1 || root->committed_rank > 1) {
    if (!has_half_spectrum(root) || !are_sides_apart<Forward>(root)) return &compute<R, Forward>;
    if (root->committed_rank == 1) return &compute_lines<R, Forward>;
    return are_small_planes<R, Forward>(root) ? &compute_small_planes<R, Forward>
                                              : &compute<R, Forward>;
  }
  const bool overlap = is_in_place(root) && has_half_spectrum(root) &&
                       (root->input_offset != 0 || root->output_offset != 0);
  const bool rows = root->flags & direct && !overlap;
  if (!fft::real_codelet_of<R>(root->length, Forward))
    return rows ? &compute_line<R, Forward> : &compute<R, Forward>;
  return rows && layout(root) != fft_layout::pack ? &compute_short_line<R, Forward>
                                                  : &compute_short_strided_line<R, Forward>;
}

}  // namespace

template <class R>
void choose_real_routines(dft_descriptor* root) {
  root->compute_forward = routine_for<R, true>(root);
  root->compute_backward = routine_for<R, false>(root);
}
template void choose_real_routines<float>(dft_descriptor*);
template void choose_real_routines<double>(dft_descriptor*);

}  // namespace qvx::dft
