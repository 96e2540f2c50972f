// Division by one number, many times.
#pragma once

#include "spblas/pack.h"

namespace qvx::spblas {

template <class T>
class pivot {
 public:
  explicit pivot(T divisor) : divisor_(divisor - pack<T>{}) {}
  pack<T> divide(pack<T> x) const { return x / divisor_; }

 private:
  pack<T> divisor_;
};

// x / d = x * conj(d) / |d|^2. In double precision x and d are multiplied first by a power of two
// that brings d near one, so that the squares stay in range for every d.
template <>
class pivot<cdouble> {
 public:
  explicit pivot(cdouble d, double scale)
      : scale_(scale), conjugate_(conj(d * scale)), norm_(norm(d * scale)) {}
  explicit pivot(cdouble d) : pivot(d, power_near_inverse(d)) {}
  pack<cdouble> divide(pack<cdouble> x) const { return conjugate_ * (x * scale_) / norm_; }

 private:
  static double norm(cdouble d) { return d.re * d.re + d.im * d.im; }

  double scale_;
  factor<cdouble> conjugate_;
  double norm_;
};

// Single precision has no such worries in double precision.
template <>
class pivot<cfloat> {
 public:
  explicit pivot(cfloat d) : wide_(cdouble(d), 1) {}
  pack<cfloat> divide(pack<cfloat> x) const {
    const __m128 low = _mm_cvtpd_ps(wide_.divide(_mm_cvtps_pd(x)));
    const __m128 high = _mm_cvtpd_ps(wide_.divide(_mm_cvtps_pd(_mm_movehl_ps(x, x))));
    return _mm_movelh_ps(low, high);
  }

 private:
  pivot<cdouble> wide_;
};

}  // namespace qvx::spblas
