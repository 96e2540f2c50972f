// Transforms of neighbouring columns, eight vectors of them side by side, stage by stage.
//
// Each stage takes one factor out of the length and leaves its results in the order that the next
// one reads, so the last stage ends in natural order (Stockham).
#pragma once

#include <algorithm>

#include "fft_engine/column_stage.h"
#include "fft_engine/factors.h"
#include "fft_engine/memory.h"

namespace qvx::fft {

// What happens to interleaved values on their way in and to results on their way out. Backward
// transforms are the conjugates of forward transforms of conjugates.
template <class R>
struct ends {
  pack<R> sign;    // sign bits of the imaginary parts
  pack<R> re, im;  // factors of the results

  ends(bool forward, R scale)
      : sign(forward ? pack<R>{} : -pack<R>{}),
        re(pack<R>{} + scale),
        im(pack<R>{} + (forward ? scale : -scale)) {}
};

// Rows of vectors of values. Planar and interleaved vectors take the same space.
inline constexpr i64 vector_bytes = 32;
struct matrix {
  char* data;
  i64 row;  // bytes from one to the next
  form layout;
  bool in_memory = false;  // where rows lie too far apart for the processor to expect them

  matrix from_vector(i64 i) const { return {data + i * vector_bytes, row, layout, in_memory}; }
};

template <class R>
class column_transform {
 public:
  static constexpr i64 most_vectors = 8;
  static constexpr i64 longest = 8192;

  // False when there was no memory. `most`: the largest factor to try, if more than 13.
  bool init(i64 length, int most);
  // Whether the length is one that it can do.
  explicit operator bool() const { return bool(twiddles_); }

  // Transforms up to `most_vectors` columns of vectors.
  void run(matrix from, matrix to, i64 vectors, const ends<R>& ends, planar<R>* work) const;
  // Vectors of work memory.
  i64 work_size(i64 vectors = most_vectors) const {
    return std::min(count_ - 1, 2) * length_ * vectors + stagger;
  }

 private:
  // Arrays whose addresses differ by whole pages get into each other's way.
  static constexpr i64 stagger = 20;

  struct stage {
    int factor;
    i64 rest;  // the length that is left
    const planar<R>* twiddles;
  };

  i64 length_ = 0;
  int count_ = 0;
  stage stage_[most_factors];
  table<planar<R>> twiddles_;
};

}  // namespace qvx::fft
