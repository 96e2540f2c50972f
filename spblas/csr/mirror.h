// Products with a matrix of which one triangle is stored: symmetric, Hermitian, skew-symmetric.
#pragma once

#include "spblas/row_sum.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// y += alpha*op(A)*x for the rows from `first` on, `end` excluded. Inlined, the loop would be
// slower.
template <entry_roles roles, class T, class I>
[[gnu::noinline]] void mirror_product(const csr_rows<T, I>& rows, i64 first, i64 end, T alpha,
                                      const T* x, T* y) {
  const auto a = rows;
  constexpr diagonals beside = diagonals::triangle(roles.lower(), false);
  const bool large = a.lines_from_memory(first, end) > 0;
  for (i64 r = first; r < end; r++) {
    if (large) a.fetch_ahead(r, a.lines_of(r));
    const T t = alpha * x[r];
    const factor<T> mirrored = factor_for(roles.mirrored, t);
    row_sum<T> sum;
    const i64 k_end = a.end(r);
#pragma GCC unroll 2  // so that the speed doesn't depend on the loop's place in the cache's lines
    for (i64 k = a.begin(r); k < k_end; k++) {
      const I column = a.columns[k];
      const T* const v = a.values + k;
      // Beside the diagonal an entry stands for two.
      if (roles.which.all() ? column != r : beside.has(column - r)) [[likely]] {
        sum.add_one(v, x + column);
        add_multiple(mirrored, *v, y[column]);
      } else if (column == r && roles.which.has(0)) {
        sum.add_one(v, x + column);
      }
    }
    pack<T> ax = joined(conjugates(roles.own), sum);
    if (roles.diagonal == role::one) ax += load<1>(x + r);
    store<1>(y + r, load<1>(y + r) + factor<T>(alpha) * ax);
  }
}

}  // namespace qvx::spblas::csr
