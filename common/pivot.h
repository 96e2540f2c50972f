// Division by one number, many times.
#pragma once

#include <cmath>

#include "common/pack.h"

namespace qvx {

// Whether multiplying by a reciprocal is as good as dividing.
template <class T>
bool is_accurate(T reciprocal) {
  if constexpr (is_complex<T>)
    return std::isnormal((std::fabs(reciprocal.re) + std::fabs(reciprocal.im)) / 2);
  else
    return std::isnormal(reciprocal);
}

// Divides the first `count` elements of a pack.
template <class T>
class pivot {
 public:
  explicit pivot(T divisor) : divisor_(divisor - pack<T>{}) {}
  pack<T> divide(pack<T> x, int) const { return x / divisor_; }

 private:
  pack<T> divisor_;
};

// x / d = x * conj(d) / |d|^2, as in qvx::divide.
template <>
class pivot<cdouble> {
 public:
  explicit pivot(cdouble d)
      : divisor_(d),
        conjugate_(conj(d)),
        squared_modulus_(squared_modulus(d)),
        moderate_(moderate_parts(__m128d{d.re, d.im})) {}
  pack<cdouble> divide(pack<cdouble> x, int) const {
    if (_mm_movemask_pd(__m128d(moderate_ & moderate_parts(x))) == 3) [[likely]]
      return conjugate_ * x / squared_modulus_;
    const cdouble quotient = extended_quotient({x[0], x[1]}, divisor_);
    return load<1>(&quotient);
  }

 private:
  // All bits of the parts that are.
  static __m128i moderate_parts(__m128d x) {
    return __m128i(is_moderate(_mm_andnot_pd(_mm_set1_pd(-0.0), x)));
  }

  cdouble divisor_;
  factor<cdouble> conjugate_;
  double squared_modulus_;
  __m128i moderate_;
};

// Double precision has digits to spare: with the reciprocal of |d|^2, which needn't wait for x, a
// quotient that is a float still comes out exactly.
template <>
class pivot<cfloat> {
 public:
  explicit pivot(cfloat d)
      : conjugate_(conj(cdouble(d))), reciprocal_(1 / squared_modulus(cdouble(d))) {}
  pack<cfloat> divide(pack<cfloat> x, int count) const {
    const __m128 low = quotient(x);
    return count == 1 ? low : _mm_movelh_ps(low, quotient(_mm_movehl_ps(x, x)));
  }

 private:
  __m128 quotient(__m128 x) const {
    return _mm_cvtpd_ps(conjugate_ * _mm_cvtps_pd(x) * reciprocal_);
  }

  factor<cdouble> conjugate_;
  double reciprocal_;
};

}  // namespace qvx
