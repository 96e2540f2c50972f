// Whole transforms of lengths up to 64, each in one straight run of code.
#pragma once

#include <cstdint>

#include "qvx/complex.h"

namespace qvx {

inline constexpr int largest_codelet = 64;

// Transforms `from` into `to`, times `scale`. All values are read before a result is written.
//
// Registers hold two single complex numbers; where the length is odd they belong to two transforms,
// `next` and `next_to` values apart. Elsewhere these have no meaning.
template <class R>
using dft_codelet = void(const complex<R>* from, complex<R>* to, bool backward, R scale,
                         std::int64_t next, std::int64_t next_to);

template <class R>
constexpr bool does_two(std::int64_t length) {
  return sizeof(R) == 4 && length % 2 == 1;
}

// The codelet for a length from 1 to 64. Null where transforms in stages are faster.
template <class R>
dft_codelet<R>* dft_codelet_of(std::int64_t length);

// Where result k of n goes. The backward transform has the results of the forward one in opposite
// order, but for the first.
template <class R>
class codelet_results {
 public:
  codelet_results(complex<R>* to, int n, bool backward)
      : first_(to),
        others_(reinterpret_cast<char*>(backward ? to + n : to)),
        step_(backward ? -std::int64_t(sizeof(complex<R>)) : sizeof(complex<R>)) {
    asm("" : "+r"(step_));  // or the compiler keeps two addresses for each k
  }
  complex<R>* operator[](int k) const {
    return k ? reinterpret_cast<complex<R>*>(others_ + k * step_) : first_;
  }

 private:
  complex<R>* first_;
  char* others_;
  std::int64_t step_;
};

}  // namespace qvx
