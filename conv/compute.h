// What an execution computes.
#pragma once

#include "conv/line_plans.h"

namespace qvx::conv {

// A valid task: element m of z is the convolution or the correlation of x and y at start + m *
// step.
struct geometry {
  bool convolution;
  shape x, y, z;
  i64 start[most_dimensions], step[most_dimensions];
};

// Elements of type T, arithmetic in W.
template <class T, class W>
i32 compute(const geometry& g, i32 mode, const void* x, const void* y, void* z, line_plans& plans);

}  // namespace qvx::conv
