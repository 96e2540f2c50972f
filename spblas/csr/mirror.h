// Products with a matrix of which one triangle is stored: symmetric, Hermitian, skew-symmetric.
#pragma once

#include "spblas/row_batches.h"
#include "spblas/row_sum.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// Where rows vary, the processor mispredicts which entry lies on the diagonal. So the one that does
// in sorted rows, the last of a lower triangle or an upper one's first, is `Apart` from the loop.
// Other matrices are faster with a single loop. Inlined, either would be slower.
template <entry_roles roles, bool Apart, class T, class I>
[[gnu::noinline]] void mirror_rows(const csr_rows<T, I>& rows, i64 first, i64 end, T alpha,
                                   const T* x, T* y) {
  const auto a = rows;
  constexpr diagonals beside = diagonals::triangle(roles.lower(), false);
  const bool large = a.lines_from_memory(first, end) > 0;
  for (i64 r = first; r < end; r++) {
    if (large) a.fetch_ahead(r, a.lines_of(r));
    const T t = alpha * x[r];
    const factor<T> mirrored = factor_for(roles.mirrored, t);
    row_sum<T> sum;
    const auto add = [&](i64 k) QVX_INLINE {
      const I column = a.columns[k];
      const T* const v = a.values + k;
      // Beside the diagonal an entry stands for two.
      if (roles.which.all() ? column != r : beside.has(column - r)) [[likely]] {
        sum.add_one(v, x + column);
        add_multiple(mirrored, *v, y[column]);
      } else if (column == r && roles.which.has(0)) [[likely]] {
        sum.add_one(v, x + column);
      }
    };
    i64 k = a.begin(r);
    const i64 k_end = a.end(r);
    if constexpr (!Apart) {
#pragma GCC unroll 2  // so that the speed doesn't depend on the loop's place in the cache's lines
      for (; k < k_end; k++) add(k);
    } else if constexpr (roles.lower()) {
      for (; k < k_end - 1; k++) add(k);
      if (k < k_end) add(k);
    } else {
      if (k < k_end) add(k++);
      for (; k < k_end; k++) add(k);
    }
    pack<T> ax = joined(conjugates(roles.own), sum);
    if (roles.diagonal == role::one) ax += load<1>(x + r);
    store<1>(y + r, load<1>(y + r) + factor<T>(alpha) * ax);
  }
}

// y += alpha*op(A)*x for the rows from `first` on, `end` excluded.
template <entry_roles roles, class T, class I>
void mirror_product(const csr_rows<T, I>& a, i64 first, i64 end, T alpha, const T* x, T* y) {
  // It pays for the same matrices as batches do.
  row_batches(a, first, end, sizeof(T)) ? mirror_rows<roles, true>(a, first, end, alpha, x, y)
                                        : mirror_rows<roles, false>(a, first, end, alpha, x, y);
}

}  // namespace qvx::spblas::csr
