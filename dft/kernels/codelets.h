// Whole transforms of lengths up to 64, each in one straight run of code.
#pragma once

#include <cstdint>

#include "dft/kernels/planar.h"

namespace qvx {

inline constexpr int largest_codelet = 64;

// Transforms `from` into `to`. `sign` has the bits that conjugate the values on their way in (see
// backward_sign), `factor` scales the results. All values are read before a result is written.
//
// Registers hold two single complex numbers; where the length is odd they belong to two transforms,
// `next` and `next_to` values apart. Elsewhere these have no meaning.
template <class R>
using dft_codelet = void(const complex<R>* from, complex<R>* to, pack<R> sign, pack<R> factor,
                         std::int64_t next, std::int64_t next_to);

template <class R>
constexpr bool does_two(std::int64_t length) {
  return width<R> == 4 && length % 2 == 1;
}

// The codelet for a length from 1 to 64.
template <class R>
dft_codelet<R>* dft_small_codelet_of(std::int64_t length);

}  // namespace qvx
