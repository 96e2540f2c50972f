#include "fft_engine/chirp.h"

#include <algorithm>

#include "fft_engine/kernels/roots.h"

namespace qvx {
namespace {

// The shortest fast length from n on: a multiple of 8 without primes above 5.
std::int64_t fast_length(std::int64_t n) {
  for (std::int64_t m = (n + 7) / 8 * 8;; m += 8) {
    std::int64_t rest = m;
    for (int prime : {2, 3, 5})
      while (rest % prime == 0) rest /= prime;
    if (rest == 1) return m;
  }
}

// to[i] = a[i] * b[i], with a or the results conjugated by sign bits
template <class R>
void multiply(const complex<R>* a, const complex<R>* b, complex<R>* to, std::int64_t count,
              bool conjugate_a = false, bool conjugate_result = false) {
  const R in = conjugate_a ? -1 : 1, out = conjugate_result ? -1 : 1;
  std::int64_t i = 0;
  for (; i + width<R> <= count; i += width<R>) {
    planar<R> z = load_interleaved<R>(a + i);
    z.im *= in;
    z = z * load_interleaved<R>(b + i);
    z.im *= out;
    store_interleaved(to + i, z);
  }
  for (; i < count; i++) {
    const complex<R> z = complex<R>(a[i].re, in * a[i].im) * b[i];
    to[i] = {z.re, out * z.im};
  }
}

}  // namespace

template <class R>
bool fft_chirp<R>::init(std::int64_t length) {
  length_ = length;
  size_ = fast_length(2 * length - 1);
  if (!row_.init(size_)) return false;
  chirp_ = fft_table<complex<R>>(length_);
  transformed_ = fft_table<complex<R>>(size_);
  const buffer<complex<R>> work(row_.work_size());
  if (!chirp_ || !transformed_ || !work) return false;
  complex<R>* const kernel = transformed_.get();
  std::fill_n(kernel, size_, complex<R>(0));
  for (std::int64_t k = 0, square = 0; k < length_;
       square = (square + 2 * k + 1) % (2 * length_), k++) {
    chirp_[k] = complex<R>(root(square, 2 * length_));
    kernel[k] = kernel[k ? size_ - k : 0] = conj(chirp_[k]);
  }
  row_.run(kernel, kernel, false, 1 / R(size_), work.get());
  return true;
}

// Backward transforms are the conjugates of forward transforms of conjugates.
template <class R>
void fft_chirp<R>::run(const complex<R>* from, complex<R>* to, bool backward, R scale,
                       complex<R>* work) const {
  complex<R>* const product = work;
  complex<R>* const rest = work + size_;
  multiply(from, chirp_.get(), product, length_, backward);
  std::fill(product + length_, product + size_, complex<R>(0));
  row_.run(product, product, false, 1, rest);
  multiply(product, transformed_.get(), product, size_);
  row_.run(product, product, true, scale, rest);
  multiply(product, chirp_.get(), to, length_, false, backward);
}

template class fft_chirp<float>;
template class fft_chirp<double>;

}  // namespace qvx
