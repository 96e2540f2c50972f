// Real transforms. Even lengths run as complex ones of half the length, odd ones as several shorter
// ones.
#include <algorithm>

#include "common/cache.h"
#include "fft_engine/convolution.h"
#include "fft_engine/kernels/real_codelets.h"
#include "fft_engine/kernels/real_line_codelets.h"
#include "fft_engine/real_columns.h"
#include "fft_engine/recombine.h"

namespace qvx {

using namespace fft;

namespace {

// Calls body(first lines of source and destination, how many) for the lines in turn.
template <class From, class To, class Body>
void in_turn(From from, To to, i64 count, i64 most, const Body& body) {
  for (; count > 0; count -= most) {
    const i64 now = std::min(most, count);
    body(from, to, now);
    from = skip(from, now);
    to = skip(to, now);
  }
}

// Rows, as many at a time as stay in the cache for their second half. Long ones that are fetched
// come one by one.
template <class R>
i64 rows_at_once(const fft_dft_spec<R>& spec, i64 count) {
  const bool alone = count == 1 || (spec.fetches_rows() && !spec.codelet);
  return alone ? 1 : std::max<i64>(1, 4096 / spec.length);
}

// The complex transforms of rows of pairs. One that is alone has a shorter way.
template <class R>
void transform_pairs(const fft_dft_spec<R>& spec, const fft_reals<const R>& from,
                     const fft_reals<R>& to, i64 count, bool forward, R scale, void* work) {
  if (are_alone(from, to))
    return fft_dft_row(spec, reinterpret_cast<const complex<R>*>(from.first),
                       reinterpret_cast<complex<R>*>(to.first), forward, scale, work);
  fft_dft_lines(spec, pairs(from), pairs(to), count, forward, scale, work);
}

// From pairs of reals to the spectrum of 2 h of them, and back.
template <class R>
void to_spectrum(complex<R>* z, i64 h, const complex<R>* twiddles, fft_layout layout) {
  recombine_row<R, false>(z, z, h, 1, h / 2 + 1, twiddles + 1);
  z[0] = real_ends(R(2) * z[0]);
  if (layout == fft_layout::ccs) {
    z[h] = z[0].im;
    z[0].im = 0;
  }
}

template <class R>
void from_spectrum(const R* spectrum, complex<R>* z, i64 h, const complex<R>* twiddles,
                   fft_layout layout) {
  const auto* from = reinterpret_cast<const complex<R>*>(spectrum);
  const R middle = layout == fft_layout::ccs ? from[h].re : from[0].im;
  z[0] = real_ends(complex<R>(from[0].re, middle));
  recombine_row<R, true>(from, z, h, 1, h / 2 + 1, twiddles + 1);
}

// A line of odd length n = f m, with m = spec.served, is a matrix of f rows. Its columns are
// transformed first; their values k and f - k are conjugates, so rows 0 to f / 2 are enough. Row k,
// with its values j turned by exp(-2 pi i j k / n) and then transformed, has the values k, k + f,
// k + 2 f, ... of the spectrum and, past the middle, the conjugates of ..., 2 f - k, f - k.
//
// In the spectrum value 1 comes after `parts` reals: 1 when value 0 has no imaginary part. The work
// memory begins with the complex rows.
template <class R>
void odd_to_spectrum(const fft_dft_spec<R>& spec, const R* from, R* to, int parts, R scale,
                     void* work) {
  const i64 m = spec.served, f = spec.length / m, half = f / 2;
  auto* const z = static_cast<complex<R>*>(work);
  const fft_lines<R> rows = fft_values(z, 1, m);
  real_line_codelet_of<R>(f, true)(from, m, 1, &z->re, 2 * m, 2, m, false, 1);
  multiply(z + m, spec.real_twiddles.get(), z + m, half * m);
  fft_dft_lines(spec, rows, rows, half + 1, true, scale, z + spec.work_values);
  to[0] = z[0].re;
  if (parts == 2) to[1] = 0;
  auto* const x = reinterpret_cast<complex<R>*>(to + parts) - 1;
  for (i64 k = 0; k <= half; k++) {
    const complex<R>* const row = z + k * m;
    for (i64 i = k == 0; i <= m / 2; i++) x[i * f + k] = row[i];
    for (i64 i = 1; k > 0 && i <= m / 2; i++) x[i * f - k] = conj(row[m - i]);
  }
}

template <class R>
void odd_from_spectrum(const fft_dft_spec<R>& spec, const R* from, R* to, int parts, R scale,
                       void* work) {
  const i64 m = spec.served, f = spec.length / m, half = f / 2;
  auto* const z = static_cast<complex<R>*>(work);
  const fft_lines<R> rows = fft_values(z, 1, m);
  const auto* const x = reinterpret_cast<const complex<R>*>(from + parts) - 1;
  z[0] = from[0];
  for (i64 k = 0; k <= half; k++) {
    complex<R>* const row = z + k * m;
    for (i64 i = k == 0; i <= m / 2; i++) row[i] = x[i * f + k];
    for (i64 i = 1; i <= m / 2; i++) row[m - i] = conj(x[i * f - k]);
  }
  fft_dft_lines(spec, rows, rows, half + 1, false, scale, z + spec.work_values);
  multiply(z + m, spec.real_twiddles.get(), z + m, half * m, true, true);
  real_line_codelet_of<R>(f, false)(&z->re, 2 * m, 2, to, m, 1, m, false, 1);
}

// Whole rows of short lengths, side by side unless there is only one. False: there is no code for
// them.
template <class R>
bool run_codelet(const fft_dft_spec<R>& spec, bool forward, const fft_reals<const R>& from,
                 const fft_reals<R>& to, i64 count, fft_layout layout, R scale) {
  const bool perm = layout != fft_layout::ccs;
  if (!are_alone(from, to) && spec.rows_side_by_side) {
    real_line_codelet_of<R>(spec.length, forward)(from.first, forward ? 1 : 2, from.distance,
                                                  to.first, forward ? 2 : 1, to.distance, count,
                                                  perm, scale);
    return true;
  }
  const auto codelet = real_codelet_of<R>(spec.length, forward);
  if (!codelet) return false;
  constexpr i64 size = sizeof(R);
  if (count > 40 && spec.length <= 6 &&
      (are_pages_apart(from.distance * size) || are_pages_apart(to.distance * size)))
    // As for complex lines (codelets_code.h), a call for each keeps them in the cache.
    for (i64 t = 0; t < count; t++)
      codelet(from.first + t * from.distance, 0, to.first + t * to.distance, 0, 1, perm, scale);
  else
    codelet(from.first, from.distance, to.first, to.distance, count, perm, scale);
  return true;
}

// Whether real lines and their half spectra are done as they lie.
template <class R>
bool lie_ready(const fft_dft_spec<R>& spec, bool forward, bool has_codelet,
               const fft_reals<const R>& reals, const fft_lines<const R>& spectra) {
  if (!is_interleaved(spectra) || are_alone(reals, spectra) ||
      (are_rows(reals) && are_rows(spectra)))
    return false;
  if (reals.distance == 1 && !are_rows(reals) && are_columns(spectra))
    return has_codelet || spec.columns;
  return has_codelet && !spec.places.crowded[forward];
}

}  // namespace

template <class R>
void fft_dft_fwd_r(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                   fft_reals<std::type_identity_t<R>> spectrum, i64 count, fft_layout layout,
                   std::type_identity_t<R> scale, void* work) {
  const i64 n = spec.length;
  if (layout == fft_layout::pack && n % 2 == 0)  // `perm` with value n / 2 at the end
    return in_turn(source, spectrum, count, rows_at_once(spec, count),
                   [&](const fft_reals<const R>& x, const fft_reals<R>& y, i64 now) {
                     fft_dft_fwd_r(spec, x, y, now, fft_layout::perm, scale, work);
                     for (i64 t = 0; t < now; t++) {
                       R* const row = y.first + t * y.distance;
                       std::rotate(row + 1, row + 2, row + n);
                     }
                   });
  if (run_codelet<R>(spec, true, source, spectrum, count, layout, scale)) return;
  if (spec.length % 2) {
    for (i64 t = 0; t < count; t++)
      odd_to_spectrum<R>(spec, source.first + t * source.distance,
                         spectrum.first + t * spectrum.distance, layout == fft_layout::ccs ? 2 : 1,
                         scale, work);
    return;
  }
  in_turn(source, spectrum, count, rows_at_once(spec, count),
          [&](const fft_reals<const R>& x, const fft_reals<R>& y, i64 now) {
            transform_pairs<R>(spec, x, y, now, true, scale / 2, work);
            for (i64 t = 0; t < now; t++)
              to_spectrum(reinterpret_cast<complex<R>*>(y.first + t * y.distance), spec.length / 2,
                          spec.real_twiddles.get(), layout);
          });
}

template <class R>
void fft_dft_bwd_r(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> spectrum,
                   fft_reals<std::type_identity_t<R>> destination, i64 count, fft_layout layout,
                   std::type_identity_t<R> scale, void* work) {
  const i64 n = spec.length;
  if (layout == fft_layout::pack && n % 2 == 0)
    return in_turn(spectrum, destination, count, rows_at_once(spec, count),
                   [&](const fft_reals<const R>& x, const fft_reals<R>& y, i64 now) {
                     for (i64 t = 0; t < now; t++) {
                       const R* const from = x.first + t * x.distance;
                       R* const row = y.first + t * y.distance;
                       if (from != row) std::copy_n(from, n, row);
                       std::rotate(row + 1, row + n - 1, row + n);
                     }
                     fft_dft_bwd_r<R>(spec, y, y, now, fft_layout::perm, scale, work);
                   });
  if (run_codelet<R>(spec, false, spectrum, destination, count, layout, scale)) return;
  if (spec.length % 2) {
    for (i64 t = 0; t < count; t++)
      odd_from_spectrum<R>(spec, spectrum.first + t * spectrum.distance,
                           destination.first + t * destination.distance,
                           layout == fft_layout::ccs ? 2 : 1, scale, work);
    return;
  }
  in_turn(spectrum, destination, count, rows_at_once(spec, count),
          [&](const fft_reals<const R>& x, const fft_reals<R>& y, i64 now) {
            for (i64 t = 0; t < now; t++) {
              const R* const row = x.first + t * x.distance;
              if (spec.fetches_rows()) fetch(row + x.distance, n * i64(sizeof(R)));
              from_spectrum(row, reinterpret_cast<complex<R>*>(y.first + t * y.distance), n / 2,
                            spec.real_twiddles.get(), layout);
            }
            transform_pairs<R>(spec, y, y, now, false, scale, work);
          });
}

template <class R>
bool fft_dft_fwd_half(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                      fft_lines<std::type_identity_t<R>> spectrum, i64 count,
                      std::type_identity_t<R> scale, void* work) {
  const auto codelet = real_line_codelet_of<R>(spec.length, true);
  if (!lie_ready<R>(spec, true, codelet, source, spectrum)) return false;
  if (codelet)
    codelet(source.first, source.stride, source.distance, spectrum.re, spectrum.stride,
            spectrum.distance, count, false, scale);
  else
    in_turn(source, spectrum, count, most_columns<R>,
            [&](const fft_reals<const R>& x, const fft_lines<R>& y, i64 now) {
              column_block<R>(spec, now, work).forward(x, y, scale);
            });
  return true;
}

template <class R>
bool fft_dft_bwd_half(const fft_dft_spec<R>& spec,
                      fft_lines<const std::type_identity_t<R>> spectrum,
                      fft_reals<std::type_identity_t<R>> destination, i64 count,
                      std::type_identity_t<R> scale, void* work) {
  const auto codelet = spec.block_backward ? nullptr : real_line_codelet_of<R>(spec.length, false);
  if (!lie_ready<R>(spec, false, codelet, destination, spectrum)) return false;
  if (codelet)
    codelet(spectrum.re, spectrum.stride, spectrum.distance, destination.first, destination.stride,
            destination.distance, count, false, scale);
  else
    in_turn(spectrum, destination, count, most_columns<R>,
            [&](const fft_lines<const R>& x, const fft_reals<R>& y, i64 now) {
              column_block<R>(spec, now, work).backward(x, y, scale);
            });
  return true;
}

#define INSTANTIATE(R)                                                                             \
  template void fft_dft_fwd_r(const fft_dft_spec<R>&, fft_reals<const R>, fft_reals<R>, i64,       \
                              fft_layout, R, void*);                                               \
  template void fft_dft_bwd_r(const fft_dft_spec<R>&, fft_reals<const R>, fft_reals<R>, i64,       \
                              fft_layout, R, void*);                                               \
  template bool fft_dft_fwd_half(const fft_dft_spec<R>&, fft_reals<const R>, fft_lines<R>, i64, R, \
                                 void*);                                                           \
  template bool fft_dft_bwd_half(const fft_dft_spec<R>&, fft_lines<const R>, fft_reals<R>, i64, R, \
                                 void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
