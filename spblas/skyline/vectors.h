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

  // Adds a[i] * b[i] for `count` values. For complex ones the real parts of a times b and the
  // imaginary parts of a times b are summed apart.
  void add_products(const T* a, const T* b) {
    const vector x = *reinterpret_cast<const unaligned*>(a);
    const vector y = *reinterpret_cast<const unaligned*>(b);
    if constexpr (!is_complex<T>) {
      by_real_ += x * y;
    } else if constexpr (sizeof(R) == 4) {
      by_real_ += vector{x[0], x[0], x[2], x[2]} * y;
      by_imaginary_ += vector{x[1], x[1], x[3], x[3]} * y;
    } else {
      by_real_ += vector{x[0], x[0]} * y;
      by_imaginary_ += vector{x[1], x[1]} * y;
    }
  }

  lanes& operator+=(const lanes& other) {
    by_real_ += other.by_real_;
    by_imaginary_ += other.by_imaginary_;
    return *this;
  }

  T total() const {
    T sum(0);
    if constexpr (is_complex<T>)
      for (int i = 0; i < 2 * count; i += 2)
        sum += T(by_real_[i] - by_imaginary_[i + 1], by_real_[i + 1] + by_imaginary_[i]);
    else
      for (int i = 0; i < count; i++) sum += by_real_[i];
    return sum;
  }

 private:
  vector by_real_{}, by_imaginary_{};
};

// sums[c] = sum of a[k] * x[k + c * ld]. Each sum has the same order whatever their number. The
// last values come alone and last: a solve has only just stored what they meet.
template <int Sums, class T>
inline void dot(const T* a, std::int64_t count, const T* x, std::int64_t ld, T* sums) {
  constexpr int width = lanes<T>::count, chains = is_complex<T> ? 2 : 4;
  lanes<T> partial[Sums][chains];
  std::int64_t k = 0;
  for (; k + chains * width < count; k += chains * width)
    for (int i = 0; i < chains; i++)
      for (int c = 0; c < Sums; c++)
        partial[c][i].add_products(a + k + i * width, x + k + i * width + c * ld);
  for (; k + width < count; k += width)
    for (int c = 0; c < Sums; c++) partial[c][0].add_products(a + k, x + k + c * ld);
  for (int c = 0; c < Sums; c++) {
    for (int i = 1; i < chains; i++) partial[c][0] += partial[c][i];
    sums[c] = partial[c][0].total();
    for (std::int64_t i = k; i < count; i++) sums[c] += a[i] * x[i + c * ld];
  }
}

// y[k] += factor * a[k]
template <class T>
inline void add_multiple(T factor, const T* __restrict a, std::int64_t count, T* __restrict y) {
  for (std::int64_t k = 0; k < count; k++) y[k] += factor * a[k];
}

}  // namespace qvx::sparse
