// One transform of neighbouring values. Its first stage leaves its results as the neighbouring
// columns of a shorter transform.
#pragma once

#include "fft_engine/columns.h"

namespace qvx {

template <class R>
class fft_single {
 public:
  // False when there was no memory.
  bool init(std::int64_t length);
  // Whether the length is one that it can do.
  explicit operator bool() const { return bool(twiddles_); }

  void run(const complex<R>* from, complex<R>* to, const ends<R>& ends, planar<R>* work) const;
  // Vectors of work memory.
  std::int64_t work_size() const {
    return columns_.length() * vectors_ + columns_.work_size(block_);
  }

 private:
  int factor_;
  std::int64_t vectors_;  // that the results of a first transform fill
  std::int64_t block_;    // vectors of columns at a time: their work should stay in the first cache
  fft_columns<R> columns_;
  fft_table<planar<R>> twiddles_;
};

}  // namespace qvx
