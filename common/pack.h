// Packs: sixteen bytes of neighbouring elements in one register, that is 4 floats, 2 doubles, 2
// single complex values or one double complex value.
#pragma once

#include <smmintrin.h>

#include <cstdint>
#include <type_traits>

#include "common/unroll.h"
#include "qvx/complex.h"

namespace qvx {

template <class T>
struct pack_type {
  typedef real_of<T> type __attribute__((vector_size(16)));
};
template <class T>
using pack = typename pack_type<std::remove_const_t<T>>::type;

// Elements of T in a pack.
template <class T>
inline constexpr int width = 16 / sizeof(T);

// Whether a pack lies at a multiple of 16 bytes. An addition can take such a one straight from
// memory, which saves an instruction.
template <class T>
inline bool is_aligned(const T* address) {
  return std::uintptr_t(address) % 16 == 0;
}

// The first `Count` elements of a pack; a load clears the others.
template <int Count, bool Aligned = false, class T>
inline pack<T> load(const T* from) {
  if constexpr (Count == 3)
    return (pack<T>)_mm_movelh_ps((__m128)load<2>(from), _mm_load_ss(from + 2));
  else if constexpr (Count == width<T> && Aligned)
    return (pack<T>)_mm_load_ps(reinterpret_cast<const float*>(from));
  else if constexpr (Count == width<T>)
    return (pack<T>)_mm_loadu_ps(reinterpret_cast<const float*>(from));
  else if constexpr (Count * sizeof(T) == 8)
    return pack<T>(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from)));
  else
    return pack<T>(_mm_load_ss(reinterpret_cast<const float*>(from)));
}

template <int Count, class T>
inline void store(T* to, pack<T> v) {
  if constexpr (Count == 3) {
    store<2>(to, v);
    _mm_store_ss(to + 2, _mm_movehl_ps((__m128)v, (__m128)v));
  } else if constexpr (Count == width<T>)
    _mm_storeu_ps(reinterpret_cast<float*>(to), (__m128)v);
  else if constexpr (Count * sizeof(T) == 8)
    _mm_storel_pi(reinterpret_cast<__m64*>(to), __m128(v));
  else
    _mm_store_ss(reinterpret_cast<float*>(to), __m128(v));
}

template <class T>
inline pack<T> load(const T* from) {
  return load<width<T>>(from);
}
template <class T>
inline void store(T* to, pack<T> v) {
  store<width<T>>(to, v);
}

// A number in all places of a pack, or a pair (real, imaginary) in all its complex elements.
template <class T>
inline pack<T> repeated(real_of<T> a) {
  return a - pack<T>{};
}
template <class T>
inline pack<T> repeated(real_of<T> re, real_of<T> im) {
  if constexpr (sizeof(real_of<T>) == 8)
    return pack<T>{re, im};
  else
    return pack<T>{re, im, re, im};
}

// (re, im) becomes (im, re). The shuffles of integers are the ones that leave v in its register.
inline __m128 exchanged(__m128 v) {
  return __m128(_mm_shuffle_epi32(__m128i(v), _MM_SHUFFLE(2, 3, 0, 1)));
}
inline __m128d exchanged(__m128d v) {
  return __m128d(_mm_shuffle_epi32(__m128i(v), _MM_SHUFFLE(1, 0, 3, 2)));
}

// The elements in opposite order. As `inline` it would make some convolutions a tenth slower, since
// the compiler would inline other functions around it.
template <class T>
pack<T> reversed(pack<T> v) {
  if constexpr (width<T> == 4)
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(0, 1, 2, 3));
  else if constexpr (width<T> == 2)
    return (pack<T>)_mm_shuffle_pd((__m128d)v, (__m128d)v, 1);
  else
    return v;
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

// The even or the odd places of two packs: of complex elements, the real or the imaginary parts.
inline __m128 even_places(__m128 a, __m128 b) {
  return _mm_shuffle_ps(a, b, 0x88);
}
inline __m128 odd_places(__m128 a, __m128 b) {
  return _mm_shuffle_ps(a, b, 0xDD);
}
inline __m128d even_places(__m128d a, __m128d b) {
  return interleave_low<8>(a, b);
}
inline __m128d odd_places(__m128d a, __m128d b) {
  return interleave_high<8>(a, b);
}

// The elements *at(0), *at(1), ... of a pack, wherever they lie: the first `Count`, then zeros.
template <int Count, class At>
QVX_INLINE inline auto gather(At at) {
  using T = std::remove_cvref_t<decltype(*at(0))>;
  if constexpr (Count == 1)
    return load<1>(at(0));
  else if constexpr (sizeof(T) == 8)
    return pack<T>(_mm_loadh_pi(__m128(load<1>(at(0))), reinterpret_cast<const __m64*>(at(1))));
  else if constexpr (Count == 2)
    return interleave_low<4>(load<1>(at(0)), load<1>(at(1)));
  else
    return interleave_low<8>(gather<2>(at), gather<Count - 2>([&](int k) { return at(k + 2); }));
}

