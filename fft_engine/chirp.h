// One transform of any length, as a convolution (Bluestein).
//
// With n k = (n^2 + k^2 - (k - n)^2) / 2 a transform is a convolution with w^(-k^2 / 2), the
// chirp's conjugate, between two products with the chirp w^(k^2 / 2).
#pragma once

#include "fft_engine/row.h"

namespace qvx::fft {

template <class R>
class chirp_transform {
 public:
  // False when there was no memory.
  bool init(i64 length);

  void run(const complex<R>* from, complex<R>* to, bool forward, R scale, complex<R>* work) const;
  // Complex values of work memory.
  i64 work_size() const { return size_ + row_.work_size(); }

 private:
  i64 length_ = 0, size_ = 0;  // of the transform and of the convolution
  row_transform<R> row_;
  table<complex<R>> chirp_, transformed_;
};

}  // namespace qvx::fft
