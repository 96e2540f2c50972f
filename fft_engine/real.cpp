// Real transforms. Even lengths run as complex ones of half the length, odd ones as complex ones
// whose imaginary parts are zero.
#include <algorithm>

#include "fft_engine/odd_rows.h"
#include "fft_engine/real_columns.h"
#include "fft_engine/recombine.h"

namespace qvx {

using namespace fft;

namespace {

template <class R>
void next(fft_reals<R>& lines, std::int64_t count) {
  lines.first += count * lines.distance;
}
template <class R>
void next(fft_lines<R>& lines, std::int64_t count) {
  lines.re += count * lines.distance;
  lines.im += count * lines.distance;
}

// Calls body(first lines of source and destination, how many) for the lines in turn.
template <class From, class To, class Body>
void in_turn(From from, To to, std::int64_t count, std::int64_t most, const Body& body) {
  for (; count > 0; count -= most) {
    const std::int64_t now = std::min(most, count);
    body(from, to, now);
    next(from, now);
    next(to, now);
  }
}

// Rows, as many at a time as stay in the cache for their second half.
template <class R>
std::int64_t rows_at_once(const fft_dft_spec<R>& spec) {
  return std::max<std::int64_t>(1, 4096 / spec.length);
}

// From pairs of reals to the spectrum of 2 h of them, and back.
template <class R>
void to_spectrum(complex<R>* z, std::int64_t h, const complex<R>* twiddles, fft_layout layout) {
  recombine_row<R, false>(z, z, h, 1, h / 2 + 1, twiddles + 1);
  const complex<R> both = real_ends(R(2) * z[0]);
  if (layout == fft_layout::ccs) {
    z[0] = both.re;
    z[h] = both.im;
  } else {
    z[0] = both;
    if (layout == fft_layout::pack) std::rotate(&z->re + 1, &z->re + 2, &z->re + 2 * h);
  }
}

template <class R>
void from_spectrum(const R* spectrum, complex<R>* z, std::int64_t h, const complex<R>* twiddles,
                   fft_layout layout) {
  const auto* from = reinterpret_cast<const complex<R>*>(spectrum);
  complex<R> both = from[0];
  if (layout == fft_layout::ccs) {
    both.im = from[h].re;
  } else if (layout == fft_layout::pack) {
    R* const reals = &z->re;
    if (spectrum != reals) std::copy_n(spectrum, 2 * h, reals);
    std::rotate(reals + 1, reals + 2 * h - 1, reals + 2 * h);
    both = z[0];
    from = z;
  }
  z[0] = real_ends(both);
  recombine_row<R, true>(from, z, h, 1, h / 2 + 1, twiddles + 1);
}

}  // namespace

template <class R>
void fft_dft_fwd_r(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                   fft_reals<std::type_identity_t<R>> spectrum, std::int64_t count,
                   fft_layout layout, std::type_identity_t<R> scale, void* work) {
  if (spec.length % 2)
    return odd_rows<R>(spec, layout == fft_layout::ccs ? 2 : 1, scale, work)
        .forward(source.first, source.distance, spectrum.first, spectrum.distance, count);
  in_turn(source, spectrum, count, rows_at_once(spec),
          [&](const fft_reals<const R>& x, const fft_reals<R>& y, std::int64_t now) {
            fft_dft_fwd(spec, pairs(x), pairs(y), now, scale / 2, work);
            for (std::int64_t t = 0; t < now; t++)
              to_spectrum(reinterpret_cast<complex<R>*>(y.first + t * y.distance), spec.length / 2,
                          spec.real_twiddles.get(), layout);
          });
}

template <class R>
void fft_dft_bwd_r(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> spectrum,
                   fft_reals<std::type_identity_t<R>> destination, std::int64_t count,
                   fft_layout layout, std::type_identity_t<R> scale, void* work) {
  if (spec.length % 2)
    return odd_rows<R>(spec, layout == fft_layout::ccs ? 2 : 1, scale, work)
        .backward(spectrum.first, spectrum.distance, destination.first, destination.distance,
                  count);
  in_turn(spectrum, destination, count, rows_at_once(spec),
          [&](const fft_reals<const R>& x, const fft_reals<R>& y, std::int64_t now) {
            for (std::int64_t t = 0; t < now; t++)
              from_spectrum(x.first + t * x.distance,
                            reinterpret_cast<complex<R>*>(y.first + t * y.distance),
                            spec.length / 2, spec.real_twiddles.get(), layout);
            fft_dft_bwd(spec, pairs(y), pairs(y), now, scale, work);
          });
}

template <class R>
void fft_dft_fwd_half(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                      fft_lines<std::type_identity_t<R>> spectrum, std::int64_t count,
                      std::type_identity_t<R> scale, void* work) {
  in_turn(source, spectrum, count, most_columns<R>,
          [&](const fft_reals<const R>& x, const fft_lines<R>& y, std::int64_t now) {
            column_block<R>(spec, now, work).forward(x, y, scale);
          });
}

template <class R>
void fft_dft_bwd_half(const fft_dft_spec<R>& spec,
                      fft_lines<const std::type_identity_t<R>> spectrum,
                      fft_reals<std::type_identity_t<R>> destination, std::int64_t count,
                      std::type_identity_t<R> scale, void* work) {
  in_turn(spectrum, destination, count, most_columns<R>,
          [&](const fft_lines<const R>& x, const fft_reals<R>& y, std::int64_t now) {
            column_block<R>(spec, now, work).backward(x, y, scale);
          });
}

#define INSTANTIATE(R)                                                                     \
  template void fft_dft_fwd_r(const fft_dft_spec<R>&, fft_reals<const R>, fft_reals<R>,    \
                              std::int64_t, fft_layout, R, void*);                         \
  template void fft_dft_bwd_r(const fft_dft_spec<R>&, fft_reals<const R>, fft_reals<R>,    \
                              std::int64_t, fft_layout, R, void*);                         \
  template void fft_dft_fwd_half(const fft_dft_spec<R>&, fft_reals<const R>, fft_lines<R>, \
                                 std::int64_t, R, void*);                                  \
  template void fft_dft_bwd_half(const fft_dft_spec<R>&, fft_lines<const R>, fft_reals<R>, \
                                 std::int64_t, R, void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
