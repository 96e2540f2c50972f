// What goes by way of transforms: z(m) = sum over i of x(i) * y(k - i), k = start + m * step.
#pragma once

#include "conv/array.h"

namespace qvx::conv {

template <class T>
struct convolution : operands<T> {
  using operands<T>::x, operands<T>::y, operands<T>::z, operands<T>::start, operands<T>::step;

  // The last k that is wanted.
  i64 last(int d) const { return start[d] + (z.length[d] - 1) * step[d]; }

  // Elements of the full result.
  i64 length(int d) const { return x.length[d] + y.length[d] - 1; }

  // A cyclic convolution of this length or more has all that is wanted at its place, and nothing of
  // the rest on top of it.
  i64 cycle(int d) const {
    return std::max({x.length[d], y.length[d], length(d) - start[d], last(d) + 1});
  }
};

}  // namespace qvx::conv
