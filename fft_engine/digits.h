// The order of reversed digits: what lies at d0 + d1 f0 + d2 f0 f1 + ... belongs to the frequency
// ... + d1 f2 f3 ... + d0 f1 f2 f3 ..., where f0, f1, f2, ... are the factors of the length.
#pragma once

#include <bit>

#include "fft_engine/factors.h"

namespace qvx::fft {

class digit_order {
 public:
  digit_order() = default;
  // Stays empty unless the length is long, has small primes only and is no power of two.
  digit_order(i64 length, i64 shortest, int largest_prime) {
    if (length < shortest) return;
    int count = 0;
    i64 rest = length;
    const auto take = [&](int factor) {
      for (; rest % factor == 0; rest /= factor) factor_[count++] = factor;
    };
    if (std::countr_zero(std::uint64_t(length)) % 2) {
      factor_[count++] = 2;
      rest /= 2;
    }
    take(4);
    if (rest == 1) return;
    for (int odd = 3; odd <= largest_prime; odd += 2) take(odd);
    if (rest == 1) count_ = count;
  }

  explicit operator bool() const { return count_ > 0; }

  // body(position, frequency) for all positions in turn.
  template <class Body>
  void each(i64 length, const Body& body) const {
    i64 step[most_factors], rest = length, frequency = 0;
    for (int i = 0; i < count_; i++) step[i] = rest /= factor_[i];
    int digit[most_factors] = {};
    for (i64 position = 0; position < length; position++) {
      body(position, frequency);
      for (int i = 0; i < count_; i++) {
        frequency += step[i];
        if (++digit[i] < factor_[i]) break;
        frequency -= factor_[i] * step[i];
        digit[i] = 0;
      }
    }
  }

 private:
  int count_ = 0;
  int factor_[most_factors];
};

}  // namespace qvx::fft
