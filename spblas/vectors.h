// Dense vectors beside sparse matrices.
#pragma once

#include <algorithm>

#include "spblas/pack.h"

namespace qvx::spblas {

// y := beta*y. A beta of zero reads nothing.
template <class T>
void scale(std::int64_t n, T beta, T* y) {
  if (beta == T(0)) {
    std::fill_n(y, std::max<std::int64_t>(n, 0), T(0));
    return;
  }
  const factor<T> by_beta(beta);
  std::int64_t i = 0;
  for (; i + width<T> <= n; i += width<T>) store(y + i, by_beta * load(y + i));
  for (; i < n; i++) store<1>(y + i, by_beta * load<1>(y + i));
}

// y += alpha*x
template <class T>
void add_multiple(T alpha, const T* x, std::int64_t n, T* y) {
  const factor<T> by_alpha(alpha);
  std::int64_t i = 0;
  for (; i + width<T> <= n; i += width<T>) store(y + i, load(y + i) + by_alpha * load(x + i));
  for (; i < n; i++) add_product(by_alpha, x[i], y[i]);
}

}  // namespace qvx::spblas
