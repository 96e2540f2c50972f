// Boundary values as a part of the right-hand side.
#pragma once

#include "pde/poisson/grid.h"

namespace qvx::poisson {

// The value times two, but at the ends of a line of n + 1 values the sum of the last two.
template <class R>
R doubled(const R* value, i64 i, i64 n, i64 stride) {
  return value[0] + value[i == 0 ? stride : i == n ? -stride : 0];
}

// `sides` has the values of each side, in the order of its nodes.
template <class R>
void fold_boundary(const grid& g, const poisson_problem& p, const R* steps, const R* const* sides,
                   R* f) {
  const auto zero = [](R& node, i64, i64) { node = 0; };
  for (int side = 0; side < 2 * g.rank; side++)
    if (p.sides[side] == dirichlet) g.on_side(side, f, zero);

  for (int i = 0; i < 2 * g.rank; i++) {
    const int side = g.rank == 2 ? i ^ 2 : i, normal = side / 2;  // a rectangle begins with y
    const R ratio = steps[g.last()] / steps[normal];
    const R* const values = sides[side];
    if (p.sides[side] == dirichlet) {
      const i64 inwards = side % 2 ? -g.strides[normal] : g.strides[normal];
      g.on_side(side, f, [&](R& node, i64, i64 k) {
        node = 0;
        (&node)[inwards] += ratio * ratio * values[k];
      });
    } else if (p.sides[side] == neumann) {
      // Neighbours along the other direction of a rectangle, or along z on a box, whose z sides
      // have none.
      const i64 n = g.rank == 2 ? g.sizes[1 - normal] : g.sizes[2];
      const i64 stride = g.rank == 2 ? 1 : normal == 2 ? 0 : g.sizes[1 - normal] + 1;
      g.on_side(side, f, [&](R& node, i64 place, i64 k) {
        node += doubled(values + k, place, n, stride) * (steps[g.last()] * ratio);
      });
    }
  }

  for (int side = 0; side < 2 * g.rank; side++)
    if (p.sides[side] == neumann) g.on_side(side, f, [](R& node, i64, i64) { node /= 2; });
}

}  // namespace qvx::poisson
