// What direct sums compute: z(m) = sum over i of x(i) * y(lag + i), lag = start + m * step.
#pragma once

#include "conv/array.h"

namespace qvx::conv {

struct span {
  i64 begin, end;
  i64 count() const { return end - begin; }
};

template <class T>
struct correlation : operands<T> {
  using operands<T>::x, operands<T>::y, operands<T>::z, operands<T>::start, operands<T>::step;

  i64 lag(int d, i64 m) const { return start[d] + m * step[d]; }

  // The indices of x that have a partner in y for result m.
  span overlap(int d, i64 m) const {
    const i64 by = lag(d, m);
    return {std::max<i64>(0, -by), std::min(x.length[d], y.length[d] - by)};
  }

  // The results that use all of x, or all of y.
  span whole_x(int d) const { return between(d, 0, y.length[d] - x.length[d]); }
  span whole_y(int d) const { return between(d, y.length[d] - x.length[d], 0); }

 private:
  // The results with lags from `least` to `most`.
  span between(int d, i64 least, i64 most) const {
    const i64 first = start[d], by = step[d], count = z.length[d];
    const i64 begin = first < least ? std::min(count, (least - first + by - 1) / by) : 0;
    const i64 end = first > most ? 0 : std::min(count, (most - first) / by + 1);
    return {begin, std::max(begin, end)};
  }
};

}  // namespace qvx::conv
