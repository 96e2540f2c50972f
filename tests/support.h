// What the tests of all families share: entries by name, data that find faults by themselves.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <cstdint>
#include <cstring>
#include <limits>
#include <random>
#include <string>
#include <vector>

#include "core/core.h"
#include "qvx/complex.h"

namespace qvx {

// For GoogleTest, which finds it here.
template <class R>
void PrintTo(const complex<R>& z, std::ostream* out) {
  *out << '(' << z.re << ", " << z.im << ')';
}

}  // namespace qvx

namespace qvx::test {

using core::entry;
using i32 = std::int32_t;
using i64 = std::int64_t;

// The letter of an element type in the names.
template <class T>
inline constexpr char letter = 0;
template <>
inline constexpr char letter<float> = 's';
template <>
inline constexpr char letter<double> = 'd';
template <>
inline constexpr char letter<cfloat> = 'c';
template <>
inline constexpr char letter<cdouble> = 'z';

using all_types = testing::Types<float, double, cfloat, cdouble>;
using real_types = testing::Types<float, double>;
using complex_types = testing::Types<cfloat, cdouble>;

// Values in wider precision, for the oracles.
template <class T>
struct wide_type {
  using type = long double;
};
template <class R>
struct wide_type<complex<R>> {
  using type = std::complex<long double>;
};
template <class T>
using wide = typename wide_type<T>::type;

template <class T>
wide<T> widen(T x) {
  if constexpr (is_complex<T>)
    return {x.re, x.im};
  else
    return x;
}

template <class T>
T nan_value() {
  return T(std::numeric_limits<real_of<T>>::quiet_NaN());
}
template <>
inline cfloat nan_value() {
  return {nan_value<float>(), nan_value<float>()};
}
template <>
inline cdouble nan_value() {
  return {nan_value<double>(), nan_value<double>()};
}

// Values between -1 and 1, or small whole numbers whose sums are exact in any order.
template <class T>
T random_value(std::mt19937& random, bool whole = false) {
  const auto one = [&] {
    return real_of<T>(whole ? double(int(random() % 9) - 4) : random() / 2147483648.0 - 1);
  };
  if constexpr (is_complex<T>) {
    const auto re = one();
    return {re, one()};
  } else {
    return one();
  }
}

template <class T>
std::vector<T> random_values(std::int64_t count, unsigned seed = 1, bool whole = false) {
  std::mt19937 random(seed);
  std::vector<T> values(static_cast<std::size_t>(count));
  for (T& value : values) value = random_value<T>(random, whole);
  return values;
}

// The larger one of two errors; a NaN is the largest.
template <class T>
T worse(T a, T b) {
  return a < b || std::isnan(b) ? b : a;
}

template <class T>
bool same_bits(const T& a, const T& b) {
  return std::memcmp(&a, &b, sizeof(T)) == 0;
}

// An array between guard cells that must keep their bits; it ends the test's life with a check.
// `shift` moves its address by whole elements, so that every alignment gets its turn.
template <class T>
class guarded {
 public:
  explicit guarded(std::vector<T> values, int shift = 0)
      : size_(values.size()), shift_(std::size_t(shift)), cells_(size_ + 2 * guards + shift_) {
    for (T& cell : cells_) std::memset(static_cast<void*>(&cell), 0xCB, sizeof(T));
    std::copy(values.begin(), values.end(), data());
  }
  guarded(const guarded&) = delete;
  ~guarded() {
    for (std::size_t i = 0; i < cells_.size(); i++) {
      if (i >= guards + shift_ && i < guards + shift_ + size_) continue;
      T untouched;
      std::memset(static_cast<void*>(&untouched), 0xCB, sizeof(T));
      EXPECT_TRUE(same_bits(cells_[i], untouched))
          << "written " << std::int64_t(i) - std::int64_t(guards + shift_) << " of " << size_;
    }
  }

  T* data() { return cells_.data() + guards + shift_; }
  T& operator[](std::int64_t i) { return data()[i]; }
  std::int64_t size() const { return std::int64_t(size_); }

 private:
#ifdef QVX_SANITIZE
  static constexpr std::size_t guards = 0;  // The sanitizer's own ones see reads as well.
#else
  static constexpr std::size_t guards = 16;
#endif
  std::size_t size_, shift_;
  std::vector<T> cells_;
};

// Checks at the end of its scope that every block went back to the core.
class memory_balance {
 public:
  ~memory_balance() { EXPECT_EQ(core::blocks_in_use(), before_) << "blocks not released"; }

 private:
  std::int64_t before_ = core::blocks_in_use();
};

}  // namespace qvx::test
