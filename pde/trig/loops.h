// Loops over a line. Their bodies are written once, for a pack as for a single element; V is
// either.
#pragma once

#include "common/integers.h"
#include "common/pack.h"

namespace qvx::trig {

// body(V(), k) for blocks of elements that start at k.
template <class R, class Body>
QVX_INLINE inline void upwards(i64 count, Body&& body) {
  i64 k = 0;
  for (; k + width<R> <= count; k += width<R>) body(pack<R>(), k);
  for (; k < count; k++) body(R(), k);
}
template <class R, class Body>
QVX_INLINE inline void downwards(i64 count, Body&& body) {
  i64 k = count;
  while (k >= width<R>) body(pack<R>(), k -= width<R>);
  while (k > 0) body(R(), --k);
}

// The upper pair of neighbours before the lower one.
inline __m128 exchanged_pairs(__m128 v) {
  return _mm_shuffle_ps(v, v, _MM_SHUFFLE(1, 0, 3, 2));
}
inline __m128d exchanged_pairs(__m128d v) {
  return v;  // there is but one
}

// The elements at from[0], from[1], ... or at last[0], last[-1], ...
template <class V, class R>
QVX_INLINE inline V take(const R* from) {
  if constexpr (std::is_same_v<V, R>)
    return *from;
  else
    return load(from);
}
template <class V, class R>
QVX_INLINE inline V take_back(const R* last) {
  if constexpr (std::is_same_v<V, R>)
    return *last;
  else
    return reversed<R>(load(last + 1 - width<R>));
}
template <class V, class R>
QVX_INLINE inline void put(R* to, V v) {
  if constexpr (std::is_same_v<V, R>)
    *to = v;
  else
    store(to, v);
}
template <class V, class R>
QVX_INLINE inline void put_back(R* last, V v) {
  if constexpr (std::is_same_v<V, R>)
    *last = v;
  else
    store(last + 1 - width<R>, reversed<R>(v));
}

// Neighbours, as those of a packed spectrum: from[0], from[2], ... and from[1], from[3], ...
template <class V>
struct pairs {
  V first, second;
};
template <class V, class R>
QVX_INLINE inline pairs<V> take_pairs(const R* from) {
  if constexpr (std::is_same_v<V, R>) {
    return {from[0], from[1]};
  } else {
    const V a = load(from), b = load(from + width<R>);
    return {even_places(a, b), odd_places(a, b)};
  }
}
template <class V, class R>
QVX_INLINE inline void put_pairs(R* to, V first, V second) {
  if constexpr (std::is_same_v<V, R>) {
    to[0] = first, to[1] = second;
  } else {
    store(to, interleave_low<sizeof(R)>(first, second));
    store(to + width<R>, interleave_high<sizeof(R)>(first, second));
  }
}

// The same from the end: last[0], last[-2], ... and last[1], last[-1], ...
template <class V, class R>
QVX_INLINE inline pairs<V> take_pairs_back(const R* last) {
  if constexpr (std::is_same_v<V, R>) {
    return {last[0], last[1]};
  } else {
    const V a = load(last + 2 - width<R>), b = load(last + 2 - 2 * width<R>);
    if constexpr (width<R> == 2)
      return {interleave_low<8>(a, b), interleave_high<8>(a, b)};
    else
      return {_mm_shuffle_ps(a, b, 0x22), _mm_shuffle_ps(a, b, 0x77)};
  }
}
template <class V, class R>
QVX_INLINE inline void put_pairs_back(R* last, V first, V second) {
  if constexpr (std::is_same_v<V, R>) {
    last[0] = first, last[1] = second;
  } else {
    const V a = interleave_low<sizeof(R)>(first, second);
    const V b = interleave_high<sizeof(R)>(first, second);
    store(last + 2 - width<R>, exchanged_pairs(a));
    store(last + 2 - 2 * width<R>, exchanged_pairs(b));
  }
}

template <int Bytes, class P>
QVX_INLINE inline P shifted(P v) {
  return P(_mm_slli_si128(__m128i(v), Bytes));
}
// Each element a place later: the waiting one comes first, and the last one waits.
template <class V, class R>
QVX_INLINE inline V delayed(V v, R& waiting) {
  if constexpr (std::is_same_v<V, R>) {
    return std::exchange(waiting, v);
  } else {
    V result = shifted<sizeof(R)>(v);
    result[0] = waiting;
    waiting = v[width<R> - 1];
    return result;
  }
}

// Sums of the elements up to each one.
template <class V, class R>
struct partial_sums {
  V before, after;
  R total;
};
template <class R, class V>
QVX_INLINE inline partial_sums<V, R> add_up(V v) {
  if constexpr (std::is_same_v<V, R>) {
    return {0, v, v};
  } else {
    v += shifted<sizeof(R)>(v);
    if constexpr (width<R> == 4) v += shifted<8>(v);
    return {shifted<sizeof(R)>(v), v, v[width<R> - 1]};
  }
}

}  // namespace qvx::trig
