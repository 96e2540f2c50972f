// Transforms of neighbouring columns, eight vectors of them side by side, stage by stage.
//
// Each stage takes one factor out of the length and leaves its results in the order that the next
// one reads, so the last stage ends in natural order.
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

  ends(bool backward, R scale)
      : sign(backward ? -pack<R>{} : pack<R>{}),
        re(pack<R>{} + scale),
        im(pack<R>{} + (backward ? -scale : scale)) {}
};

// Rows of vectors of values. Planar and interleaved vectors take the same space.
inline constexpr std::int64_t vector_bytes = 32;
struct matrix {
  char* data;
  std::int64_t row;  // bytes from one to the next
  form layout;

  matrix from_vector(std::int64_t i) const { return {data + i * vector_bytes, row, layout}; }
};

template <class R>
class column_transform {
 public:
  static constexpr std::int64_t most_vectors = 8;
  static constexpr std::int64_t longest = 8192;

  // False when there was no memory. `most`: the largest factor to try, if more than 13.
  bool init(std::int64_t length, int most);
  // Whether the length is one that it can do.
  explicit operator bool() const { return bool(twiddles_); }

  // Transforms up to `most_vectors` columns of vectors.
  void run(matrix from, matrix to, std::int64_t vectors, const ends<R>& ends,
           planar<R>* work) const;
  // Vectors of work memory.
  std::int64_t work_size(std::int64_t vectors = most_vectors) const {
    return std::min(count_ - 1, 2) * length_ * vectors + stagger;
  }

 private:
  // Arrays whose addresses differ by whole pages get into each other's way.
  static constexpr std::int64_t stagger = 20;

  struct stage {
    int factor;
    std::int64_t rest;  // the length that is left
    const planar<R>* twiddles;
  };

  std::int64_t length_ = 0;
  int count_ = 0;
  stage stage_[most_factors];
  table<planar<R>> twiddles_;
};

}  // namespace qvx::fft