// As many packs as one has elements, as the rows of a square that become its columns.
template <class T>
QVX_INLINE inline void transpose(pack<T> (&x)[width<T>]) {
  if constexpr (width<T> == 4) {
    _MM_TRANSPOSE4_PS(x[0], x[1], x[2], x[3]);
  } else if constexpr (width<T> == 2) {
    const pack<T> first = interleave_low<8>(x[0], x[1]);
    x[1] = interleave_high<8>(x[0], x[1]), x[0] = first;
  }
}

// The sum of the places.
inline double add_places(__m128d v) {
  return v[0] + v[1];
}
inline float add_places(__m128 v) {
  return (v[0] + v[2]) + (v[1] + v[3]);
}

// The lanes of each pack added up.
template <class T>
pack<T> across(pack<T> a, pack<T> b, pack<T> c = pack<T>(), pack<T> d = pack<T>()) {
  const auto halves = [](pack<T> a, pack<T> b) {
    return interleave_low<8>(a, b) + interleave_high<8>(a, b);
  };
  if constexpr (sizeof(T) == 16)
    return a;
  else if constexpr (sizeof(T) == 8)
    return halves(a, b);
  else
    return halves(interleave_low<4>(a, b) + interleave_high<4>(a, b),
                  interleave_low<4>(c, d) + interleave_high<4>(c, d));
}

// (a.re - b.re, a.im + b.im) in every element.
template <class R>
inline pack<R> subtract_add(pack<R> a, pack<R> b) {
  if constexpr (sizeof(R) == 4)
    return (pack<R>)_mm_addsub_ps((__m128)a, (__m128)b);
  else
    return (pack<R>)_mm_addsub_pd((__m128d)a, (__m128d)b);
}

// A scalar that packs are multiplied by. The complex product is
//   v * f = v * (f.re, f.re) + exchanged(v) * (-f.im, f.im),
// and that of conj(v) costs no more, with (f.re, -f.re) and (f.im, f.im).
template <class T>
struct factor {
  pack<T> straight;

  factor() = default;
  explicit factor(T f, bool = false) : straight(repeated<T>(f)) {}
  pack<T> operator*(pack<T> v) const { return v * straight; }
  T operator*(T v) const { return v * straight[0]; }
};

template <class R>
struct factor<complex<R>> {
  pack<R> straight, crossed;

  factor() = default;
  explicit factor(complex<R> f, bool conjugate = false)
      : straight(repeated<complex<R>>(f.re, conjugate ? -f.re : f.re)),
        crossed(repeated<complex<R>>(conjugate ? f.im : -f.im, f.im)) {}
  factor(pack<R> straight, pack<R> crossed) : straight(straight), crossed(crossed) {}
  pack<R> operator*(pack<R> v) const { return v * straight + exchanged(v) * crossed; }
};

// Conjugates and negates packs where that is wanted.
template <class T>
class sign_change {
 public:
  explicit sign_change(bool conjugate, bool negative = false) {
    const auto sign = [](bool minus) { return real_of<T>(minus ? -0.0 : 0.0); };
    if constexpr (is_complex<T>)
      signs_ = repeated<T>(sign(negative), sign(negative != conjugate));
    else
      signs_ = repeated<T>(sign(negative));
  }
  pack<T> operator()(pack<T> x) const { return pack<T>(__m128i(x) ^ __m128i(signs_)); }

 private:
  pack<T> signs_;
};

// Conjugates packs where that is wanted, then multiplies them by alpha.
template <class T>
class scaling {
 public:
  scaling(T alpha, bool conjugate) : alpha_(alpha, conjugate) {}
  pack<T> operator()(pack<T> x) const { return alpha_ * x; }

 private:
  factor<T> alpha_;
};

// A scalar whose parts are packs of their own. Sums can keep the products with either part apart
// and join them at the end.
template <class T>
struct split_factor {
  pack<T> value;

  split_factor() = default;
  split_factor(T f) : value(repeated<T>(f)) {}
  pack<T> operator*(pack<T> v) const { return value * v; }
};

template <class R>
struct split_factor<complex<R>> {
  pack<R> re, im;

  split_factor() = default;
  split_factor(complex<R> f) : re(repeated<R>(f.re)), im(repeated<R>(f.im)) {}
  QVX_INLINE pack<R> operator*(pack<R> v) const {
    return subtract_add<R>(re * v, im * exchanged(v));
  }
};

}  // namespace qvx
