// Sums and updates along a stretch of stored values, the work of all skyline kernels.
#pragma once

#include <cstdint>

#include "qvx/complex.h"

namespace qvx::sparse {

template <class T>
class lanes {
  using R = real_of<T>;
  typedef R vector __attribute__((vector_size(16)));
  typedef R unaligned __attribute__((vector_size(16), aligned(alignof(R)), may_alias));

 public:
  static constexpr int count = 16 / sizeof(T);

  // Adds a[i] * b[i] for `count` values.
  void add_products(const T* a, const T* b) {
    const vector x = *reinterpret_cast<const unaligned*>(a);
    const vector y = *reinterpret_cast<const unaligned*>(b);
    if constexpr (!is_complex<T>) {
      sums_[0] += x * y;
    } else if constexpr (count == 2) {
      sums_[0] += vector{x[0], x[0], x[2], x[2]} * y;
      sums_[1] += vector{x[1], x[1], x[3], x[3]} * y;
    } else {
      sums_[0] += vector{x[0], x[0]} * y;
      sums_[1] += vector{x[1], x[1]} * y;
    }
  }

  lanes operator+(lanes other) const {
    for (int i = 0; i < parts; i++) other.sums_[i] += sums_[i];
    return other;
  }

  T total() const {
    T sum(0);
    for (int i = 0; i < count; i++)
      if constexpr (is_complex<T>)
        sum += T(sums_[0][2 * i] - sums_[1][2 * i + 1], sums_[0][2 * i + 1] + sums_[1][2 * i]);
      else
        sum += sums_[0][i];
    return sum;
  }

 private:
  // For complex values the real and the imaginary parts of a, each times b.
  static constexpr int parts = is_complex<T> ? 2 : 1;
  vector sums_[parts];
};

// sums[c] = sum of a[k] * x[k + c * ld]. Each sum has the same order whatever their number. The
// last values come alone and last: a solve has only just stored what they meet.
template <int Sums, class T>
inline void dot(const T* a, std::int64_t count, const T* x, std::int64_t ld, T* sums) {
  constexpr int width = lanes<T>::count, chains = is_complex<T> ? 2 : 4;
  lanes<T> partial[chains][Sums] = {};
  const auto add = [&](std::int64_t k, lanes<T>* chain) {
#pragma GCC unroll 2
    for (int s = 0; s < Sums; s++) chain[s].add_products(a + k, x + k + s * ld);
  };
  std::int64_t k = 0;
  for (; k + chains * width < count; k += chains * width)
#pragma GCC unroll 4
    for (int i = 0; i < chains; i++) add(k + i * width, partial[i]);
  for (; k + width < count; k += width) add(k, partial[0]);
#pragma GCC unroll 2
  for (int s = 0; s < Sums; s++) {
    if constexpr (chains == 4)
      sums[s] = (partial[0][s] + partial[1][s] + (partial[2][s] + partial[3][s])).total();
    else
      sums[s] = (partial[0][s] + partial[1][s]).total();
    for (std::int64_t i = k; i < count; i++) sums[s] += a[i] * x[i + s * ld];
  }
}

// y[k] += factor * a[k]
template <class T>
inline void add_multiple(T factor, const T* __restrict a, std::int64_t count, T* __restrict y) {
  for (std::int64_t k = 0; k < count; k++) y[k] += factor * a[k];
}

}  // namespace qvx::sparse
