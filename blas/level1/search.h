// The first element of largest or smallest magnitude.
#pragma once

#include <algorithm>
#include <bit>

#include "blas/level1/sums.h"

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

inline int equal_places(__m128 a, __m128 b) {
  return _mm_movemask_ps(_mm_cmpeq_ps(a, b));
}
inline int equal_places(__m128d a, __m128d b) {
  return _mm_movemask_pd(_mm_cmpeq_pd(a, b));
}

// The best value in all places.
template <class Order>
__m128d best_of(__m128d v) {
  return Order::better(v, exchanged(v));
}
template <class Order>
__m128 best_of(__m128 v) {
  v = Order::better(v, exchanged(v));
  return Order::better(v, __m128(exchanged(__m128d(v))));
}

// The one-based position of the first element that no other beats, of those that fill a pack at
// least. `magnitudes(i)` is the pack from element i on. Blocks of `Largest` packs go first, then
// some of four.
template <class Order, int Largest, class R, class Magnitudes>
i64 find_in_packs(i64 n, Magnitudes magnitudes) {
  constexpr i64 step = width<R>;
  constexpr int all = (1 << step) - 1;
  const i64 last = n - step;
  pack<R> best = repeated<R>(magnitudes(0)[0]);
  if (equal_places(best, best) != all) return 1;
  i64 position = 0;  // of a block that holds the best
  const auto take = [&](pack<R> v, i64 start) {
    if (equal_places(v, best) == all) return;
    best = best_of<Order>(v);
    position = start;
  };
  i64 i = 0;
  const auto blocks = [&]<int Count>(constant<Count>) {
    for (; i <= n - Count * step; i += Count * step) {
      pack<R> v[4] = {best, best, best, best};
#pragma GCC unroll 16
      for (int k = 0; k < Count; k++) v[k % 4] = Order::better(magnitudes(i + k * step), v[k % 4]);
      take(Order::better(Order::better(v[0], v[1]), Order::better(v[2], v[3])), i);
    }
  };
  if constexpr (Largest > 4) blocks(constant<Largest>{});
  blocks(constant<4>{});
  pack<R> v = best;
  for (i64 k = i; k < n; k += step) v = Order::better(magnitudes(std::min(k, last)), v);
  take(v, i);

  const auto places = [&] { return unsigned(equal_places(magnitudes(position), best)); };
  while (position < last && !places()) position += step;
  position = std::min(position, last);
  return position + std::countr_zero(places()) + 1;
}

// A NaN neither beats nor is beaten, so it counts only as the first element.
template <class Order, class T>
i64 find_best(i64 n, const T* x, i64 incx) {
  using R = real_of<T>;
  if (n < 1 || incx < 1) return 0;
  if (n == 1) return 1;
  if (n < (incx == 1 ? 8 : std::is_same_v<T, float> ? 24 : 16)) {
    R best = magnitude(x[0]);
    i64 position = 0;
    for (i64 i = 1; i < n; i++) {
      // Both choices are made without a branch.
      const R value = magnitude(x[i * incx]);
      position = Order::beats(value, best) ? i : position;
      best = Order::beats(value, best) ? value : best;
    }
    return position + 1;
  }
  if (incx == 1)
    return find_in_packs<Order, (is_complex<T> ? 8 : 16), R>(
        n, [=](i64 i) { return magnitudes(x + i, constant<1>{}); });
  constexpr int block = std::is_same_v<T, double> ? 8 : 4;
  return find_in_packs<Order, block, R>(n, [=](i64 i) { return magnitudes(x + i * incx, incx); });
}

}  // namespace qvx::level1
