// Pairs of reals are complex values. The transform of these is recombined to that of the reals, a
// share by each thread.
#include "common/roots.h"
#include "dft/compute/real.h"
#include "dft/compute/shares.h"
#include "dft/methods/methods.h"
#include "fft_engine/recombine.h"

namespace qvx::dft {
namespace {

// Values 1 to h - 1 of a line of 2 h reals. The twiddles -i exp(-pi i k / h) are made for a block
// at a time, as the products of two. A thread's share is worth its start.
template <class R, bool Backward>
std::int32_t recombine(const dft_descriptor* d, const complex<R>* from, complex<R>* to) {
  constexpr i64 block = 256, least_share = 8192;
  const i64 h = d->length / 2, end = h / 2 + 1;
  const roots_of_unity root(4 * d->length);
  return in_shares(d, (end + least_share - 1) / least_share, [&](i64 first_share, i64 shares) {
    complex<R> steps[block], twiddles[block];
    for (i64 i = 0; i < block; i++) steps[i] = complex<R>(root(4 * i));
    const i64 first = first_share * least_share, share_end = first + shares * least_share;
    for (i64 k = first; k < std::min(share_end, end); k += block) {
      const complex<R> turn(root(4 * k + d->length));
      for (i64 i = 0; i < block; i++) twiddles[i] = turn * steps[i];
      const i64 skipped = k == 0;  // value 0 is for the caller
      fft::recombine_row<R, Backward>(from, to, h, k + skipped, std::min(k + block, end),
                                      twiddles + skipped);
    }
    return std::int32_t(success);
  });
}

template <class R, bool Forward>
std::int32_t compute(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  dft_descriptor* const pairs = inner(d);
  const sides<R, Forward> all(d, a1, a2);
  auto* const x = reinterpret_cast<complex<R>*>(all.input);
  auto* const z = reinterpret_cast<complex<R>*>(all.output);
  const i64 h = d->length / 2;
  const bool ccs = is_ccs(d);
  if constexpr (Forward) {
    if (const auto status = pairs->compute_forward(pairs, x, z, nullptr, nullptr)) return status;
    const auto status = recombine<R, false>(d, z, z);
    const complex<R> ends = fft::real_ends(R(2) * z[0]);
    z[0] = ccs ? complex<R>(ends.re) : ends;
    if (ccs) z[h] = ends.im;
    return status;
  } else {
    // In place, the first step would lose the spectrum if the second one had no memory. So a row of
    // the engine has its work memory before, and other lines, which ask for their own, begin in
    // another array.
    const bool is_row = pairs->flags & direct && pairs->complex_spec;
    const buffer<char> memory(is_row ? fft_dft_spec_line_size(complex_spec<R>(pairs))
                                     : h * i64(sizeof(complex<R>)));
    if (!memory) return no_memory;
    auto* const between = is_row ? z : reinterpret_cast<complex<R>*>(memory.get());
    const complex<R> ends = ccs ? complex<R>(x[0].re, x[h].re) : x[0];
    if (const auto status = recombine<R, true>(d, x, between)) return status;
    between[0] = fft::real_ends(ends);
    if (!is_row) return pairs->compute_backward(pairs, between, z, nullptr, nullptr);
    fft_dft_row<R>(complex_spec<R>(pairs), z, z, false, pairs->*fields<R>::scale[false],
                   memory.get());
    return success;
  }
}

}  // namespace

template <class R>
std::int32_t commit_halved_line(const dft_method* method, dft_descriptor* d) {
  if (d->number_of_user_threads > 1) d->threads = 1;
  const i64 n = d->length;
  const bool shifted =
      is_in_place(d) && has_half_spectrum(d) && (d->input_offset || d->output_offset);
  // Fixed: who commits a descriptor can read that lines from this length on keep their threads.
  if (!is_single_line(d) || n % 2 || n < 16384 || (d->threads < 2 && !is_very_long<R>(n)) ||
      shifted || layout(d) == fft_layout::pack || (!has_half_spectrum(d) && !is_packed_format(d)))
    return not_applicable;
  dft_descriptor* pairs;
  if (const auto status = create_1d(&pairs, precision_of<R>, complex_domain, n / 2)) return status;
  pairs->placement = out_of_place;  // for the first step; the last one is called with one array
  pairs->forward_scale = d->forward_scale / 2;
  pairs->backward_scale = d->backward_scale;
  return commit_inner(method, d, pairs, &compute<R, true>, &compute<R, false>);
}
template std::int32_t commit_halved_line<float>(const dft_method*, dft_descriptor*);
template std::int32_t commit_halved_line<double>(const dft_method*, dft_descriptor*);

}  // namespace qvx::dft
