#include "fft_engine/chirp.h"

#include <algorithm>

#include "common/roots.h"
#include "fft_engine/convolution.h"

namespace qvx::fft {

template <class R>
bool chirp_transform<R>::init(i64 length) {
  length_ = length;
  size_ = fast_length(2 * length - 1);
  if (!row_.init(size_)) return false;
  chirp_ = table<complex<R>>(length_);
  transformed_ = table<complex<R>>(size_);
  const buffer<complex<R>> work(row_.work_size());
  if (!chirp_ || !transformed_ || !work) return false;
  complex<R>* const kernel = transformed_.get();
  std::fill_n(kernel, size_, complex<R>(0));
  const roots_of_unity root(2 * length_);
  for (i64 k = 0, square = 0; k < length_; k++) {  // k^2 modulo 2 n
    chirp_[k] = complex<R>(root(square));
    kernel[k] = kernel[k ? size_ - k : 0] = conj(chirp_[k]);
    square += 2 * k + 1;
    if (square >= 2 * length_) square -= 2 * length_;
  }
  row_.run(kernel, kernel, true, 1 / R(size_), work.get());
  return true;
}

// Backward transforms are the conjugates of forward transforms of conjugates.
template <class R>
void chirp_transform<R>::run(const complex<R>* from, complex<R>* to, bool forward, R scale,
                             complex<R>* work) const {
  complex<R>* const product = work;
  complex<R>* const rest = work + size_;
  multiply(from, chirp_.get(), product, length_, !forward);
  std::fill(product + length_, product + size_, complex<R>(0));
  row_.run(product, product, true, 1, rest);
  multiply(product, transformed_.get(), product, size_);
  row_.run(product, product, false, scale, rest);
  multiply(product, chirp_.get(), to, length_, false, !forward);
}

template class chirp_transform<float>;
template class chirp_transform<double>;

}  // namespace qvx::fft
