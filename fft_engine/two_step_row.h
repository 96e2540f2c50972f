// One transform in two steps (Cooley and Tukey): a stage takes a factor out of the length, and a
// codelet does the columns that are left. The values may lie any stride apart.
//
// Results k and -k of the stage have conjugate twiddles, so a harmonic is turned as a whole.
#pragma once

#include "fft_engine/kernels/planar.h"
#include "fft_engine/memory.h"

namespace qvx::fft {

template <class R>
class two_step_row {
 public:
  // False when there was no memory.
  bool init(i64 length);
  // Whether the length is one that it can do.
  explicit operator bool() const { return bool(twiddles_); }

  // Needs work memory for as many values. The first step leaves them there for the second.
  void run(const complex<R>* from, i64 stride, complex<R>* to, i64 to_stride, bool forward, R scale,
           complex<R>* work) const {
    first_step(from, stride, work, forward);
    second_step(work, to, to_stride, forward, scale);
  }
  void first_step(const complex<R>* from, i64 stride, complex<R>* work, bool forward) const;
  void second_step(const complex<R>* work, complex<R>* to, i64 to_stride, bool forward,
                   R scale) const;

 private:
  using stage = void(const complex<R>* from, i64 stride, complex<R>* to, i64 rest, bool forward,
                     const planar<R>* twiddles);
  static stage* stage_of(int factor, bool neighbours);

  int factor_ = 0, rest_ = 0;
  table<planar<R>> twiddles_;
};

}  // namespace qvx::fft
