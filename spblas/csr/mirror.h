// Products with a matrix of which one triangle is stored: symmetric, Hermitian, skew-symmetric.
#pragma once

#include "spblas/row_sum.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// y += alpha*op(A)*x for the rows from first on, `last` excluded.
template <part Part, mirror_rule rule, class T, class I>
void mirror_product(csr_rows<T, I> a, i64 first, i64 last, T alpha, const T* x, T* y) {
  const bool large = a.is_large(first, last);
  for (i64 r = first; r < last; r++) {
    if (large) a.fetch_ahead(r);
    const T t = alpha * x[r];
    const factor<T> mirrored(rule.negative ? -t : t, rule.mirror_conjugate);
    row_sum<T> sum;
    const i64 end = a.end(r);
    for (i64 k = a.begin(r); k < end; k++) {
      const I column = a.columns[k];
      const T* const v = a.values + k;
      if (counts<Part>(column, I(r))) {
        sum.add_one(v, x + column);
        add_product(mirrored, *v, y[column]);
      } else if (column == r && rule.stored_diagonal) {
        sum.add_one(v, x + column);
      }
    }
    pack<T> ax = joined(rule.own_conjugate, sum);
    if (rule.unit) ax += load<1>(x + r);
    store<1>(y + r, load<1>(y + r) + factor<T>(alpha) * ax);
  }
}

}  // namespace qvx::spblas::csr
