// C := beta*C.
#pragma once

#include <algorithm>
#include <cstring>

#include "blas/level3/gemm/operand.h"

namespace qvx::gemm {

// A beta of zero (-0.0 too) stores +0 and reads nothing; a beta of one leaves C as it is,
// infinities included. A complex C may have a real beta.
template <class T, class Beta>
void scale(shape part, i64 m, i64 n, Beta beta, matrix_view<T> c) {
  if (beta == Beta(1)) return;
  if (c.row != 1 && c.column == 1) {
    part = transposed(part), c = c.transposed();
    std::swap(m, n);
  }
  if (part == shape::full && c.row == 1 && c.column == m) m *= n, n = 1;  // one long column
  const auto columns = [&](auto row) {
    for (i64 j = 0; j < n; j++) {
      const i64 first = part == shape::lower ? j : 0;
      const i64 end = part == shape::upper ? std::min(j + 1, m) : m;
      T* column = c.at(0, j);
      if (beta != Beta(0))
        for (i64 i = first; i < end; i++) column[i * row] = column[i * row] * beta;
      else if (row == 1 && first < end)
        std::memset(static_cast<void*>(column + first), 0, std::size_t(end - first) * sizeof(T));
      else
        for (i64 i = first; i < end; i++) column[i * row] = T(0);
    }
  };
  if (c.row == 1)
    columns(unit_stride{});
  else
    columns(c.row);
}

}  // namespace qvx::gemm
