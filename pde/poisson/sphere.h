// Where the tables of a sphere lie. One that is not periodic has no second transform. Fixed:
// callers make their arrays just long enough.
#pragma once

#include "pde/poisson/stage.h"

namespace qvx::poisson {

struct sphere_tables {
  poisson_table spectrum, sines, transform, second_transform;

  bool operator==(const sphere_tables&) const = default;
};

inline sphere_tables sphere_tables_of(const poisson_problem& p, bool periodic) {
  const i64 np = p.sizes[0], nt = p.sizes[1];
  const i64 first = np + nt + 10, extent = periodic ? 3 * np / 4 : 3 * np / 2,
            last = first + extent;
  return {{tables + 1, np + 7},
          {np + 8, np + nt + 9},
          {first, last},
          periodic ? poisson_table{last + 1, last + 1 + extent} : poisson_table{}};
}

}  // namespace qvx::poisson
