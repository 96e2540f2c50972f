// The real transforms by name: whole batches, planes, and the slices that threads take.
#include "dft/compute/compute.h"
#include "dft/compute/half_spectrum.h"
#include "dft/compute/packed_spectrum.h"
#include "dft/export.h"

namespace qvx::dft {
namespace {

template <class R, bool Forward>
std::int32_t packed_out(dft_descriptor* d, R* input, R* output, i64 count, void* work) {
  return transform_packed(d, Forward, false, count, input, output, work);
}

template <class R, bool Forward>
std::int32_t packed_in_place(dft_descriptor* d, R* data, i64 count, void* work) {
  return transform_packed(d, Forward, true, count, data, data, work);
}

template <class R, bool Forward>
std::int32_t half_out(dft_descriptor* d, R* input, R* output, i64 count, void* work) {
  return transform_half_spectrum(d, Forward, count, input, output, work);
}

template <class R, bool Forward>
std::int32_t half_in_place(dft_descriptor* d, R* input, R* output, i64 count, void* work) {
  return transform_half_spectrum_in_place(d, Forward, count, input, output, work);
}

template <class R, bool Forward>
std::int32_t packed_2d(R* from, R* to, const i64* in_1, const i64* in_2, const i64* out_1,
                       const i64* out_2, dft_descriptor* root, void* work) {
  const packed_plane<R> plane{root, work};
  const steps in = {*in_1, *in_2}, out = {*out_1, *out_2};
  return Forward ? plane.forward(from, in, to, out) : plane.backward(from, in, to, out);
}

// One plane with a half spectrum.
template <class R, bool Forward>
std::int32_t half_plane(const axes& all, R* from, R* to, void* work) {
  axes a;
  a.add(all[0]);
  a.add(all[1]);
  return Forward ? to_half_spectrum(a, from, to, work) : from_half_spectrum(a, from, to, work);
}

template <class R, bool Forward>
std::int32_t half_2d(R* from, R* to, const i64* in_1, const i64* in_2, const i64* out_1,
                     const i64* out_2, dft_descriptor* root, void* work) {
  constexpr int in = Forward ? 1 : 2, out = 3 - in;
  axes a;
  a.add({root->length / 2 + 1, in * *in_1, out * *out_1, root});
  a.add({root->next_node->length, in * *in_2, out * *out_2, root->next_node});
  return half_plane<R, Forward>(a, from, to, work);
}

// Rows of a share in place: `from` values of each go in and `to` come out.
enum class row { reals, spectrum };

template <class R, row From, row To>
void rows(R* data, const i64* stride, const i64* distance, const i64* count,
          dft_line_routine* routine, dft_descriptor* node, std::int32_t* status, void* work) {
  const auto values = [&](row side) {
    return side == row::reals ? node->length : places_of(layout(node), node->length).reals;
  };
  const fft_reals<R> lines = {data, *stride, *distance};
  *status = packed_lines<R, To == row::spectrum>(routine, node, lines, values(From), lines,
                                                 values(To), *count, work);
}

// Columns of a share.
template <class R>
void packed_columns_in_place(R* data, const i64* column, const i64* row, const i64* count,
                             dft_line_routine* routine, dft_descriptor* root, std::int32_t* status,
                             void* work) {
  const auto lines = packed_columns(data, *column, *row);
  *status = transform_lines<R>(routine, root->next_node, lines, lines, *count, work);
}

template <class R>
void packed_columns_out(R* from, R* to, const i64* count, dft_line_routine* routine,
                        dft_descriptor* root, std::int32_t* status, void* work) {
  dft_descriptor* const next = root->next_node;
  *status = transform_lines<R>(
      routine, next, packed_columns(from, root->input_stride, next->input_stride),
      packed_columns(to, root->output_stride, next->output_stride), *count, work);
}

template <class R>
void complex_columns(complex<R>* data, const i64* column, const i64* row, const i64* count,
                     dft_line_routine* routine, dft_descriptor* root, std::int32_t* status,
                     void* work) {
  const auto lines = fft_values(data, *row, *column);
  *status = transform_lines<R>(routine, root->next_node, lines, lines, *count, work);
}

// Backward, the columns of a half spectrum go to the rows in between, which are packed.
template <class R>
void half_columns_out(complex<R>* from, R* to, const i64* count, dft_line_routine* routine,
                      dft_descriptor* root, std::int32_t* status, void* work) {
  dft_descriptor* const next = root->next_node;
  *status = transform_lines<R>(
      routine, next, fft_values(from, next->input_stride, root->input_stride),
      packed_columns(to, root->output_stride, next->output_stride), *count, work);
}

template <class R>
void rows_to_half(R* from, R* to, const i64* in_1, const i64* in_2, const i64* out_1,
                  const i64* out_2, const i64* count, dft_line_routine* routine,
                  dft_descriptor* root, std::int32_t* status, void* work) {
  axes a;
  a.add({root->length / 2 + 1, *in_1, 2 * *out_1, root});
  a.add({*count, *in_2, 2 * *out_2, root->next_node});
  *status = rows_to_spectra(a, routine, from, to, work);
}

// Between the backward passes the complex values lie densely, or in place under their rows.
axes half_in_between(dft_descriptor* root) {
  const axes a = half_spectrum_axes(root, false);
  return root->placement == in_place && rows_coincide(a, single, nullptr, nullptr)
             ? a.in_source()
             : dense_half(a).into;
}

template <class R>
std::int32_t share_planes_to_half(R* from, R* to, const i64* count, dft_line_routine*,
                                  dft_line_routine*, dft_descriptor* root, void* work) {
  const axes a = share(half_spectrum_axes(root, true), 0, *count);
  return each_plane(
      a, [&](i64 in, i64 out) { return half_plane<R, true>(a, from + in, to + out, work); });
}

template <class R>
std::int32_t share_planes_from_half(R* from, R* to, const i64* count, dft_descriptor* root,
                                    dft_descriptor*, void* work) {
  axes a = share(half_spectrum_axes(root, false), 0, *count);
  const axes between = half_in_between(root);
  for (int k = 0; k < a.rank(); k++) a[k].in = between[k].out;
  return each_plane(
      a, [&](i64 in, i64 out) { return half_plane<R, false>(a, from + in, to + out, work); });
}

template <class R>
std::int32_t share_lines_forward(R* data, const i64* count, const i64* dimension,
                                 dft_descriptor* root, dft_line_routine* routine, dft_descriptor*,
                                 void* work) {
  const int k = int(*dimension);
  const axes a = share(half_spectrum_axes(root, true).in_destination(), k, *count);
  const auto x = interleaved_values<R>(data);
  return a[k].node->length == 1 ? std::int32_t(success) : pass(a, k, routine, x, x, work);
}

template <class R>
std::int32_t share_lines_backward(R* from, R* to, const i64* count, const i64* dimension,
                                  dft_line_routine* routine, dft_descriptor* root, dft_descriptor*,
                                  void* work) {
  const int k = int(*dimension);
  axes a = share(half_spectrum_axes(root, false), k, *count);
  const axes between = half_in_between(root);
  for (int i = 0; i < a.rank(); i++) a[i].out = between[i].out;
  return pass(a, k, routine, interleaved_values<R>(from), interleaved_values<R>(to), work);
}

}  // namespace

template <class R>
void set_real_drivers(dft_descriptor* root) {
  constexpr bool wide = sizeof(R) == 8;
  const bool half = has_half_spectrum(root);
  (wide ? root->driver_2d_forward_d : root->driver_2d_forward_s) =
      reinterpret_cast<void*>(half ? &half_2d<R, true> : &packed_2d<R, true>);
  (wide ? root->driver_2d_backward_d : root->driver_2d_backward_s) =
      reinterpret_cast<void*>(half ? &half_2d<R, false> : &packed_2d<R, false>);
}
template void set_real_drivers<float>(dft_descriptor*);
template void set_real_drivers<double>(dft_descriptor*);

}  // namespace qvx::dft

