// Products with a matrix of which one triangle is stored: symmetric, Hermitian, skew-symmetric.
#pragma once

#include "gather.h"

namespace qvx::spblas::csr {

// What a stored value v off the diagonal stands for: v or its conjugate in its own row, the same
// with either sign in the mirrored one.
struct mirror_rule {
  bool own_conjugate, mirror_conjugate, negative;
  bool unit, stored_diagonal;

  static constexpr mirror_rule named(letters name) {
    // The transpose of a Hermitian matrix is its conjugate.
    const bool conjugate = name.operation != 'n';
    return {conjugate, conjugate != (name.kind == 'h'), name.kind == 'a', name.unit(),
            name.diagonal == 'n'};
  }
};

// y += alpha*op(A)*x for the rows from first on, `last` excluded. x and y begin at row `origin`.
template <part Part, class T, class I>
void mirror_product(csr_rows<T, I> a, std::int64_t first, std::int64_t last, std::int64_t origin,
                    mirror_rule rule, T alpha, const T* x, T* y) {
  x -= a.base + origin, y -= a.base + origin;
  for (std::int64_t r = first; r < last; r++) {
    const I own_column = I(r + a.base);
    const T t = alpha * x[own_column];
    const factor<T> mirrored(rule.negative ? -t : t, rule.mirror_conjugate);
    row_sum<T> sum;
    for (std::int64_t k = a.begin(r); k < a.end(r); k++) {
      const I column = a.columns[k];
      const T* const v = a.values + k;
      if (counts<Part>(column, own_column)) {
        sum.add_one(v, x + column);
        add_product(mirrored, *v, y[column]);
      } else if (column == own_column && rule.stored_diagonal) {
        sum.add_one(v, x + column);
      }
    }
    pack<T> ax = total(rule.own_conjugate, sum);
    if (rule.unit) ax += load<1>(x + own_column);
    T* const own = y + own_column;
    store<1>(own, load<1>(own) + factor<T>(alpha) * ax);
  }
}

}  // namespace qvx::spblas::csr
