// One transform of neighbouring values. Stages take factors out of its length and leave their
// results as the neighbouring columns of a shorter transform. Short ones go stage by stage through
// the first cache until a codelet does the rest, most of them in two steps. In long ones, one stage
// is followed by columns.h.
#pragma once

#include "fft_engine/columns.h"
#include "fft_engine/row_stage.h"
#include "fft_engine/two_step_row.h"

namespace qvx::fft {

template <class R>
class row_transform {
 public:
  // False when there was no memory.
  bool init(i64 length);
  // Whether the length is one that it can do.
  explicit operator bool() const { return two_steps_ || twiddles_; }

  // For values of any stride; null if the length isn't done in two steps.
  const two_step_row<R>* strided() const { return two_steps_ ? &two_steps_ : nullptr; }

  void run(const complex<R>* from, complex<R>* to, bool forward, R scale, complex<R>* work) const {
    if (two_steps_)
      two_steps_.run(from, 1, to, 1, forward, scale, work);
    else
      run_stages(from, to, forward, scale, work);
  }
  // Complex values of work memory.
  i64 work_size() const;

 private:
  struct stage {
    int factor;
    i64 rest;  // the length that is left
    const qvx::factor<complex<R>>* twiddles;
    row_stage<R>* run[2];
  };

  bool init_stages(const factor_list& factors);
  void run_stages(const complex<R>* from, complex<R>* to, bool forward, R scale,
                  complex<R>* work) const;
  bool in_columns() const { return bool(columns_); }
  void run_columns(complex<R>* to, bool forward, R scale, complex<R>* work) const;

  i64 length_ = 0;
  two_step_row<R> two_steps_;
  int count_ = 0;
  stage stage_[most_factors];
  int last_ = 0;  // the length that a codelet does after the stages
  table<factor<complex<R>>> twiddles_;
  column_transform<R> columns_;
  i64 block_;  // vectors of columns at a time
};

}  // namespace qvx::fft
