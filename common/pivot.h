// Division by one number, many times: of the first `count` elements of a pack.
#pragma once

#include "common/pack.h"

namespace qvx {

template <class T>
class pivot {
 public:
  explicit pivot(T divisor) : divisor_(divisor - pack<T>{}) {}
  pack<T> divide(pack<T> x, int) const { return x / divisor_; }

 private:
  pack<T> divisor_;
};

// x / d = x * conj(d) / |d|^2. In double precision x and d are multiplied first by a power of two
// that brings d near one, so that the squares stay in range for every d.
template <>
class pivot<cdouble> {
 public:
  explicit pivot(cdouble d)
      : scale_(power_near_inverse(d)), conjugate_(conj(d * scale_)), norm_(norm(d * scale_)) {}
  pack<cdouble> divide(pack<cdouble> x, int) const { return conjugate_ * (x * scale_) / norm_; }

 private:
  static double norm(cdouble d) { return d.re * d.re + d.im * d.im; }

  double scale_;
  factor<cdouble> conjugate_;
  double norm_;
};

// Single precision has no such worries in double precision, and its bits to spare make the product
// with the inverse as good as a quotient.
template <>
class pivot<cfloat> {
 public:
  explicit pivot(cfloat d) : inverse_(textbook_quotient(cdouble(1), cdouble(d))) {}
  pack<cfloat> divide(pack<cfloat> x, int count) const {
    const __m128 low = _mm_cvtpd_ps(inverse_ * _mm_cvtps_pd(x));
    if (count == 1) return low;
    const __m128 high = _mm_cvtpd_ps(inverse_ * _mm_cvtps_pd(_mm_movehl_ps(x, x)));
    return _mm_movelh_ps(low, high);
  }

 private:
  factor<cdouble> inverse_;
};

}  // namespace qvx
