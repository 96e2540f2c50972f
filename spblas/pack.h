// What sparse rows need of packs: elements from anywhere, and a part of the last pack.
#pragma once

#include <cstdint>

#include "qvx/pack.h"

namespace qvx::spblas {

// The elements x[at[0]], x[at[1]], ...
template <class T, class I>
pack<T> gather(const T* x, const I* at) {
  if constexpr (sizeof(T) == 16) {
    return load(x + at[0]);
  } else if constexpr (sizeof(T) == 8) {
    const auto half = [&](int i) { return reinterpret_cast<const double*>(x + at[i]); };
    return pack<T>(_mm_loadh_pd(_mm_load_sd(half(0)), half(1)));
  } else {
    __m128 v = _mm_load_ss(x + at[0]);
    v = _mm_insert_ps(v, _mm_load_ss(x + at[1]), 0x10);
    v = _mm_insert_ps(v, _mm_load_ss(x + at[2]), 0x20);
    return pack<T>(_mm_insert_ps(v, _mm_load_ss(x + at[3]), 0x30));
  }
}

// All bits of the elements but the first `count`.
template <class T>
__m128i all_but_first(std::int64_t count) {
  alignas(32) static constexpr std::int8_t bits[] = {0,  0,  0,  0,  0,  0,  0,  0,  0,  0,  0,
                                                     0,  0,  0,  0,  0,  -1, -1, -1, -1, -1, -1,
                                                     -1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
  return _mm_loadu_si128(
      reinterpret_cast<const __m128i*>(bits + 16 - count * std::int64_t(sizeof(T))));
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
