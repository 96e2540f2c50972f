// C := beta*C.
#pragma once

#include <algorithm>
#include <cstdint>

#include "qvx/complex.h"

namespace qvx::gemm {

// A beta of zero (-0.0 too) stores +0 and reads nothing; a beta of one leaves C as it is,
// infinities included.
template <class T>
void scale(std::int64_t m, std::int64_t n, T beta, T* c, std::int64_t ldc) {
  if (beta == T(1)) return;
  for (std::int64_t j = 0; j < n; j++) {
    T* column = c + j * ldc;
    if (beta == T(0))
      std::fill_n(column, std::max<std::int64_t>(m, 0), T(0));
    else
      for (std::int64_t i = 0; i < m; i++) column[i] = column[i] * beta;
  }
}

}  // namespace qvx::gemm
