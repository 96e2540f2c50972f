// Roots of unity.
#pragma once

#include <array>
#include <cstdint>

#include "common/integers.h"
#include "qvx/complex.h"

namespace qvx {

// Numbers with 62 bits behind the point.
namespace fixed_point {

using number = i64;

constexpr number product(number a, number b) {
  return number(__int128(a) * b >> 62);
}
constexpr cdouble rounded(complex<number> z) {
  return {double(z.re) * 0x1p-62, double(z.im) * 0x1p-62};
}

// Cosine and sine of r / n eighths of a turn, by both power series at once. The compiler remembers
// the calls of such a function, and codelets ask for the same few angles again and again.
constexpr complex<number> octant(i64 r, i64 n) {
  constexpr unsigned __int128 quarter_pi = 0xC90FDAA22168C235;  // times 2^64
  const number angle = number(quarter_pi * std::uint64_t(r) / std::uint64_t(n) >> 2);
  number sums[2] = {}, term = number(1) << 62;
  for (int i = 0; term; i++) {
    sums[i % 2] += i % 4 < 2 ? term : -term;
    term = product(term, angle) / (i + 1);
  }
  return {sums[0], sums[1]};
}

// exp(-2 pi i k / n) for constants in code. The angle is brought into the first octant in whole
// numbers.
constexpr complex<number> root(i64 k, i64 n) {
  i64 r = 8 * (k % n);
  const bool upper = r > 4 * n;
  r = upper ? 8 * n - r : r;
  const bool left = r > 2 * n;
  r = left ? 4 * n - r : r;
  const bool steep = r > n;
  const complex<number> z = octant(steep ? 2 * n - r : r, n);
  const number re = steep ? z.im : z.re, im = steep ? z.re : z.im;
  return {left ? -re : re, upper ? im : -im};
}

}  // namespace fixed_point

constexpr cdouble constant_root(i64 k, i64 n) {
  return fixed_point::rounded(fixed_point::root(k, n));
}
static_assert(constant_root(1, 8) == cdouble(0.70710678118654752, -0.70710678118654752));
static_assert(constant_root(1, 3) == cdouble(-0.5, -0.86602540378443865));
static_assert(constant_root(3, 64) == cdouble(0.95694033573220887, -0.29028467725446237));

// For tables, which want many: exp(-2 pi i k / n) for 0 <= k < n. The angle is split into one of
// 256 steps of the turn, whose roots are known, and a short rest.
class roots_of_unity {
 public:
  explicit roots_of_unity(i64 n)
      : inverse_(~static_cast<unsigned __int128>(0) / std::uint64_t(n)) {}

  cdouble operator()(i64 k) const {
    // In units of 2^-62 turns, so that whole steps don't miss their place by the last bit.
    const std::uint64_t turn = (std::uint64_t(inverse_ * std::uint64_t(k) >> 64) + 2) >> 2;
    const std::uint64_t step = (turn + (std::uint64_t(1) << 53)) >> 54;
    const double angle = double(i64(turn - (step << 54))) * (6.2831853071795865 * 0x1p-62);
    const double square = angle * angle;
    const double sine = angle - angle * square * (1.0 / 6 - square * (1.0 / 120));
    const double cosine = square * (square * (1.0 / 24 - square * (1.0 / 720)) - 0.5);  // less 1
    const auto& [z, lost] = steps[step % 256];
    return {z.re + (lost.re + (z.re * cosine + z.im * sine)),
            z.im + (lost.im + (z.im * cosine - z.re * sine))};
  }

 private:
  // A number and what it lost when it was rounded.
  struct exact {
    cdouble rounded, rest;
  };
  static constexpr std::array<exact, 256> steps = [] {
    using namespace fixed_point;
    std::array<exact, 256> table{};
    const auto lost = [](number all, double kept) { return all - number(kept * 0x1p62); };
    for (std::size_t i = 0; i < 64; i++) {
      const complex<number> z = root(i64(i), 256);
      const cdouble near = rounded(z), rest = rounded({lost(z.re, near.re), lost(z.im, near.im)});
      table[i] = {near, rest};
      for (std::size_t quarter = i + 64; quarter < 256; quarter += 64) {
        const auto& [a, b] = table[quarter - 64];
        table[quarter] = {{a.im, -a.re}, {b.im, -b.re}};
      }
    }
    return table;
  }();

  unsigned __int128 inverse_;  // 2^128 / n
};

}  // namespace qvx
