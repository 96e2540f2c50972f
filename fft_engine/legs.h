// Addresses of a stage's values: data + k * leg for k up to 15.
#pragma once

#include <cstdint>

#include "qvx/unroll.h"

namespace qvx {

// They cost nothing when odd multiples of the leg are at hand. The compiler must not see through
// them, or it keeps an address for each k in memory.
template <int Count>
class legs {
 public:
  explicit legs(std::int64_t leg) : odd_{leg, 3 * leg, 5 * leg, 7 * leg} {}

  // The addresses for every eighth k.
  template <class T>
  struct places {
    T* eighth[(Count + 7) / 8];
  };

  template <class T>
  QVX_INLINE places<T> from(T* data) {
    asm volatile("" : "+r"(odd_[0]));
    if constexpr (Count > 3) asm volatile("" : "+r"(odd_[1]));
    if constexpr (Count > 5) asm volatile("" : "+r"(odd_[2]));
    if constexpr (Count > 7) asm volatile("" : "+r"(odd_[3]));
    places<T> result{{data}};
    unroll<(Count - 1) / 8>([&](auto i) QVX_INLINE {
      T*& next = result.eighth[i + 1];
      next = result.eighth[i] + 8 * odd_[0];
      asm volatile("" : "+r"(next));
    });
    return result;
  }

  template <int K, class T>
  QVX_INLINE T* at(const places<T>& data) const {
    constexpr int k = K % 8, power = k % 4 == 2 ? 2 : k == 4 ? 4 : k == 6 ? 2 : 1;
    T* const near = data.eighth[K / 8];
    if constexpr (k == 0)
      return near;
    else
      return near + odd_[k / power / 2] * power;
  }

 private:
  std::int64_t odd_[4];
};

}  // namespace qvx
