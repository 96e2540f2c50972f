// Transforms of one smooth length, stage by stage.
//
// Many transforms run side by side, a vector of neighbouring columns at a time. Each stage takes
// one factor out of the length and leaves its results in the order that the next one reads, so the
// last stage ends in natural order. A single transform starts with a stage whose results are
// transposed: they are the neighbouring columns of what is left.
#pragma once

#include "fft_engine/factors.h"
#include "fft_engine/memory.h"
#include "fft_engine/stage.h"

namespace qvx {

// What happens to callers' values on their way in and out. Backward transforms are the conjugates
// of forward transforms of conjugates.
template <class R>
struct ends {
  vector<R> sign;    // sign bits of the imaginary parts
  vector<R> re, im;  // factors of the results

  ends(bool backward, R scale)
      : sign(backward ? -vector<R>{} : vector<R>{}),
        re(vector<R>{} + scale),
        im(vector<R>{} + (backward ? -scale : scale)) {}
};

template <class R>
class fft_stages {
 public:
  // False when there was no memory. Afterwards, what of the following the length can do:
  bool init(std::int64_t length);
  bool does_columns() const { return bool(twiddles_) && !long_; }
  bool does_single() const { return bool(lane_twiddles_); }

  // `count` vectors of neighbouring transforms; rows are `from_row` and `to_row` values apart.
  void columns(const complex<R>* from, std::int64_t from_row, complex<R>* to, std::int64_t to_row,
               std::int64_t count, const ends<R>& ends, planar<R>* work) const;
  // One transform of neighbouring values.
  void single(const complex<R>* from, complex<R>* to, const ends<R>& ends, planar<R>* work) const;

  // Vectors of work memory for either.
  std::int64_t work_size() const;

 private:
  struct stage {
    int factor;
    std::int64_t rest;  // the length that is left
    const planar<R>* twiddles;
  };
  // Rows of vectors. Those of both forms take the same space.
  struct matrix {
    char* data;
    std::int64_t row;  // bytes
    form layout;
  };

  void run(const stage* first, matrix from, matrix to, std::int64_t width, const ends<R>& ends,
           planar<R>* work) const;
  std::int64_t block(std::int64_t length) const;

  std::int64_t length_ = 0;
  bool long_ = false;  // too long for columns side by side
  int count_ = 0;
  stage stage_[most_factors];
  fft_table<planar<R>> twiddles_, lane_twiddles_;
};

}  // namespace qvx
