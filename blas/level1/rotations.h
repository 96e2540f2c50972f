// Construction of Givens rotations.
#pragma once

#include <cmath>
#include <limits>
#include <type_traits>
#include <utility>

#include "qvx/complex.h"

namespace qvx::level1 {

// c and s with c*a + s*b = r and c*b - s*a = 0. r replaces a; b becomes s, 1/c or 1, from which c
// and s can be rebuilt.
template <class R>
void rotg(R* a, R* b, R* c, R* s) {
  const R of_a = std::fabs(*a), of_b = std::fabs(*b), scale = of_a + of_b;
  if (scale == 0) {
    *c = 1;
    *s = *a = *b = 0;
    return;
  }
  const R u = *a / scale, v = *b / scale;
  const R length = scale * std::sqrt(u * u + v * v);
  const R r = (of_a > of_b ? *a : *b) < 0 ? -length : length;
  *c = *a / r;
  *s = *b / r;
  *a = r;
  *b = of_a > of_b ? *s : of_b >= of_a && *c != 0 ? 1 / *c : 1;
}

template <class R>
struct polar {
  R length;
  complex<R> direction;
};

// |z| and z / |z|. Without its exponent z has squares that stay in range.
template <class R>
polar<R> to_polar(complex<R> z) {
  const R larger = std::fmax(std::fabs(z.re), std::fabs(z.im));
  const bool ordinary = larger > 0 && larger <= std::numeric_limits<R>::max();
  const int exponent = ordinary ? std::ilogb(larger) : 0;
  const R re = std::ldexp(z.re, -exponent), im = std::ldexp(z.im, -exponent);
  const R length = std::sqrt(re * re + im * im);
  return {std::ldexp(length, exponent), {re / length, im / length}};
}

// c and s with c*a + s*b = r and c*b - conj(s)*a = 0; r replaces a.
template <class R>
void complex_rotg(complex<R>* a, const complex<R>* b, R* c, complex<R>* s) {
  if (*a == complex<R>(0)) {
    *c = 0;
    *s = 1;
    *a = *b;
    return;
  }
  const auto [of_a, direction] = to_polar(*a);
  const R scale = to_polar(*b).length + of_a;
  const auto square = [=](R part) { return part / scale * (part / scale); };
  const R norm = scale * std::sqrt(square(a->re) + square(a->im) + square(b->re) + square(b->im));
  const complex<R> product = direction * conj(*b);
  *c = of_a / norm;
  *s = {product.re / norm, product.im / norm};
  *a = norm * direction;
}

// The modified Givens rotation, which needs no square root: H turns (x1, y1), weighted by d1 and
// d2, into (r, 0), and r replaces x1. `h` receives a flag, h11, h21, h12 and h22, but only what the
// flag calls for: 0 means that h11 and h22 are 1, 1 that h21 is -1 and h12 is 1, -2 that H changes
// nothing.
template <class R>
void rotmg(R* d1, R* d2, R* x1, R y1, R* h) {
  const auto give_up = [&] {
    h[0] = -1;
    h[1] = h[2] = h[3] = h[4] = 0;
    *d1 = *d2 = *x1 = 0;
  };
  if (*d1 < 0) return give_up();
  const R p2 = *d2 * y1;
  if (p2 == 0) {
    h[0] = -2;
    return;
  }
  const R p1 = *d1 * *x1, q1 = *x1 * p1, q2 = y1 * p2;
  R flag, h11 = 0, h21 = 0, h12 = 0, h22 = 0, u;
  if (std::fabs(q1) > std::fabs(q2)) {
    const R t = y1 / p1;
    flag = 0;
    h21 = -(*d1 * t);
    h12 = t * *d2;
    u = 1 - h21 * h12;
    *x1 = *x1 * u;
  } else {
    if (q2 < 0) return give_up();
    const R t = *x1 / p2;
    flag = 1;
    h11 = *d1 * t;
    h22 = *d2 * t;
    u = h11 * h22 + 1;
    *x1 = u * y1;
    std::swap(*d1, *d2);
  }
  *d1 *= 1 / u;
  *d2 *= 1 / u;
  // Rescaling would never end.
  if (*d1 < 0 || std::isinf(*d1) || std::isinf(*d2)) return give_up();

  // Keeps a weight between two bounds; its row of H, now given in full, makes up for it. The
  // factors of the two precisions are not quite the same powers of two.
  constexpr bool wide = std::is_same_v<R, double>;
  constexpr R lower = wide ? R(5.960464477539e-8) : R(0x1p-24), upper = 0x1p24;
  constexpr R down = wide ? R(0x1p-12) : R(0.000244141), up = 0x1p12;
  const auto rescale = [&](R& weight, auto&... row) {
    const R size = std::fabs(weight);
    if (size == 0 || (size > lower && size < upper)) return;
    if (flag == 0) h11 = h22 = 1;
    if (flag == 1) h21 = -1, h12 = 1;
    flag = -1;
    const bool large = size >= upper;
    do {
      weight *= large ? lower : upper;
      ((row *= large ? up : down), ...);
    } while (large ? std::fabs(weight) >= upper : std::fabs(weight) <= lower);
  };
  rescale(*d1, *x1, h11, h12);
  rescale(*d2, h21, h22);

  h[0] = flag;
  if (flag != 0) h[1] = h11, h[4] = h22;
  if (flag != 1) h[2] = h21, h[3] = h12;
}

}  // namespace qvx::level1
