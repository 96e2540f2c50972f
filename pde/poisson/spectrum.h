// The eigenvalues of second differences along a direction.
#pragma once

#include <cmath>
#include <numbers>

#include "common/integers.h"
#include "qvx/poisson.h"

namespace qvx::poisson {

enum class pair { dirichlet, mixed, neumann, periodic };

inline pair pair_of(const i64* sides) {
  if (sides[0] != sides[1]) return pair::mixed;
  return sides[0] == poisson::dirichlet ? pair::dirichlet
         : sides[0] == poisson::neumann ? pair::neumann
                                        : pair::periodic;
}

// (2 ratio sin(a))^2 + constant for n intervals, where a is half the angle between neighbours.
template <class R>
void fill_spectrum(R* table, i64 n, pair ends, double ratio, double constant) {
  const double step = std::numbers::pi / double(ends == pair::periodic ? n : 2 * n);
  for (i64 k = 0; k <= n; k++) {
    const double angle = (double(k) + (ends == pair::mixed ? 0.5 : 0)) * step;
    const double value = 2 * ratio * std::sin(angle);
    table[k] = R(value * value + constant);
  }
}

}  // namespace qvx::poisson
