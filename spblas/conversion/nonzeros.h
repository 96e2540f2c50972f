// Finding the values that aren't zero among many that are.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "spblas/conversion/values.h"
#include "spblas/pack.h"

namespace qvx::spblas::conversion {

// Places from `first` on, `end` excluded.
struct span {
  i64 first, end;
};

// Which of 256 bytes' values aren't zero: a bit for each 4 bytes. A complex value is not zero when
// one of its parts isn't.
template <class R>
std::uint64_t nonzero_bits(const R* x) {
  const auto nonzero = [&](int k) { return __m128i(load(x + k * width<R>) != 0); };
  std::uint64_t bits = 0;
  for (int k = 0; k < 16; k += 4) {
    const __m128i bytes = _mm_packs_epi16(_mm_packs_epi32(nonzero(k), nonzero(k + 1)),
                                          _mm_packs_epi32(nonzero(k + 2), nonzero(k + 3)));
    bits |= std::uint64_t(_mm_movemask_epi8(bytes)) << 4 * k;
  }
  return bits;
}

// visit(k) for every x[k] of the places that isn't zero.
template <class T, class Visit>
void each_nonzero(const T* x, span places, Visit&& visit) {
  constexpr int group = 256 / sizeof(T), bits_each = sizeof(T) / 4;
  auto [done, end] = places;
  while (end - places.first >= group && done < end) {
    // The last group may begin among values that are done.
    const i64 first = std::min(done, end - group);
    std::uint64_t bits = nonzero_bits(reinterpret_cast<const real_of<T>*>(x + first));
    bits &= ~std::uint64_t(0) << (done - first) * bits_each;
    while (bits) {
      const int k = std::countr_zero(bits) / bits_each;
      visit(first + k);
      bits &= ~(((std::uint64_t(1) << bits_each) - 1) << k * bits_each);
    }
    done = first + group;
  }
  for (; done < end; done++)
    if (!is_zero(x[done])) visit(done);
}

}  // namespace qvx::spblas::conversion
