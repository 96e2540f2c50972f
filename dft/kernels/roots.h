// Roots of unity, correctly reduced: the angle is brought into the first octant in whole numbers.
#pragma once

#include <cmath>
#include <cstdint>

#include "qvx/complex.h"

namespace qvx {

// exp(-2 pi i k / n), where octant(r, n) gives the cosine and sine of r / n eighths of a turn.
template <class Octant>
constexpr cdouble reduced_root(std::int64_t k, std::int64_t n, Octant octant) {
  k %= n;
  if (k < 0) k += n;
  const std::int64_t eighth = 8 * k / n, rest = 8 * k % n;
  cdouble z = octant(eighth % 2 ? n - rest : rest, n);
  if (eighth % 2) z = {z.im, z.re};
  switch (eighth / 2) {
    case 0:
      return {z.re, -z.im};
    case 1:
      return {-z.im, -z.re};
    case 2:
      return {-z.re, z.im};
    default:
      return {z.im, z.re};
  }
}

// For constants in code: both power series at once, with 62 bits behind the point.
constexpr cdouble constant_root(std::int64_t k, std::int64_t n) {
  return reduced_root(k, n, [](std::int64_t r, std::int64_t of) {
    constexpr unsigned __int128 quarter_pi = 0xC90FDAA22168C235;  // times 2^64
    const auto angle = std::int64_t(quarter_pi * std::uint64_t(r) / std::uint64_t(of) >> 2);
    std::int64_t sums[2] = {}, term = std::int64_t(1) << 62;
    for (int i = 0; term; i++) {
      sums[i % 2] += i % 4 < 2 ? term : -term;
      term = std::int64_t(__int128(term) * angle >> 62) / (i + 1);
    }
    return cdouble(double(sums[0]) * 0x1p-62, double(sums[1]) * 0x1p-62);
  });
}
static_assert(constant_root(1, 8) == cdouble(0.70710678118654752, -0.70710678118654752));
static_assert(constant_root(1, 3) == cdouble(-0.5, -0.86602540378443865));
static_assert(constant_root(3, 64) == cdouble(0.95694033573220887, -0.29028467725446237));

// For tables.
inline cdouble root(std::int64_t k, std::int64_t n) {
  return reduced_root(k, n, [](std::int64_t r, std::int64_t of) {
    const double angle = 0.78539816339744831 * double(r) / double(of);
    return cdouble(std::cos(angle), std::sin(angle));
  });
}

}  // namespace qvx
