// What convolutions by way of transforms need: a length that transforms well, and the product of
// two spectra.
#pragma once

#include <cstdint>

#include "common/integers.h"
#include "fft_engine/kernels/planar.h"

namespace qvx::fft {

// The shortest fast length from n on: without primes above 5, and for long lines a multiple of 8.
constexpr i64 fast_length(i64 n, i64 unit = 8) {
  for (i64 m = (n + unit - 1) / unit * unit;; m += unit) {
    i64 rest = m;
    for (const int prime : {2, 3, 5})
      while (rest % prime == 0) rest /= prime;
    if (rest == 1) return m;
  }
}

// to[i] = a[i] * b[i], with a or the results conjugated. `to` may be a or b.
template <class R>
void multiply(const complex<R>* a, const complex<R>* b, complex<R>* to, i64 count,
              bool conjugate_a = false, bool conjugate_result = false) {
  const R in = conjugate_a ? -1 : 1, out = conjugate_result ? -1 : 1;
  i64 i = 0;
  for (; i + width<R> <= count; i += width<R>) {
    planar<R> z = load_interleaved<R>(a + i);
    z.im *= in;
    z = z * load_interleaved<R>(b + i);
    z.im *= out;
    store_interleaved(to + i, z);
  }
  for (; i < count; i++) {
    const complex<R> z = complex<R>(a[i].re, in * a[i].im) * b[i];
    to[i] = {z.re, out * z.im};
  }
}

}  // namespace qvx::fft
