// What convolutions by way of transforms need: a length that transforms well, and the product of
// two spectra.
#pragma once

#include "common/integers.h"
#include "qvx/complex.h"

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
              bool conjugate_a = false, bool conjugate_result = false);

}  // namespace qvx::fft
