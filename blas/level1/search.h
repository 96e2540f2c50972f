// The first element of largest or smallest magnitude.
#pragma once

#include <algorithm>
#include <bit>

#include "sums.h"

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
pack<T> magnitudes(const T* x) {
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

// The one-based position of the first element that no other beats, of those that fill a vector at
// least. `magnitudes(i)` is the vector from element i on.
template <class Order, class R, class Magnitudes>
i64 find_in_blocks(i64 n, Magnitudes magnitudes) {
  constexpr i64 step = width<R>, block = 64 * step;
  R best = magnitudes(0)[0];
  if (best != best) return 1;
  i64 position = 0;
  const auto places = [&](pack<R> v) { return unsigned(equal_lanes(v, repeated<R>(best))); };
  for (i64 start = 0; start < n; start += block) {
    const i64 end = std::min(n, start + block);
    const pack<R> before = repeated<R>(best);
    pack<R> v[4] = {before, before, before, before};
    i64 i = start;
    for (; i <= end - 4 * step; i += 4 * step)
#pragma GCC unroll 4
      for (int k = 0; k < 4; k++) v[k] = Order::better(magnitudes(i + k * step), v[k]);
    for (; i < end; i += step) v[0] = Order::better(magnitudes(std::min(i, n - step)), v[0]);
    v[0] = Order::better(Order::better(v[0], v[1]), Order::better(v[2], v[3]));
    if (places(v[0]) == (1 << step) - 1) continue;
    position = start;
    for (i64 k = 0; k < step; k++)
      if (Order::beats(v[0][k], best)) best = v[0][k];
  }
  while (position <= n - step && !places(magnitudes(position))) position += step;
  position = std::min(position, n - step);
  return position + std::countr_zero(places(magnitudes(position))) + 1;
}

// A NaN neither beats nor is beaten, so it counts only as the first element.
template <class Order, class T>
i64 find_best(i64 n, const T* x, i64 incx) {
  using R = real_of<T>;
  if (n < 1 || incx < 1) return 0;
  if (n == 1) return 1;
  const auto one = [=](i64 i) { return magnitude(x[i * incx]); };
  if (n < width<R>) {
    i64 position = 0;
    for (i64 i = 1; i < n; i++)
      if (Order::beats(one(i), one(position))) position = i;
    return position + 1;
  }
  if (incx == 1) return find_in_blocks<Order, R>(n, [=](i64 i) { return magnitudes(x + i); });
  return find_in_blocks<Order, R>(n, [=](i64 i) { return gathered<R>(one)(whole{}, i); });
}

}  // namespace qvx::level1
