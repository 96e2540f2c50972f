// Sixteen bytes of elements in one register: 4 floats, 2 doubles, 2 single complex values or one
// double complex value.
#pragma once

#include <smmintrin.h>

#include <cstdint>
#include <cstring>

#include "qvx/complex.h"

namespace qvx::spblas {

template <class R>
struct register_of {
  typedef R type __attribute__((vector_size(16)));
};
template <class T>
using pack = typename register_of<real_of<T>>::type;
template <class T>
inline constexpr int pack_size = 16 / sizeof(T);

template <class T>
pack<T> load(const T* from) {
  pack<T> v;
  std::memcpy(&v, from, sizeof v);
  return v;
}

template <class T>
void store(T* to, pack<T> v) {
  std::memcpy(static_cast<void*>(to), &v, sizeof v);
}

// One element; the others are zero.
template <class T>
pack<T> load_one(const T* from) {
  if constexpr (sizeof(T) == 16)
    return load(from);
  else if constexpr (sizeof(T) == 8)
    return pack<T>(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from)));
  else
    return pack<T>(_mm_load_ss(from));
}

template <class T>
void store_one(T* to, pack<T> v) {
  std::memcpy(static_cast<void*>(to), &v, sizeof(T));
}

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

// Complex values with their parts exchanged.
template <class T>
pack<T> exchanged(pack<T> v) {
  if constexpr (sizeof(T) == 16)
    return pack<T>{v[1], v[0]};
  else
    return pack<T>{v[1], v[0], v[3], v[2]};
}

// A pair (real, imaginary) in every place of a pack of complex values.
template <class T>
pack<T> repeated(real_of<T> re, real_of<T> im) {
  if constexpr (sizeof(T) == 16)
    return pack<T>{re, im};
  else
    return pack<T>{re, im, re, im};
}

// A scalar that packs are multiplied by. The conjugation of their elements costs nothing:
// conj(v) * f = (v.re*f.re + v.im*f.im, v.re*f.im - v.im*f.re).
template <class T>
class factor {
 public:
  factor(T f, bool = false) : direct_(f - pack<T>{}) {}
  pack<T> operator*(pack<T> v) const { return v * direct_; }
  T operator*(T v) const { return v * direct_[0]; }

 private:
  pack<T> direct_;
};

template <class R>
class factor<complex<R>> {
  using T = complex<R>;

 public:
  factor(T f, bool conjugate = false)
      : direct_(repeated<T>(f.re, conjugate ? -f.re : f.re)),
        crossed_(repeated<T>(conjugate ? f.im : -f.im, f.im)) {}
  pack<T> operator*(pack<T> v) const { return v * direct_ + exchanged<T>(v) * crossed_; }

 private:
  pack<T> direct_, crossed_;
};

// y += v * f
template <class T>
void add_product(const factor<T>& f, const T& v, T& y) {
  if constexpr (is_complex<T>)
    store_one(&y, load_one(&y) + f * load_one(&v));
  else
    y += f * v;
}

}  // namespace qvx::spblas
