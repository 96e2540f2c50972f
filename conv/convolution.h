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

  // Leaves out the elements of x and y that count for no result. A window may need few of them.
  void trim() {
    for (int d = 0; d < x.rank; d++) {
      const i64 first = start[d], end = last(d) + 1, nx = x.length[d], ny = y.length[d];
      const auto keep = [&](array<const T>& all, i64 partners) {
        const i64 begin = std::max<i64>(0, first - partners + 1);
        all.first += begin * all.stride[d];
        all.length[d] = std::min(all.length[d], end) - begin;
        start[d] -= begin;
      };
      keep(x, ny), keep(y, nx);
    }
  }
};

}  // namespace qvx::conv
