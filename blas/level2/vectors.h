// What the matrix-vector kernels compute on: packs of sixteen bytes, and vectors of a problem whose
// elements lie side by side or at any other stride. Both kinds of vector give the same packs, so
// one source serves them and gives the same results.
#pragma once

#include <type_traits>

#include "common/integers.h"
#include "common/pack.h"
#include "common/unroll.h"

namespace qvx::level2 {

template <class T>
struct contiguous {
  T* start;

  T& operator[](i64 i) const { return start[i]; }
  contiguous from(i64 i) const { return {start + i}; }
  template <int Count>
  auto load(i64 i) const {
    return qvx::load<Count>(start + i);
  }
  template <int Count>
  void store(i64 i, pack<T> values) const {
    qvx::store<Count>(start + i, values);
  }
};

// With a stride of zero all elements are one. What is stored there is a result without its old
// value, so that the results add up.
template <class T>
struct strided {
  T* start;
  i64 stride;

  T& operator[](i64 i) const { return start[i * stride]; }
  bool is_contiguous() const { return stride == 1; }
  strided from(i64 i) const { return {start + i * stride, stride}; }
  template <int Count>
  auto load(i64 i) const {
    if (!std::is_const_v<T> && stride == 0) return pack<T>{};
    return gather<Count>([&](int k) { return start + (i + k) * stride; });
  }
  template <int Count>
  void store(i64 i, pack<T> values) const {
    if (stride == 0) {
      T results[width<T>];
      qvx::store(results, values);
      for (int k = 0; k < Count; k++) *start += results[k];
      return;
    }
    qvx::store<1>(start + i * stride, values);
    if constexpr (Count > 1 && sizeof(T) == 8)
      qvx::store<1>(start + (i + 1) * stride, interleave_high<8>(values, values));
    else
      for (int k = 1; k < Count; k++) (*this)[i + k] = values[k];
  }
};

inline __m128 flip(__m128 v, __m128 signs) {
  return _mm_xor_ps(v, signs);
}
inline __m128d flip(__m128d v, __m128d signs) {
  return _mm_xor_pd(v, signs);
}

template <class T>
inline pack<T> conjugated(pack<T> v) {
  if constexpr (is_complex<T>)
    return flip(v, repeated<T>(0, -0.0f));
  else
    return v;
}

// What multiplies packs by the first element of v if only their own first elements count.
template <class T>
inline auto multiplier(pack<T> v) {
  if constexpr (is_complex<T>) {
    factor<T> result;
    if constexpr (sizeof(T) == 8) {
      result.straight = _mm_moveldup_ps(v);
      result.crossed = _mm_movehdup_ps(v);
    } else {
      result.straight = _mm_unpacklo_pd(v, v);
      result.crossed = _mm_unpackhi_pd(v, v);
    }
    result.crossed = flip(result.crossed, repeated<T>(-0.0f, 0));
    return result;
  } else {
    return v;
  }
}

// Stores the first elements of N packs side by side, as whole packs: a load of a pack needn't wait
// for its parts then.
template <int N, class Vector, class P>
QVX_INLINE inline void assign(Vector vector, const P (&values)[N]) {
  constexpr int W = 16 / sizeof(vector[0]);
  unroll<(N + W - 1) / W>([&](auto p) QVX_INLINE {
    const auto value = [&](int k) { return values[(p * W + k) % N]; };
    P together = value(0);
    if constexpr (W == 2) together = interleave_low<8>(value(0), value(1));
    if constexpr (W == 4)
      together = interleave_low<8>(interleave_low<4>(value(0), value(1)),
                                   interleave_low<4>(value(2), value(3)));
    vector.template store<std::min(W, N - p * W)>(p * W, together);
  });
}

// The first element of a vector that is handed over with the address of its lowest one.
template <class T>
inline strided<T> vector_of(T* lowest, i64 length, i64 stride) {
  return {stride < 0 && length > 0 ? lowest + (1 - length) * stride : lowest, stride};
}

// Calls work(vectors...) with contiguous vectors if all strides are one.
template <class Work, class... T>
QVX_INLINE inline void with_vectors(Work&& work, strided<T>... vectors) {
  if ((vectors.is_contiguous() && ...))
    work(contiguous<T>{vectors.start}...);
  else
    work(vectors...);
}

}  // namespace qvx::level2
