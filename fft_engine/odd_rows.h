// Real transforms of rows of odd length.
#pragma once

#include <algorithm>

#include "fft_engine/kernels/codelets.h"
#include "fft_engine/spec.h"

namespace qvx::fft {

// Rows of odd length are complex ones without imaginary parts. Short ones go as many at a time as a
// register takes. In their spectra value 1 comes after `parts` reals: 1 when value 0 has no
// imaginary part.
template <class R>
class odd_rows {
 public:
  odd_rows(const fft_dft_spec<R>& spec, int parts, R scale, void* work)
      : spec_(spec), parts_(parts), scale_(scale), z_(static_cast<complex<R>*>(work)) {}

  void forward(const R* from, std::int64_t distance, R* to, std::int64_t to_distance,
               std::int64_t count) const {
    each(count, [&](std::int64_t first, std::int64_t lines) {
      for (std::int64_t t = 0; t < lines; t++)
        std::copy_n(from + (first + t) * distance, n_, z_ + t * n_);
      transform(lines, true);
      for (std::int64_t t = 0; t < lines; t++) {
        const complex<R>* const z = z_ + t * n_;
        R* const spectrum = to + (first + t) * to_distance;
        spectrum[0] = z->re;
        if (parts_ == 2) spectrum[1] = 0;
        std::copy_n(&z[1].re, n_ - 1, spectrum + parts_);
      }
    });
  }

  void backward(const R* from, std::int64_t distance, R* to, std::int64_t to_distance,
                std::int64_t count) const {
    each(count, [&](std::int64_t first, std::int64_t lines) {
      for (std::int64_t t = 0; t < lines; t++) {
        complex<R>* const z = z_ + t * n_;
        const R* next = from + (first + t) * distance;
        z[0] = *next;
        next += parts_;
        for (std::int64_t k = 1; k <= n_ / 2; k++, next += 2) {
          z[k] = {next[0], next[1]};
          z[n_ - k] = {next[0], -next[1]};
        }
      }
      transform(lines, false);
      for (std::int64_t t = 0; t < lines; t++)
        for (std::int64_t i = 0; i < n_; i++) to[(first + t) * to_distance + i] = z_[t * n_ + i].re;
    });
  }

 private:
  template <class Body>
  void each(std::int64_t count, const Body& body) const {
    const std::int64_t most = codelet_ ? width<complex<R>> : 1;
    for (std::int64_t t = 0; t < count; t += most) body(t, std::min(most, count - t));
  }

  void transform(std::int64_t lines, bool forward) const {
    if (codelet_)
      codelet_(&z_->re, 2, 2 * n_, &z_->re, 2, 2 * n_, lines, forward, scale_);
    else
      fft_dft_row(spec_, z_, z_, !forward, scale_, z_ + n_);
  }

  const fft_dft_spec<R>& spec_;
  const std::int64_t n_ = spec_.length;
  codelet<R>* const codelet_ = codelet_of<R>(n_);
  const int parts_;
  const R scale_;
  complex<R>* const z_;
};

}  // namespace qvx::fft
