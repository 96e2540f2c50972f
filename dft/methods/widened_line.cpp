#include "dft/compute/real.h"
#include "dft/methods/methods.h"

namespace qvx::dft {
namespace {

template <class R, bool Forward>
std::int32_t compute(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  dft_descriptor* const line = inner(d);
  const sides<R, Forward> all(d, a1, a2);
  const i64 n = d->length, pairs = (n - 1) / 2;
  const buffer<complex<R>> own(n);
  if (!own) return no_memory;
  complex<R>* const z = own.get();
  const packed_places places = places_of(layout(d), n);
  const bool ccs = layout(d) == fft_layout::ccs;

  if constexpr (Forward) {
    std::copy_n(all.input, n, z);
    if (const auto status = line->compute_forward(line, z, nullptr, nullptr, nullptr))
      return status;
    R* const y = all.output;
    y[0] = z[0].re;
    if (ccs) y[1] = 0;
    std::copy_n(&z[1].re, 2 * pairs, y + places.pairs);
    if (n % 2 == 0) y[places.middle] = z[n / 2].re;
    if (n % 2 == 0 && ccs) y[n + 1] = 0;
  } else {
    const R* const x = all.input;
    z[0] = x[0];
    for (i64 k = 1; k <= pairs; k++) {
      z[k] = pair(x + places.pairs + 2 * (k - 1));
      z[n - k] = conj(z[k]);
    }
    if (n % 2 == 0) z[n / 2] = x[places.middle];
    if (const auto status = line->compute_backward(line, z, nullptr, nullptr, nullptr))
      return status;
    for (i64 i = 0; i < n; i++) all.output[i] = z[i].re;
  }
  return success;
}

}  // namespace

template <class R>
std::int32_t commit_widened_line(const dft_method* method, dft_descriptor* d) {
  if (!is_single_line(d) || (!has_half_spectrum(d) && !is_packed_format(d))) return not_applicable;
  dft_descriptor* line;
  if (const auto status = create_1d(&line, precision_of<R>, complex_domain, d->length))
    return status;
  line->forward_scale = d->forward_scale;
  line->backward_scale = d->backward_scale;
  return commit_inner(method, d, line, &compute<R, true>, &compute<R, false>);
}
template std::int32_t commit_widened_line<float>(const dft_method*, dft_descriptor*);
template std::int32_t commit_widened_line<double>(const dft_method*, dft_descriptor*);

}  // namespace qvx::dft
