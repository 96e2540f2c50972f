// Whole transforms of lengths up to 64, each in one straight run of code.
#pragma once

#include <cstdint>

#include "dft/kernels/planar.h"

namespace qvx {

inline constexpr int largest_codelet = 64;

// What happens to values on their way in and to results on their way out. Backward transforms are
// the conjugates of forward transforms of conjugates.
template <class R>
struct codelet_ends {
  vector<R> sign, factor;  // sign bits of the values; factors of the results

  codelet_ends(bool backward, R scale)
      : sign(pairs(0, backward ? R(-0.0) : R(0))),
        factor(pairs(scale, backward ? -scale : scale)) {}

 private:
  static vector<R> pairs(R re, R im) {
    if constexpr (lanes<R> == 2)
      return vector<R>{re, im};
    else
      return vector<R>{re, im, re, im};
  }
};

// `count` transforms of neighbouring values, from one to the next `next` and `next_to` values away.
// Every transform reads all of its values before it writes.
template <class R>
void dft_small_codelets(int length, const complex<R>* from, complex<R>* to, std::int64_t next,
                        std::int64_t next_to, std::int64_t count, const codelet_ends<R>& ends);

}  // namespace qvx
