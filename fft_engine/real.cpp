// Real transforms. Even lengths run as complex ones of half the length, odd ones as complex ones
// whose imaginary parts are zero.
#include <algorithm>

#include "fft_engine/spec.h"

namespace qvx {
namespace {

// Between the spectrum Z of x[0] + i x[1], x[2] + i x[3], ... and the spectrum X of x, both of h
// values, the place of Im X[0] holding X[h]:
//
//   X[k] = (Z[k] + conj Z[h-k]) / 2 - i w^k (Z[k] - conj Z[h-k]) / 2,   w = exp(-pi i / h)
template <class R>
void join_halves(complex<R>* z, const complex<R>* w, std::int64_t h) {
  z[0] = {z[0].re + z[0].im, z[0].re - z[0].im};
  for (std::int64_t k = 1; k <= h / 2; k++) {
    const complex<R> a = z[k] * R(0.5), b = conj(z[h - k]) * R(0.5);
    const complex<R> even = a + b, odd = (a - b) * complex<R>(w[k].im, -w[k].re);
    z[h - k] = conj(even - odd);
    z[k] = even + odd;
  }
}

template <class R>
void split_halves(complex<R>* z, const complex<R>* w, std::int64_t h) {
  z[0] = {z[0].re + z[0].im, z[0].re - z[0].im};
  for (std::int64_t k = 1; k <= h / 2; k++) {
    const complex<R> a = z[k], b = conj(z[h - k]);
    const complex<R> even = a + b, odd = (a - b) * complex<R>(w[k].im, w[k].re);
    z[h - k] = conj(even - odd);
    z[k] = even + odd;
  }
}

template <class R>
void from_perm(R* x, std::int64_t n, fft_layout layout) {
  if (layout == fft_layout::ccs) {
    if (n % 2) {
      std::copy_backward(x + 1, x + n, x + n + 1);
    } else {
      x[n] = x[1];
      x[n + 1] = 0;
    }
    x[1] = 0;
  } else if (layout == fft_layout::pack && n % 2 == 0) {
    std::rotate(x + 1, x + 2, x + n);
  }
}

template <class R>
void to_perm(const R* x, R* y, std::int64_t n, fft_layout layout) {
  const R first = x[0];
  if (layout == fft_layout::ccs && n % 2) {
    std::copy(x + 2, x + n + 1, y + 1);
  } else if (layout == fft_layout::ccs || (layout == fft_layout::pack && n % 2 == 0)) {
    const bool packed = layout == fft_layout::pack;
    const R last = x[packed ? n - 1 : n];
    if (packed)
      std::copy_backward(x + 1, x + n - 1, y + n);
    else if (x != y)
      std::copy(x + 2, x + n, y + 2);
    y[1] = last;
  } else if (x != y) {
    std::copy(x + 1, x + n, y + 1);
  }
  y[0] = first;
}

}  // namespace

template <class R>
void fft_dft_fwd_r(const fft_dft_spec<R>& spec, const std::type_identity_t<R>* source,
                   std::type_identity_t<R>* spectrum, fft_layout layout,
                   std::type_identity_t<R> scale, void* work) {
  const std::int64_t n = spec.length;
  if (n % 2 == 0) {
    auto* z = reinterpret_cast<complex<R>*>(spectrum);
    fft_dft_fwd(spec, fft_values(reinterpret_cast<const complex<R>*>(source)), fft_values(z), 1,
                scale, work);
    join_halves(z, spec.real_twiddles.get(), n / 2);
  } else {
    R *re = static_cast<R*>(work), *im = re + n;
    std::copy(source, source + n, re);
    std::fill(im, im + n, R(0));
    fft_dft_fwd(spec, fft_values(re, im), fft_values(re, im), 1, scale, im + n);
    spectrum[0] = re[0];
    for (std::int64_t k = 1; k <= n / 2; k++) {
      spectrum[2 * k - 1] = re[k];
      spectrum[2 * k] = im[k];
    }
  }
  from_perm(spectrum, n, layout);
}

template <class R>
void fft_dft_bwd_r(const fft_dft_spec<R>& spec, const std::type_identity_t<R>* spectrum,
                   std::type_identity_t<R>* destination, fft_layout layout,
                   std::type_identity_t<R> scale, void* work) {
  const std::int64_t n = spec.length;
  to_perm(spectrum, destination, n, layout);
  if (n % 2 == 0) {
    auto* z = reinterpret_cast<complex<R>*>(destination);
    split_halves(z, spec.real_twiddles.get(), n / 2);
    fft_dft_bwd(spec, fft_values(z), fft_values(z), 1, scale, work);
  } else {
    R *re = static_cast<R*>(work), *im = re + n;
    re[0] = destination[0];
    im[0] = 0;
    for (std::int64_t k = 1; k <= n / 2; k++) {
      re[k] = re[n - k] = destination[2 * k - 1];
      im[k] = destination[2 * k];
      im[n - k] = -im[k];
    }
    fft_dft_bwd(spec, fft_values(re, im), fft_values(re, im), 1, scale, im + n);
    std::copy(re, re + n, destination);
  }
}

#define INSTANTIATE(R)                                                                     \
  template void fft_dft_fwd_r(const fft_dft_spec<R>&, const R*, R*, fft_layout, R, void*); \
  template void fft_dft_bwd_r(const fft_dft_spec<R>&, const R*, R*, fft_layout, R, void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
