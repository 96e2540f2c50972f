// Addresses of the values of a transform: data + k * leg for k below Count.
#pragma once

#include "common/integers.h"
#include "common/unroll.h"

namespace qvx::fft {

// They cost nothing when odd multiples of the leg, in bytes, are at hand. The compiler must not see
// through them, or it keeps an address for each k in memory.
template <int Count>
class legs {
 public:
  explicit legs(i64 bytes) : odd_{bytes, 3 * bytes, 5 * bytes, 7 * bytes} {}

  // The addresses for every eighth k.
  struct places {
    char* eighth[(Count + 7) / 8];
  };

  QVX_INLINE places from(const void* data) {
    asm volatile("" : "+r"(odd_[0]));
    if constexpr (Count > 3) asm volatile("" : "+r"(odd_[1]));
    if constexpr (Count > 5) asm volatile("" : "+r"(odd_[2]));
    if constexpr (Count > 7) asm volatile("" : "+r"(odd_[3]));
    places result{{static_cast<char*>(const_cast<void*>(data))}};
    unroll<(Count - 1) / 8>([&](auto i) QVX_INLINE {
      char*& next = result.eighth[i + 1];
      next = result.eighth[i] + 8 * odd_[0];
      asm volatile("" : "+r"(next));
    });
    return result;
  }

  template <int K>
  QVX_INLINE char* at(const places& data) const {
    constexpr int k = K % 8, power = k % 4 == 2 ? 2 : k == 4 ? 4 : k == 6 ? 2 : 1;
    char* const near = data.eighth[K / 8];
    if constexpr (k == 0)
      return near;
    else
      return near + odd_[k / power / 2] * power;
  }

 private:
  i64 odd_[4];
};

}  // namespace qvx::fft
