// What a task keeps for its next execution: the plan of its last transform of a line, which costs
// as much as two transforms.
#pragma once

#include <utility>

#include "conv/array.h"
#include "fft_engine/fft.h"

namespace qvx::conv {

template <class R>
class line_plan {
 public:
  line_plan() = default;
  line_plan(const line_plan&) = delete;
  ~line_plan() { fft_dft_spec_free(spec_); }

  // Null when there was no memory.
  const fft_dft_spec<R>* get(fft_kind kind, i64 length) {
    if (spec_ && kind == kind_ && length == length_) return spec_;
    fft_dft_spec_free(std::exchange(spec_, nullptr));
    kind_ = kind, length_ = length;
    fft_dft_spec_init(&spec_, kind, length);
    return spec_;
  }

 private:
  fft_dft_spec<R>* spec_ = nullptr;
  fft_kind kind_;
  i64 length_;
};

class line_plans {
 public:
  template <class R>
  line_plan<R>& of() {
    if constexpr (sizeof(R) == 4)
      return single_;
    else
      return double_;
  }

 private:
  line_plan<float> single_;
  line_plan<double> double_;
};

// The record that handles lead to.
struct task_record : conv_task {
  line_plans plans;
};

}  // namespace qvx::conv
