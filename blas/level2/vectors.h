// What the matrix-vector kernels compute on: packs of sixteen bytes, and vectors of a problem whose
// elements lie side by side or at any other stride. Both kinds of vector give the same packs, so
// one source serves them and gives the same results.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "blas/level1/lanes.h"

namespace qvx::level2 {

using index = std::int64_t;

// body(0), body(1) to body(Count - 1) with constants, so that arrays they index stay in registers.
template <int Count, class Body>
[[gnu::always_inline]] inline void unroll(Body&& body) {
  [&]<int... i>(std::integer_sequence<int, i...>) __attribute__((always_inline)) {
    (body(std::integral_constant<int, i>{}), ...);
  }
  (std::make_integer_sequence<int, Count>{});
}

template <class T>
using pack = level1::lanes<std::remove_const_t<T>>;

// Elements of T in a pack.
template <class T>
inline constexpr int width = int(level1::width<T>);

// The first `Count` elements of a pack; a load clears the others.
template <int Count, class T>
inline pack<T> load(const T* from) {
  if constexpr (Count == width<T>)
    return (pack<T>)_mm_loadu_ps(reinterpret_cast<const float*>(from));
  else if constexpr (Count * sizeof(T) == 8)
    return pack<T>(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from)));
  else
    return pack<T>(_mm_load_ss(from));
}

template <int Count, class T>
inline void store(T* to, pack<T> values) {
  if constexpr (Count == width<T>)
    _mm_storeu_ps(reinterpret_cast<float*>(to), (__m128)values);
  else if constexpr (Count * sizeof(T) == 8)
    _mm_storel_epi64(reinterpret_cast<__m128i*>(to), __m128i(values));
  else
    _mm_store_ss(to, __m128(values));
}

// The units of `Bytes` bytes of the low or the high halves in turn: (a0, b0, a1, b1).
template <int Bytes, class P>
inline P interleave_low(P a, P b) {
  if constexpr (Bytes == 4)
    return (P)_mm_unpacklo_ps((__m128)a, (__m128)b);
  else
    return (P)_mm_unpacklo_pd((__m128d)a, (__m128d)b);
}
template <int Bytes, class P>
inline P interleave_high(P a, P b) {
  if constexpr (Bytes == 4)
    return (P)_mm_unpackhi_ps((__m128)a, (__m128)b);
  else
    return (P)_mm_unpackhi_pd((__m128d)a, (__m128d)b);
}

// (a.re - b.re, a.im + b.im) in every element.
template <class R>
inline pack<R> subtract_add(pack<R> a, pack<R> b) {
  if constexpr (sizeof(R) == 4)
    return (pack<R>)_mm_addsub_ps((__m128)a, (__m128)b);
  else
    return (pack<R>)_mm_addsub_pd((__m128d)a, (__m128d)b);
}

template <class T>
struct contiguous {
  T* start;

  T& operator[](index i) const { return start[i]; }
  contiguous from(index i) const { return {start + i}; }
  template <int Count>
  auto load(index i) const {
    return level2::load<Count>(start + i);
  }
  template <int Count>
  void store(index i, pack<T> values) const {
    level2::store<Count>(start + i, values);
  }
};

template <class T>
struct strided {
  T* start;
  index stride;

  T& operator[](index i) const { return start[i * stride]; }
  bool is_contiguous() const { return stride == 1; }
  strided from(index i) const { return {start + i * stride, stride}; }
  template <int Count>
  auto load(index i) const {
    const auto one = [&](index k) { return level2::load<1>(start + k * stride); };
    if constexpr (Count == 1)
      return one(i);
    else if constexpr (Count == 2)
      return interleave_low<sizeof(T)>(one(i), one(i + 1));
    else
      return interleave_low<8>(load<2>(i), load<2>(i + 2));
  }
  template <int Count>
  void store(index i, pack<T> values) const {
    level2::store<1>(start + i * stride, values);
    if constexpr (Count > 1 && sizeof(T) == 8)
      level2::store<1>(start + (i + 1) * stride, interleave_high<8>(values, values));
    else
      for (int k = 1; k < Count; k++) (*this)[i + k] = values[k];
  }
};

// Stores N elements in whole packs: a load of a pack needn't wait for its parts then.
template <int N, class Vector, class T>
[[gnu::always_inline]] inline void assign(Vector vector, const T (&values)[N]) {
  constexpr int W = std::min(N, width<T>);
  unroll<N / W>([&](auto p) __attribute__((always_inline)) {
    pack<T> joined = {};
    unroll<W>([&](auto k) __attribute__((always_inline)) {
      const T value = values[p * W + k];
      if constexpr (is_complex<T>) {
        joined[2 * k] = value.re;
        joined[2 * k + 1] = value.im;
      } else {
        joined[k()] = value;
      }
    });
    vector.template store<W>(p * W, joined);
  });
}

// The first element of a vector that is handed over with the address of its lowest one.
template <class T>
inline strided<T> vector_of(T* lowest, index length, index stride) {
  return {stride < 0 && length > 0 ? lowest + (1 - length) * stride : lowest, stride};
}

// Calls work(vectors...) with contiguous vectors if all strides are one.
template <class Work, class... T>
inline void with_vectors(Work&& work, strided<T>... vectors) {
  if ((vectors.is_contiguous() && ...))
    work(contiguous<T>{vectors.start}...);
  else
    work(vectors...);
}

}  // namespace qvx::level2
