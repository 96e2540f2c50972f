// Element types: float, double and complex values as pairs (real part, imaginary part).
//
// The products are the textbook ones. std::complex repairs infinities through a slow routine and
// gives other results.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace qvx {

template <class R>
struct complex {
  R re, im;

  constexpr complex() = default;
  constexpr complex(R real, R imaginary = 0) : re(real), im(imaginary) {}
  template <class S>
  constexpr explicit complex(const complex<S>& z) : re(R(z.re)), im(R(z.im)) {}

  constexpr bool operator==(const complex&) const = default;
  constexpr complex operator-() const { return {-re, -im}; }
  friend constexpr complex operator+(complex a, complex b) { return {a.re + b.re, a.im + b.im}; }
  friend constexpr complex operator-(complex a, complex b) { return {a.re - b.re, a.im - b.im}; }
  friend constexpr complex operator*(complex a, complex b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
  }
  friend constexpr complex operator*(R a, complex b) { return {a * b.re, a * b.im}; }
  friend constexpr complex operator*(complex a, R b) { return {a.re * b, a.im * b}; }
  constexpr complex& operator+=(complex b) { return *this = *this + b; }
  constexpr complex& operator-=(complex b) { return *this = *this - b; }
  constexpr complex& operator*=(complex b) { return *this = *this * b; }
};

using cfloat = complex<float>;
using cdouble = complex<double>;

template <class T>
inline constexpr bool is_complex = false;
template <class R>
inline constexpr bool is_complex<complex<R>> = true;

// The real type behind an element type.
template <class T>
struct real_type {
  using type = T;
};
template <class R>
struct real_type<complex<R>> {
  using type = R;
};
template <class T>
using real_of = typename real_type<T>::type;

// The conjugate where Conjugate is set and T is complex, else the value itself.
template <bool Conjugate = true, class T>
constexpr T conj(T x) {
  if constexpr (Conjugate && is_complex<T>)
    return {x.re, -x.im};
  else
    return x;
}

template <class T>
constexpr real_of<T> real(T x) {
  if constexpr (is_complex<T>)
    return x.re;
  else
    return x;
}

template <class R>
constexpr R squared_modulus(complex<R> z) {
  return z.re * z.re + z.im * z.im;
}

template <class R>
constexpr complex<R> textbook_quotient(complex<R> a, complex<R> b) {
  const R divisor = squared_modulus(b);
  return {(a.re * b.re + a.im * b.im) / divisor, (a.im * b.re - a.re * b.im) / divisor};
}

// Whether the squares and products of numbers of such magnitudes stay in range, with all their
// digits. The magnitude may be a pack.
template <class V>
constexpr auto is_moderate(V magnitude) {
  return ((magnitude > 0x1p-400) & (magnitude < 0x1p400)) | (magnitude == 0);
}
inline bool is_moderate(cdouble z) {
  return is_moderate(std::fabs(z.re)) & is_moderate(std::fabs(z.im));
}

// a / b. Nothing overflows or vanishes on the way: complex quotients are formed in a wider type if
// need be. For doubles that is the processor's own extended format, whatever `long double` means. A
// zero divisor gives NaN in both parts.
inline float divide(float a, float b) {
  return a / b;
}
inline double divide(double a, double b) {
  return a / b;
}
inline cfloat divide(cfloat a, cfloat b) {
  return cfloat(textbook_quotient(cdouble(a), cdouble(b)));
}
// Inlined, this would have the compiler hold moderate divisors in the extended format, too.
[[gnu::noinline]] inline cdouble extended_quotient(cdouble a, cdouble b) {
  using extended = complex<__float80>;
  return cdouble(textbook_quotient(extended(a), extended(b)));
}
inline cdouble divide(cdouble a, cdouble b) {
  return is_moderate(a) && is_moderate(b) ? textbook_quotient(a, b) : extended_quotient(a, b);
}

}  // namespace qvx
