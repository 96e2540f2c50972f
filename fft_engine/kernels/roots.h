// Roots of unity, correctly reduced: the angle is brought into the first octant in whole numbers.
#pragma once

#include <cmath>
#include <cstdint>

#include "qvx/complex.h"

namespace qvx {

// exp(-2 pi i k / n), where octant(r, n) gives the cosine and sine of r / n eighths of a turn.
template <class Octant>
constexpr auto reduced_root(std::int64_t k, std::int64_t n, Octant octant) {
  k %= n;
  if (k < 0) k += n;
  const std::int64_t eighth = 8 * k / n, rest = 8 * k % n;
  auto z = octant(eighth % 2 ? n - rest : rest, n);
  if (eighth % 2) z = {z.im, z.re};
  switch (eighth / 2) {
    case 0:
      return decltype(z){z.re, -z.im};
    case 1:
      return decltype(z){-z.im, -z.re};
    case 2:
      return decltype(z){-z.re, z.im};
    default:
      return decltype(z){z.im, z.re};
  }
}

// Numbers with 62 bits behind the point.
using fixed = std::int64_t;
constexpr fixed product(fixed a, fixed b) {
  return fixed(__int128(a) * b >> 62);
}
constexpr cdouble rounded(complex<fixed> z) {
  return {double(z.re) * 0x1p-62, double(z.im) * 0x1p-62};
}

// r / n eighths of a turn
constexpr fixed octant_angle(std::int64_t r, std::int64_t n) {
  constexpr unsigned __int128 quarter_pi = 0xC90FDAA22168C235;  // times 2^64
  return fixed(quarter_pi * std::uint64_t(r) / std::uint64_t(n) >> 2);
}

// For constants in code: both power series at once.
constexpr complex<fixed> fixed_root(std::int64_t k, std::int64_t n) {
  return reduced_root(k, n, [](std::int64_t r, std::int64_t of) {
    const fixed angle = octant_angle(r, of);
    fixed sums[2] = {}, term = fixed(1) << 62;
    for (int i = 0; term; i++) {
      sums[i % 2] += i % 4 < 2 ? term : -term;
      term = product(term, angle) / (i + 1);
    }
    return complex<fixed>(sums[0], sums[1]);
  });
}
constexpr cdouble constant_root(std::int64_t k, std::int64_t n) {
  return rounded(fixed_root(k, n));
}
static_assert(constant_root(1, 8) == cdouble(0.70710678118654752, -0.70710678118654752));
static_assert(constant_root(1, 3) == cdouble(-0.5, -0.86602540378443865));
static_assert(constant_root(3, 64) == cdouble(0.95694033573220887, -0.29028467725446237));

// For tables. What the angle loses when it is rounded turns the root a little further.
inline cdouble root(std::int64_t k, std::int64_t n) {
  return reduced_root(k, n, [](std::int64_t r, std::int64_t of) {
    const fixed exact = octant_angle(r, of);
    const double angle = double(exact), lost = double(exact - fixed(angle)) * 0x1p-62;
    const double cosine = std::cos(angle * 0x1p-62), sine = std::sin(angle * 0x1p-62);
    return cdouble(cosine - lost * sine, sine + lost * cosine);
  });
}

}  // namespace qvx
