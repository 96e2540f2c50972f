// The factor of a product, alpha in the formulas.
//
// A real one, and so one and minus one, multiplies the parts of a complex number alone. As
// (alpha, 0) it would multiply them by its zero too, and make a NaN of an infinity.
#pragma once

#include "common/pack.h"

namespace qvx {

template <class T>
class scalar {
 public:
  scalar(T value) : value_(value) {}
  scalar(real_of<T> value) requires is_complex<T> : value_(value), real_(true) {}

  bool operator==(T other) const { return value_ == other; }
  bool is_unit() const { return value_ == T(1) || value_ == T(-1); }

  T operator*(T x) const { return is_real() ? real(value_) * x : value_ * x; }

  // Calls f(multiply) with a function that multiplies packs, conjugated first if that is wanted.
  template <class F>
  QVX_INLINE void with_packs(bool conjugate, F&& f) const {
    const real_of<T> re = real(value_);
    if (!is_complex<T> || is_real())
      f([by = is_complex<T> && conjugate ? repeated<T>(re, -re) : repeated<T>(re)](pack<T> x)
            QVX_INLINE { return x * by; });
    else if constexpr (is_complex<T>)
      f([by = factor<T>(value_, conjugate)](pack<T> x) QVX_INLINE { return by * x; });
  }

 private:
  bool is_real() const { return !is_complex<T> || real_ || is_unit(); }

  T value_;
  bool real_ = false;
};

}  // namespace qvx
