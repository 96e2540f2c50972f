// Lines of real values, their half spectra and their packed spectra.
#pragma once

#include "dft/compute/complex.h"

namespace qvx::dft {

inline bool has_half_spectrum(const dft_descriptor* d) {
  return d->conjugate_even_storage == half_spectrum;
}

// Where the data of both sides begin, and the reals of their elements. In place, packed data have
// only one side.
template <class R, bool Forward>
struct sides {
  int in_unit, out_unit;
  R *input, *output;

  sides(const dft_descriptor* d, void* a1, void* a2) {
    const bool half = has_half_spectrum(d), same = is_in_place(d);
    in_unit = half && !Forward ? 2 : 1;
    out_unit = half && Forward ? 2 : 1;
    input = static_cast<R*>(a1) + in_unit * d->input_offset;
    output = same && !half ? input : static_cast<R*>(same ? a1 : a2) + out_unit * d->output_offset;
  }
};

// Forward with the node's routine.
template <class R>
std::int32_t to_spectra(dft_line_routine* routine, dft_descriptor* node, const fft_reals<R>& from,
                        const fft_lines<R>& to, i64 count, void* work) {
  const i64 n = node->length, half = n / 2 + 1;
  if (routine != &real_line<R, true>)
    return line_by_line(routine, node, from, n, to, half, count, work);
  if (are_rows(from) && are_rows(to))
    return real_rows<R, true>(node, fft_layout::ccs, from, rows(to), count, work);
  const auto& spec = real_spec<R>(node);
  return with_work(spec, work, [&](void* area) {
    if (fft_dft_fwd_half<R>(spec, from, to, count, node->*fields<R>::scale[true], area))
      return std::int32_t(success);
    return through_block(from, n, to, half, count, [&](fft_reals<R> x, fft_reals<R> y, i64 lines) {
      return real_rows<R, true>(node, fft_layout::ccs, x, y, lines, area);
    });
  });
}

template <class R>
std::int32_t from_spectra(const dft_descriptor* node, const fft_lines<R>& from,
                          const fft_reals<R>& to, i64 count, void* work) {
  const i64 n = node->length, half = n / 2 + 1;
  if (are_rows(from) && are_rows(to))
    return real_rows<R, false>(node, fft_layout::ccs, rows(from), to, count, work);
  const auto& spec = real_spec<R>(node);
  return with_work(spec, work, [&](void* area) {
    // Rows keep the bits of rows: threads leave those of a plane in the destination.
    if (!are_rows(from) &&
        fft_dft_bwd_half<R>(spec, from, to, count, node->*fields<R>::scale[false], area))
      return std::int32_t(success);
    return through_block(from, half, to, n, count, [&](fft_reals<R> x, fft_reals<R> y, i64 lines) {
      return real_rows<R, false>(node, fft_layout::ccs, x, y, lines, area);
    });
  });
}

// Where a packed spectrum of n reals lies: how many reals it has, where its first complex value
// begins, and where the real one of index n / 2 is (for even n).
struct packed_places {
  i64 reals, pairs, middle;
};

inline packed_places places_of(fft_layout layout, i64 n) {
  if (layout == fft_layout::ccs) return {2 * (n / 2 + 1), 2, n};
  if (layout == fft_layout::pack) return {n, 1, n - 1};
  return {n, n % 2 ? 1 : 2, 1};
}

// The layout `ccs` is a half spectrum whose parts are as far apart as the reals.
template <class R>
fft_lines<R> as_half_spectra(const fft_reals<R>& packed) {
  return {packed.first, packed.first + packed.stride, 2 * packed.stride, packed.distance};
}

// Lines of reals in the layout of the node's routine: n_in of each go in, n_out come out.
template <class R, bool Forward>
std::int32_t packed_lines(dft_line_routine* routine, dft_descriptor* node, const fft_reals<R>& from,
                          i64 n_in, const fft_reals<R>& to, i64 n_out, i64 count, void* work) {
  if (routine != &real_line<R, Forward>)
    return line_by_line(routine, node, from, n_in, to, n_out, count, work);
  return through_rows(from, n_in, to, n_out, count, [&](fft_reals<R> x, fft_reals<R> y, i64 lines) {
    return real_rows<R, Forward>(node, line_layout(node, Forward), x, y, lines, work);
  });
}

template <class R>
std::int32_t to_packed(dft_line_routine* routine, dft_descriptor* node, const fft_reals<R>& from,
                       const fft_reals<R>& to, i64 count, void* work) {
  if (is_ccs(node)) return to_spectra(routine, node, from, as_half_spectra(to), count, work);
  const i64 n = node->length;
  return packed_lines<R, true>(routine, node, from, n, to, n, count, work);
}

// Backward from the user's layout, whatever the node's own routine reads.
template <class R>
std::int32_t from_packed(dft_descriptor* node, const fft_reals<R>& from, const fft_reals<R>& to,
                         i64 count, void* work) {
  if (is_ccs(node)) return from_spectra(node, as_half_spectra(from), to, count, work);
  const i64 n = node->length;
  return packed_lines<R, false>(&real_line<R, false>, node, from, n, to, n, count, work);
}

}  // namespace qvx::dft
