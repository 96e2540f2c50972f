// What sparse rows need of packs: elements from anywhere.
#pragma once

#include <cstdint>

#include "qvx/pack.h"

namespace qvx::spblas {

// The elements x[at[0]], x[at[1]], ...: `Count` of them.
template <int Count, class T, class I>
pack<T> gather(const T* x, const I* at) {
  if constexpr (Count == 1) {
    return load<1>(x + at[0]);
  } else if constexpr (sizeof(T) == 8) {
    const auto second = reinterpret_cast<const __m64*>(x + at[1]);
    return pack<T>(_mm_loadh_pi(__m128(load<1>(x + at[0])), second));
  } else {
    __m128 v = _mm_load_ss(x + at[0]);
    v = _mm_insert_ps(v, _mm_load_ss(x + at[1]), 0x10);
    if constexpr (Count == 2) return pack<T>(v);
    v = _mm_insert_ps(v, _mm_load_ss(x + at[2]), 0x20);
    return pack<T>(_mm_insert_ps(v, _mm_load_ss(x + at[3]), 0x30));
  }
}

template <class T, class I>
pack<T> gather(const T* x, const I* at) {
  return gather<width<T>>(x, at);
}

// y += v * f
template <class T>
void add_product(const factor<T>& f, const T& v, T& y) {
  if constexpr (is_complex<T>)
    store<1>(&y, load<1>(&y) + f * load<1>(&v));
  else
    y += f * v;
}

}  // namespace qvx::spblas
