// Numbers that are the sum of two doubles. Their steps are part of the results: each is rounded on
// its own, none may be left out or exchanged. V is a double or a pack of them.
#pragma once

#include "common/unroll.h"
#include "qvx/complex.h"

namespace qvx::xblas {

template <class V>
struct double_double {
  V head, tail;

  double_double operator-() const { return {-head, -tail}; }
};

// Dekker's sum, for a tail that is small beside the head.
template <class V>
QVX_INLINE inline double_double<V> renormalized(double_double<V> a) {
  const V head = a.head + a.tail;
  return {head, a.tail - (head - a.head)};
}

// Knuth's sum, for any two numbers.
template <class V>
QVX_INLINE inline double_double<V> exact_sum(V a, V b) {
  const V sum = a + b, part = sum - a;
  return {sum, (b - part) + (a - (sum - part))};
}

// Veltkamp's halves of a double, which have products without rounding. A factor above 1.3e300
// overflows here and makes NaN of the product.
template <class V>
QVX_INLINE inline double_double<V> split(V a) {
  const V scaled = a * 134217729.0, high = scaled - (scaled - a);
  return {high, a - high};
}

// Dekker's product.
template <class V>
QVX_INLINE inline double_double<V> exact_product(V a, V b) {
  const V product = a * b;
  const double_double<V> x = split(a), y = split(b);
  V error = x.head * y.head - product;
  error = error + x.head * y.tail;
  error = error + x.tail * y.head;
  error = error + x.tail * y.tail;
  return {product, error};
}

template <class V>
QVX_INLINE inline double_double<V> operator+(double_double<V> a, double_double<V> b) {
  double_double<V> heads = exact_sum(a.head, b.head);
  const double_double<V> tails = exact_sum(a.tail, b.tail);
  heads.tail = heads.tail + tails.head;
  heads = renormalized(heads);
  heads.tail = tails.tail + heads.tail;
  return renormalized(heads);
}

template <class V>
QVX_INLINE inline double_double<V> operator*(double_double<V> a, V b) {
  const double_double<V> product = exact_product(a.head, b);
  double_double<V> sum = renormalized(double_double<V>{product.head, a.tail * b});
  sum.tail = sum.tail + product.tail;
  return renormalized(sum);
}

// A double as the first factor of an exact product.
template <class V>
struct long_number {
  V value;

  double_double<V> operator*(V b) const { return exact_product(value, b); }
};

// A double that was a float, or the product of two such: that one is exact as it is.
template <class V>
struct short_number {
  V value;

  short_number operator*(V b) const { return {value * b}; }
  short_number operator-() const { return {-value}; }
};

template <class V>
QVX_INLINE inline double_double<V> operator+(short_number<V> a, short_number<V> b) {
  return renormalized(exact_sum(a.value, b.value));
}

// The same as with a tail of zero.
template <class V>
QVX_INLINE inline double_double<V> operator+(double_double<V> a, short_number<V> b) {
  double_double<V> sum = exact_sum(a.head, b.value);
  sum.tail = sum.tail + a.tail;
  return renormalized(renormalized(sum));
}

// Complex numbers whose parts are any of these, or simply V.
template <class A, class B>
QVX_INLINE inline auto add(const A& a, const B& b) {
  if constexpr (is_complex<A>)
    return complex{a.re + b.re, a.im + b.im};
  else
    return a + b;
}
template <class A, class B>
QVX_INLINE inline auto multiply(const A& a, const B& b) {
  if constexpr (is_complex<A>)
    return complex{a.re * b.re + -(a.im * b.im), a.re * b.im + a.im * b.re};
  else
    return a * b;
}

}  // namespace qvx::xblas
