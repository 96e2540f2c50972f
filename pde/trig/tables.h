// The tables of a transform, at their places in its array of numbers.
#pragma once

#include "common/integers.h"
#include "common/roots.h"
#include "qvx/trig.h"

namespace qvx::trig {

template <class R>
struct tables {
  R *sines, *rotations, *halves, *quarters;

  tables(R* numbers, const trig_transform& t)
      : sines(numbers + 2),
        rotations(numbers + 2),
        halves(numbers + 2 + (t.type < dct4 ? t.size : 2 * t.size)),
        quarters(numbers + 2 + t.size) {}
};

template <class R>
void fill_tables(R* numbers, const trig_transform& transform) {
  const tables t(numbers, transform);
  const i64 n = transform.size, type = transform.type;
  // sin(k pi / n), sin((2k+1) pi / 2n) or sin((2k+1) pi / 4n)
  const roots_of_unity whole(2 * n), half(4 * n), quarter(8 * n);
  if (type == dst1) {
    for (i64 k = 1; k <= n / 2; k++) t.sines[k - 1] = R(-whole(k).im);
    return;
  }
  for (i64 k = 1; k <= n / 2; k++) {
    const cdouble z = whole(k);
    t.rotations[2 * k - 2] = R(z.re), t.rotations[2 * k - 1] = R(-z.im);
  }
  if (type == dct1) return;
  for (i64 k = 0; k < n / 2; k++) t.halves[k] = R(-half(2 * k + 1).im);
  if (type < dct4) return;
  for (i64 k = 0; k < n; k++) t.quarters[k] = R(-quarter(2 * k + 1).im);
}

}  // namespace qvx::trig
