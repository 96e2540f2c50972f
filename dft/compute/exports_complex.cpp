// The complex transforms by name: whole batches, planes, and the slices that threads take.
#include "dft/compute/complex.h"
#include "dft/compute/compute.h"
#include "dft/export.h"

namespace qvx::dft {
namespace {

// `data` is the address of the array or, with split storage, of a pair of arrays.
template <class R>
values<R> values_of(const dft_descriptor* d, void* data) {
  if (!is_split(d)) return interleaved_values<R>(data);
  const auto parts = static_cast<R**>(data);
  return {parts[0], parts[1]};
}

template <class R, bool Forward>
std::int32_t transform_out(dft_descriptor* d, void* input, void* output, i64 count, void* work) {
  if (is_split(d) && d->committed_rank != 1) return unsupported;
  return transform_complex(d, Forward, false, count, values_of<R>(d, input),
                           values_of<R>(d, output), work);
}

template <class R, bool Forward>
std::int32_t transform(dft_descriptor* d, void* data, i64 count, void* work) {
  if (is_split(d) && d->committed_rank != 1) return unsupported;
  const auto x = values_of<R>(d, data);
  return transform_complex(d, Forward, true, count, x, x, work);
}

// Rows and columns of one plane, with a routine for each.
template <class R>
std::int32_t transform_plane(const axes& a, dft_line_routine* first, dft_line_routine* second,
                             values<R> from, values<R> to, void* work) {
  const auto status = plane_pass(a[0], a[1], first, from, to, work);
  if (status || a[1].node->length == 1) return status;
  const axes inside = a.in_destination();
  return plane_pass(inside[1], inside[0], second, to, to, work);
}

template <class R>
std::int32_t transform_2d_out(void* input, void* output, const i64* in_1, const i64* in_2,
                              const i64* out_1, const i64* out_2, dft_line_routine* first,
                              dft_line_routine* second, dft_descriptor* root, void* work) {
  axes a;
  a.add({root->length, 2 * *in_1, 2 * *out_1, root});
  a.add({root->next_node->length, 2 * *in_2, 2 * *out_2, root->next_node});
  return transform_plane(a, first, second, interleaved_values<R>(input),
                         interleaved_values<R>(output), work);
}

template <class R>
std::int32_t transform_2d(void* data, const i64* stride_1, const i64* stride_2,
                          dft_line_routine* first, dft_line_routine* second, dft_descriptor* root,
                          void* work) {
  return transform_2d_out<R>(data, data, stride_1, stride_2, stride_1, stride_2, first, second,
                             root, work);
}

template <class R, bool InPlace = false>
std::int32_t share_planes_out(void* input, void* output, const i64* count, dft_line_routine* first,
                              dft_line_routine* second, dft_descriptor* root, void* work) {
  const axes a = share(complex_axes(root, 2, InPlace), 0, *count);
  const auto from = interleaved_values<R>(input), to = interleaved_values<R>(output);
  return each_plane(a, [&](i64 in, i64 out) {
    return transform_plane(a, first, second, from + in, to + out, work);
  });
}

template <class R>
std::int32_t share_planes(void* data, const i64* count, dft_line_routine* first,
                          dft_line_routine* second, dft_descriptor* root, void* work) {
  return share_planes_out<R, true>(data, data, count, first, second, root, work);
}

template <class R, bool InPlace>
std::int32_t share_lines(void* data, const i64* count, const i64* dimension, dft_descriptor* root,
                         dft_line_routine* routine, dft_descriptor* node, void* work) {
  if (node->length == 1) return success;
  const int k = int(*dimension);
  const axes a = share(complex_axes(root, 2, InPlace).in_destination(), k, *count);
  const auto x = interleaved_values<R>(data);
  return pass(a, k, routine, x, x, work);
}

template <class R>
void transform_run_out(void* input, void* output, const i64* in_stride, const i64* in_distance,
                       const i64* out_stride, const i64* out_distance, const i64* count,
                       dft_line_routine* routine, dft_descriptor* node, std::int32_t* status,
                       void* work) {
  *status = transform_lines<R>(
      routine, node, fft_values(static_cast<complex<R>*>(input), *in_stride, *in_distance),
      fft_values(static_cast<complex<R>*>(output), *out_stride, *out_distance), *count, work);
}

template <class R>
void transform_run(void* data, const i64* stride, const i64* distance, const i64* count,
                   dft_line_routine* routine, dft_descriptor* node, std::int32_t* status,
                   void* work) {
  transform_run_out<R>(data, data, stride, distance, stride, distance, count, routine, node, status,
                       work);
}

}  // namespace

template <class R>
void set_complex_driver(dft_descriptor* root) {
  const auto in = reinterpret_cast<void*>(&transform_2d<R>);
  const auto out = reinterpret_cast<void*>(&transform_2d_out<R>);
  (sizeof(R) == 8 ? root->driver_2d_z : root->driver_2d_c) = is_in_place(root) ? in : out;
}
template void set_complex_driver<float>(dft_descriptor*);
template void set_complex_driver<double>(dft_descriptor*);

}  // namespace qvx::dft

using namespace qvx::dft;

#define COMPLEX(z, R)                                          \
  DFT(x##z##forward, batch_in_place, transform<R, true>)       \
  DFT(x##z##backward, batch_in_place, transform<R, false>)     \
  DFT_DATA(x##z##forward_out, batch, transform_out<R, true>)   \
  DFT_DATA(x##z##backward_out, batch, transform_out<R, false>) \
  DFT(x##z##dft2d, plane_in_place, transform_2d<R>)            \
  DFT(z##2_nd_par, planes_in_place, share_planes<R>)           \
  DFT_DATA(z##2_nd_out_par, planes, share_planes_out<R>)       \
  DFT(z##1_nd_par, further_lines, share_lines<R, true>)        \
  DFT(z##1_nd_out_par, further_lines, share_lines<R, false>)   \
  DFT(z##2_c_dft, lines_in_place, transform_run<R>)            \
  DFT_DATA(z##2_c_out_dft, lines, transform_run_out<R>)
COMPLEX(z, double)
COMPLEX(c, float)
