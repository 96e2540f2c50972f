// What direct sums compute: z(m) = sum over i of a(i) * b(lag + i), lag = start + m * step.
#pragma once

#include "conv/array.h"

namespace qvx::conv {

// The indices of a that have a partner in b at a lag.
struct overlap {
  i64 lag, begin, end;
  i64 count() const { return end - begin; }
};

template <class T>
struct correlation {
  array<const T> a, b;
  array<T> z;
  i64 start[most_dimensions], step[most_dimensions];

  overlap overlap_at(int dimension, i64 m) const {
    const i64 lag = start[dimension] + m * step[dimension];
    return {lag, std::max<i64>(0, -lag), std::min(a.length[dimension], b.length[dimension] - lag)};
  }

  // Whether there are `count` results from m on whose lags are neighbours, and all of a counts for
  // each of them.
  bool run_at(int dimension, i64 m, i64 count) const {
    return step[dimension] == 1 && m + count <= z.length[dimension] &&
           overlap_at(dimension, m).begin == 0 &&
           overlap_at(dimension, m + count - 1).end == a.length[dimension];
  }
};

}  // namespace qvx::conv
