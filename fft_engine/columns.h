// Transforms of neighbouring columns, a vector of columns at a time.
//
// The values of a transform lie in rows of `width` vectors. Each stage takes one factor of the
// length away and leaves its results in the order that the next stage reads, so that the last stage
// ends in natural order.
#pragma once

#include "dft/kernels/planar.h"
#include "fft_engine/memory.h"

namespace qvx {

template <class R>
class fft_columns {
 public:
  static constexpr int most_stages = 32;
  static constexpr int largest_factor = 89;

  // False when there was no memory.
  bool init(std::int64_t length);
  // True when the length has no prime factor that is too large.
  static bool serves(std::int64_t length);

  std::int64_t length() const { return length_; }

  // Transforms the rows in `data`, with as many rows of `spare` memory; the answer is where the
  // result lies.
  planar<R>* run(planar<R>* data, planar<R>* spare, std::int64_t width) const;

 private:
  struct stage {
    int factor;
    std::int64_t rest;  // the length that is left after this stage
    const planar<R>* twiddles;
  };

  std::int64_t length_ = 0;
  int stages_ = 0;
  stage stage_[most_stages];
  fft_table<planar<R>> twiddles_;
};

}  // namespace qvx
