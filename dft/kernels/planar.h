// Complex numbers side by side: a register of real parts and a register of imaginary parts.
#pragma once

#include "qvx/complex.h"

namespace qvx {

template <class R>
struct vector_type {
  typedef R type __attribute__((vector_size(16)));
};
template <class R>
using vector = typename vector_type<R>::type;

template <class R>
inline constexpr int lanes = 16 / int(sizeof(R));

template <class R>
struct planar {
  vector<R> re, im;
};

#define QVX_PLANAR   \
  template <class R> \
  __attribute__((always_inline)) inline planar<R>
QVX_PLANAR operator+(planar<R> a, planar<R> b) {
  return {a.re + b.re, a.im + b.im};
}
QVX_PLANAR operator-(planar<R> a, planar<R> b) {
  return {a.re - b.re, a.im - b.im};
}
QVX_PLANAR operator*(planar<R> a, double c) {
  return {a.re * R(c), a.im * R(c)};
}
QVX_PLANAR operator*(planar<R> a, planar<R> b) {
  return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
QVX_PLANAR times_i(planar<R> a) {
  return {-a.im, a.re};
}
QVX_PLANAR times_i(planar<R> a, double c) {
  return {a.im * R(-c), a.re * R(c)};
}
#undef QVX_PLANAR

}  // namespace qvx
