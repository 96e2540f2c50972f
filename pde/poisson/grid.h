// The nodes of a rectangle or box and of its sides.
#pragma once

#include "common/integers.h"
#include "qvx/poisson.h"

namespace qvx::poisson {

struct grid {
  int rank;      // a rectangle is a box with one layer
  i64 sizes[3];  // intervals, so there is a node more
  i64 strides[3];

  grid(int rank, const poisson_problem& p)
      : rank(rank),
        sizes{p.sizes[0], p.sizes[1], rank == 3 ? p.sizes[2] : 0},
        strides{1, sizes[0] + 1, (sizes[0] + 1) * (sizes[1] + 1)} {}

  i64 nodes() const { return strides[2] * (sizes[2] + 1); }
  // The direction along which tridiagonal systems are solved. Its mesh is the unit of all others.
  int last() const { return rank - 1; }

  // body(node, i, k) for all nodes of a side, the lower or upper end of a direction; k counts them
  // and i is their place along the other direction of a rectangle, or along z on a box.
  template <class R, class Body>
  void on_side(int side, R* f, Body&& body) const {
    const int normal = side / 2, a = normal == 0 ? 1 : 0, b = normal == 2 ? 1 : 2;
    R* const corner = f + (side % 2 ? sizes[normal] * strides[normal] : 0);
    for (i64 j = 0, k = 0; j <= sizes[b]; j++)
      for (i64 i = 0; i <= sizes[a]; i++, k++)
        body(corner[i * strides[a] + j * strides[b]], rank == 2 ? i : j, k);
  }
};

}  // namespace qvx::poisson
