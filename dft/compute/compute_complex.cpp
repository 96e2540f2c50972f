#include "dft/compute/complex.h"
#include "dft/compute/compute.h"
#include "qvx/dft_core.h"

namespace qvx::dft {
namespace {

// The core's driver for several threads.
template <class R, bool Forward>
std::int32_t compute_in_parallel(dft_descriptor* d, void* input, void* output, void* work) {
  constexpr bool z = sizeof(R) == 8;
  if (d->placement == in_place)
    return (Forward ? z ? qvx_dft_compute_forward_z_par : qvx_dft_compute_forward_c_par
            : z     ? qvx_dft_compute_backward_z_par
                    : qvx_dft_compute_backward_c_par)(&d, input, work);
  return (Forward ? z ? qvx_dft_compute_forward_z_out_par : qvx_dft_compute_forward_c_out_par
          : z     ? qvx_dft_compute_backward_z_out_par
                  : qvx_dft_compute_backward_c_out_par)(&d, input, output, work);
}

}  // namespace

// Arrays: data; input, output; or the pairs of these with split storage.
template <class R, bool Forward>
std::int32_t compute_complex(dft_descriptor* d, void* a1, void* a2, void* a3, void* a4) {
  const scratch<char> work(std::int64_t(d->max_work_bytes));
  if (!work) return no_memory;
  const bool same = d->placement == in_place, parts = d->complex_storage == split;
  const auto array = [&](void* first, void* second, std::int64_t offset) {
    return parts ? values<R>{static_cast<R*>(first), static_cast<R*>(second)} + offset
                 : interleaved_values<R>(first) + 2 * offset;
  };
  const values<R> input = array(a1, a2, d->input_offset);
  const values<R> output = same    ? input
                           : parts ? array(a3, a4, d->output_offset)
                                   : array(a2, a2, d->output_offset);
  const int unit = parts ? 1 : 2;
  return each_outer_batch(d, unit, unit, [&](std::int64_t in, std::int64_t out) {
    const values<R> x = input + in, y = output + out;
    return d->threads > 1 && !parts
               ? compute_in_parallel<R, Forward>(d, x.re, y.re, work.get())
               : transform_complex_batch(d, Forward, same, d->number_of_transforms, x, y,
                                         work.get());
  });
}

template <class R, bool Forward>
std::int32_t compute_complex_line(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(std::int64_t(d->line_work_bytes));
  if (!work) return no_memory;
  auto* const input = static_cast<complex<R>*>(a1) + d->input_offset;
  auto* const output =
      d->placement == in_place ? input : static_cast<complex<R>*>(a2) + d->output_offset;
  return complex_line<R, Forward>(input, output, d, work.get());
}

#define COMPUTE(...)                                                                               \
  template std::int32_t compute_complex<__VA_ARGS__>(dft_descriptor*, void*, void*, void*, void*); \
  template std::int32_t compute_complex_line<__VA_ARGS__>(dft_descriptor*, void*, void*, void*,    \
                                                          void*);
COMPUTE(double, true)
COMPUTE(double, false)
COMPUTE(float, true)
COMPUTE(float, false)

}  // namespace qvx::dft
