#include "dft/compute/compute.h"
#include "dft/compute/half_spectrum.h"
#include "dft/compute/packed.h"
#include "qvx/dft_core.h"

namespace qvx::dft {
namespace {

using driver = std::int32_t(dft_descriptor**, void* input, void* output, void* work);

// The core's drivers for several threads.
template <class R, bool Forward>
std::int32_t compute_in_parallel(dft_descriptor* d, void* input, void* output, void* work) {
  constexpr bool f = Forward, wide = sizeof(R) == 8;
  const bool same = d->placement == in_place;
  if (d->conjugate_even_storage == half_spectrum) {
    constexpr driver* drivers[] = {f && wide ? qvx_dft_compute_forward_dz_out_par
                                   : f       ? qvx_dft_compute_forward_sc_out_par
                                   : wide    ? qvx_dft_compute_backward_zd_out_par
                                             : qvx_dft_compute_backward_cs_out_par,
                                   f && wide ? qvx_dft_compute_forward_dz_par
                                   : f       ? qvx_dft_compute_forward_sc_par
                                   : wide    ? qvx_dft_compute_backward_zd_par
                                             : qvx_dft_compute_backward_cs_par};
    return drivers[same](&d, input, output, work);
  }
  if (same)
    return (f && wide ? qvx_dft_compute_forward_d_par
            : f       ? qvx_dft_compute_forward_s_par
            : wide    ? qvx_dft_compute_backward_d_par
                      : qvx_dft_compute_backward_s_par)(&d, input, work);
  return (f && wide ? qvx_dft_compute_forward_d_out_par
          : f       ? qvx_dft_compute_forward_s_out_par
          : wide    ? qvx_dft_compute_backward_d_out_par
                    : qvx_dft_compute_backward_s_out_par)(&d, input, output, work);
}

// Where the data of both sides begin, and the reals of their elements.
template <class R>
struct sides {
  R *input, *output;
  int in_unit, out_unit;
};

// In place, packed data have only one side.
template <class R, bool Forward>
sides<R> sides_of(const dft_descriptor* d, void* a1, void* a2) {
  const bool same = d->placement == in_place, half = d->conjugate_even_storage == half_spectrum;
  const int in_unit = half && !Forward ? 2 : 1, out_unit = half && Forward ? 2 : 1;
  R* const input = static_cast<R*>(a1) + in_unit * d->input_offset;
  R* const output = static_cast<R*>(same ? a1 : a2) + out_unit * d->output_offset;
  return {input, same && !half ? input : output, in_unit, out_unit};
}

}  // namespace

// Arrays: data; or input, output.
template <class R, bool Forward>
std::int32_t compute_real(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(std::int64_t(d->max_work_bytes));
  if (!work) return no_memory;
  const bool same = d->placement == in_place, half = d->conjugate_even_storage == half_spectrum;
  const auto [input, output, in_unit, out_unit] = sides_of<R, Forward>(d, a1, a2);
  const std::int64_t count = d->number_of_transforms;
  return each_outer_batch(
      d, in_unit, out_unit, [&, input = input, output = output](std::int64_t in, std::int64_t out) {
        R *const x = input + in, *const y = output + (same && !half ? in : out);
        if (d->threads > 1) return compute_in_parallel<R, Forward>(d, x, y, work.get());
        if (!half) return transform_packed(d, Forward, same, count, x, y, work.get());
        return (same ? transform_half_spectrum_in_place<R>
                     : transform_half_spectrum<R>)(d, Forward, count, x, y, work.get());
      });
}

template <class R, bool Forward>
std::int32_t compute_real_line(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  const scratch<char> work(std::int64_t(d->line_work_bytes));
  if (!work) return no_memory;
  const auto all = sides_of<R, Forward>(d, a1, a2);
  return real_line<R, Forward>(all.input, all.output, d, work.get());
}

#define COMPUTE(...)                                                                            \
  template std::int32_t compute_real<__VA_ARGS__>(dft_descriptor*, void*, void*, void*, void*); \
  template std::int32_t compute_real_line<__VA_ARGS__>(dft_descriptor*, void*, void*, void*, void*);
COMPUTE(double, true)
COMPUTE(double, false)
COMPUTE(float, true)
COMPUTE(float, false)

}  // namespace qvx::dft
