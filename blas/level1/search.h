// The first element of largest or smallest magnitude.
#pragma once

#include <algorithm>
#include <bit>

#include "lanes.h"

namespace qvx::level1 {

// A NaN on the left loses.
struct largest {
  static bool beats(auto a, auto b) { return a > b; }
  static __m128 better(__m128 a, __m128 b) { return _mm_max_ps(a, b); }
  static __m128d better(__m128d a, __m128d b) { return _mm_max_pd(a, b); }
};
struct smallest {
  static bool beats(auto a, auto b) { return a < b; }
  static __m128 better(__m128 a, __m128 b) { return _mm_min_ps(a, b); }
  static __m128d better(__m128d a, __m128d b) { return _mm_min_pd(a, b); }
};

// A vector of |x| or |re| + |im|.
template <class T>
lanes<T> magnitudes(const T* x) {
  const auto v = magnitude(load(whole{}, x));
  if constexpr (!is_complex<T>) {
    return v;
  } else {
    const auto w = magnitude(load(whole{}, x + width<T>));
    if constexpr (is_double<T>)
      return _mm_unpacklo_pd(v, w) + _mm_unpackhi_pd(v, w);
    else
      return _mm_shuffle_ps(v, w, 0x88) + _mm_shuffle_ps(v, w, 0xDD);
  }
}

inline int equal_lanes(__m128 a, __m128 b) {
  return _mm_movemask_ps(_mm_cmpeq_ps(a, b));
}
inline int equal_lanes(__m128d a, __m128d b) {
  return _mm_movemask_pd(_mm_cmpeq_pd(a, b));
}

// The best of `best` and the magnitudes of n elements, at least one vector of them.
template <class Order, class T>
real_of<T> best_magnitude(i64 n, const T* x, real_of<T> best) {
  constexpr i64 step = width<real_of<T>>;
  lanes<T> v[4];
  std::fill_n(v, 4, broadcast<T>(best));
  i64 i = 0;
  for (; i <= n - 4 * step; i += 4 * step)
#pragma GCC unroll 4
    for (int k = 0; k < 4; k++) v[k] = Order::better(magnitudes(x + i + k * step), v[k]);
  for (; i < n; i += step) v[0] = Order::better(magnitudes(x + std::min(i, n - step)), v[0]);
  v[0] = Order::better(Order::better(v[0], v[1]), Order::better(v[2], v[3]));
  for (i64 k = 0; k < step; k++)
    if (Order::beats(v[0][k], best)) best = v[0][k];
  return best;
}

// The one-based position of the first element that no other beats. A NaN neither beats nor is
// beaten, so it counts only as the first element.
template <class Order, class T>
i64 find_best(i64 n, const T* x, i64 incx) {
  if (n < 1 || incx < 1) return 0;
  if (n == 1) return 1;
  auto best = magnitude(x[0]);
  if (best != best) return 1;
  constexpr i64 step = width<real_of<T>>;
  i64 position = 0;
  if (incx != 1 || n < step) {
    for (i64 i = 1; i < n; i++)
      if (const auto m = magnitude(x[i * incx]); Order::beats(m, best)) best = m, position = i;
    return position + 1;
  }
  // First the block that holds it, then its place there.
  constexpr i64 block = 1024;
  for (i64 i = 0; i < n; i += block) {
    const i64 start = std::min(i, n - step);
    const auto found = best_magnitude<Order>(std::min(block, n - start), x + start, best);
    if (Order::beats(found, best)) best = found, position = start;
  }
  for (;; position += step) {
    position = std::min(position, n - step);
    if (const int places = equal_lanes(magnitudes(x + position), broadcast<T>(best)))
      return position + std::countr_zero(unsigned(places)) + 1;
  }
}

}  // namespace qvx::level1
