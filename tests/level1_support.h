// Vectors with increments, and the cases that the tests of the vector routines go through.
#pragma once

#include <algorithm>

#include "qvx/blas.h"
#include "support.h"

namespace qvx::test {

inline const i64 lengths[] = {-1, 0,  1,  2,  3,  5,  7,  8,  9,   15, 19,
                              24, 33, 40, 50, 63, 64, 75, 97, 100, 131};
inline const i64 increments[] = {1, 2, 0, -1, -3};

// n random elements between guards. The cells between them are NaN, so that reading one shows.
template <class T>
class strided {
 public:
  strided(i64 n, i64 increment, unsigned seed, int shift = 0)
      : n_(n), increment_(increment), cells_(empty(n, increment), shift) {
    std::mt19937 random(seed);
    for (i64 i = 0; i < n; i++) (*this)[i] = random_value<T>(random);
  }

  T* data() { return cells_.data(); }
  const i64* increment() const { return &increment_; }
  // The element that the routines know as number i.
  T& operator[](i64 i) { return cells_[(increment_ < 0 ? i - n_ + 1 : i) * increment_]; }

  void expect_equal(strided& expected) {
    for (i64 i = 0; i < cells_.size(); i++)
      ASSERT_TRUE(same_bits(cells_[i], expected.cells_[i]))
          << "n " << n_ << ", increment " << increment_ << ", cell " << i;
  }

 private:
  static std::vector<T> empty(i64 n, i64 increment) {
    return std::vector<T>(std::size_t(1 + std::max<i64>(n - 1, 0) * std::abs(increment)),
                          nan_value<T>());
  }

  i64 n_, increment_;
  guarded<T> cells_;
};

namespace blas = signature::blas;

template <class Signature>
Signature* level1(const std::string& name) {
  return entry<Signature>("qvx_blas_tq9_" + name);
}

// The name of a complex precision with real factors or results: cs, zd, sc, dz.
template <class T>
std::string mixed(bool real_first = false) {
  const char element = letter<T>, real = letter<real_of<T>>;
  return real_first ? std::string{real, element} : std::string{element, real};
}

}  // namespace qvx::test