using namespace qvx::dft;

// Names carry the letters of the source and the destination: d or s for packed data, dz or sc for a
// half spectrum.
#define REAL(d, z, R)                                                          \
  DFT_DATA(x##d##forward, batch_in_place, packed_in_place<R, true>)            \
  DFT_DATA(x##d##backward, batch_in_place, packed_in_place<R, false>)          \
  DFT_DATA(x##d##forward_out, batch, packed_out<R, true>)                      \
  DFT_DATA(x##d##backward_out, batch, packed_out<R, false>)                    \
  DFT_DATA(x##d##z##dft2d, real_plane, packed_2d<R, true>)                     \
  DFT_DATA(x##z##d##dft2d, real_plane, packed_2d<R, false>)                    \
  DFT_DATA(d##z##2_c_dft, lines_in_place, rows<R, row::reals, row::spectrum>)  \
  DFT_DATA(z##d##2_c_dft, lines_in_place, rows<R, row::spectrum, row::reals>)  \
  DFT_DATA(d##z##2_r_dft, columns_in_place, packed_columns_in_place<R>)        \
  DFT_DATA(z##d##2_r_dft, columns_in_place, packed_columns_in_place<R>)        \
  DFT_DATA(z##d##2_r_out_dft, columns, packed_columns_out<R>)                  \
                                                                               \
  DFT_DATA(x##d##z##forward, batch, half_in_place<R, true>)                    \
  DFT_DATA(x##z##d##backward, batch, half_in_place<R, false>)                  \
  DFT_DATA(x##d##z##forward_out, batch, half_out<R, true>)                     \
  DFT_DATA(x##z##d##backward_out, batch, half_out<R, false>)                   \
  DFT_DATA(x##d##z##z##dft2d, real_plane, half_2d<R, true>)                    \
  DFT_DATA(x##z##z##d##dft2d, real_plane, half_2d<R, false>)                   \
  DFT_DATA(d##d##z##2_c_out_dft, lines, rows_to_half<R>)                       \
  DFT_DATA(z##z##d##2_c_dft, lines_in_place, rows<R, row::reals, row::reals>)  \
  DFT_DATA(z##2_r_dft, columns_in_place, complex_columns<R>)                   \
  DFT_DATA(z##z##d##2_r_out_dft, columns, half_columns_out<R>)                 \
  DFT_DATA(d##d##z##2_nd_out_par, planes, share_planes_to_half<R>)             \
  DFT_DATA(z##z##d##2_nd_out_par, planes_from_half, share_planes_from_half<R>) \
  DFT_DATA(d##d##z##1_nd_out_par, further_lines, share_lines_forward<R>)       \
  DFT_DATA(z##z##d##1_nd_out_par, further_lines_from_half, share_lines_backward<R>)
REAL(d, z, double)
REAL(s, c, float)
