// Whole transforms of lengths up to 64, each in one straight run of code.
#pragma once

#include <cstdint>

#include "qvx/complex.h"

namespace qvx {

inline constexpr int largest_codelet = 64;

// What happens to values on their way in and to results on their way out. Backward transforms are
// the conjugates of forward transforms of conjugates.
template <class R>
struct codelet_ends {
  static constexpr int reals = 16 / int(sizeof(R));
  alignas(16) R sign[reals], factor[reals];  // sign bits of the values; factors of the results

  codelet_ends(bool backward, R scale) {
    for (int i = 0; i < reals; i++) {
      const bool conjugated = backward && i % 2;
      sign[i] = conjugated ? R(-0.0) : R(0);
      factor[i] = conjugated ? -scale : scale;
    }
  }
};

// `count` transforms of neighbouring values, from one to the next `next` and `next_to` values away.
// Every transform reads all of its values before it writes.
template <class R>
void dft_small_codelets(int length, const complex<R>* from, complex<R>* to, std::int64_t next,
                        std::int64_t next_to, std::int64_t count, const codelet_ends<R>& ends);

}  // namespace qvx
