// What direct sums compute: z(m) = sum over i of a(i) * b(lag + i), lag = start + m * step.
#pragma once

#include "conv/array.h"

namespace qvx::conv {

struct span {
  i64 begin, end;
  i64 count() const { return end - begin; }
};

template <class T>
struct correlation {
  array<const T> a, b;
  array<T> z;
  i64 start[most_dimensions], step[most_dimensions];

  i64 lag(int dimension, i64 m) const { return start[dimension] + m * step[dimension]; }

  // The indices of a that have a partner in b for result m.
  span overlap(int dimension, i64 m) const {
    const i64 by = lag(dimension, m);
    return {std::max<i64>(0, -by), std::min(a.length[dimension], b.length[dimension] - by)};
  }

  // The results that use all of a.
  span whole(int dimension) const {
    const i64 first = start[dimension], by = step[dimension], count = z.length[dimension];
    const i64 last = b.length[dimension] - a.length[dimension] - first;
    const i64 begin = first < 0 ? std::min(count, (by - 1 - first) / by) : 0;
    const i64 end = last < 0 ? 0 : std::min(count, last / by + 1);
    return {begin, std::max(begin, end)};
  }
};

}  // namespace qvx::conv
