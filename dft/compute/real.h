// Lines of real values, their half spectra and their packed spectra.
#pragma once

#include "dft/compute/complex.h"

namespace qvx::dft {

template <class R>
bool are_rows(const fft_reals<R>& reals, const fft_lines<R>& spectra) {
  return reals.stride == 1 && spectra.stride == 2 && interleaved_parts(spectra);
}

// Forward with the node's routine. The engine takes all lines as they are.
template <class R>
std::int32_t to_spectra(dft_line_routine* routine, dft_descriptor* node, const fft_reals<R>& from,
                        const fft_lines<R>& to, std::int64_t count, void* work) {
  const std::int64_t n = node->length;
  if (routine != &real_line<R, true>)
    return transform_lines(routine, node, from, n, to, n / 2 + 1, count, work);
  const R scale = node->*fields<R>::scale[true];
  if (const auto transform = short_real<R>(n, true); transform && are_rows(from, to))
    transform(from.first, from.distance, to.re, to.distance, count, false, scale);
  else
    fft_dft_fwd_half<R>(real_spec<R>(node), from, to, count, scale, work);
  return success;
}

template <class R>
void from_spectra(const dft_descriptor* node, const fft_lines<R>& from, const fft_reals<R>& to,
                  std::int64_t count, void* work) {
  const R scale = node->*fields<R>::scale[false];
  if (const auto transform = short_real<R>(node->length, false); transform && are_rows(to, from))
    transform(from.re, from.distance, to.first, to.distance, count, false, scale);
  else
    fft_dft_bwd_half<R>(real_spec<R>(node), from, to, count, scale, work);
}

// Where a packed spectrum of n reals lies: how many reals it has, where its first complex value
// begins, and where the real one of index n / 2 is (for even n).
struct packed_places {
  std::int64_t reals, pairs, middle;
};

inline packed_places places_of(fft_layout layout, std::int64_t n) {
  if (layout == fft_layout::ccs) return {2 * (n / 2 + 1), 2, n};
  if (layout == fft_layout::pack) return {n, 1, n - 1};
  return {n, n % 2 ? 1 : 2, 1};
}

// The layout `ccs` is a half spectrum whose parts are as far apart as the reals.
template <class R>
fft_lines<R> half_spectra(const fft_reals<R>& packed) {
  return {packed.first, packed.first + packed.stride, 2 * packed.stride, packed.distance};
}

// Packed lines of a node in the layout of its routine.
template <class R, bool Forward>
std::int32_t packed_lines(dft_line_routine* routine, dft_descriptor* node, const fft_reals<R>& from,
                          const fft_reals<R>& to, std::int64_t count, void* work) {
  const std::int64_t n = node->length;
  if (routine != &real_line<R, Forward> || from.stride != 1 || to.stride != 1)
    return transform_lines(routine, node, from, n, to, n, count, work);
  real_rows<R, Forward>(node, line_layout(node, Forward), from.first, from.distance, to.first,
                        to.distance, count, work);
  return success;
}

template <class R>
std::int32_t to_packed(dft_line_routine* routine, dft_descriptor* node, const fft_reals<R>& from,
                       const fft_reals<R>& to, std::int64_t count, void* work) {
  if (is_ccs(node)) return to_spectra(routine, node, from, half_spectra(to), count, work);
  return packed_lines<R, true>(routine, node, from, to, count, work);
}

// Backward from the user's layout, whatever the node's own routine reads.
template <class R>
std::int32_t from_packed(dft_descriptor* node, const fft_reals<R>& from, const fft_reals<R>& to,
                         std::int64_t count, void* work) {
  if (!is_ccs(node))
    return packed_lines<R, false>(&real_line<R, false>, node, from, to, count, work);
  from_spectra(node, half_spectra(from), to, count, work);
  return success;
}

}  // namespace qvx::dft
