// Products that gather: every row's sum goes into its own element of y.
#pragma once

#include "common/unroll.h"
#include "spblas/row_sum.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// The products of a row, as far as its entries count.
template <diagonals Which, class T, class I>
QVX_INLINE inline row_sum<T> sum_row(csr_rows<T, I> a, i64 row, const T* x) {
  row_sum<T> sum;
  i64 k = a.begin(row);
  const i64 end = a.end(row);
  const auto add_one = [&](i64 k) QVX_INLINE {
    if (Which.has(a.columns[k] - row)) [[likely]]
      sum.add_one(a.values + k, x + a.columns[k]);
  };
  if constexpr (width<T> == 1) {
    for (; k < end; k++) add_one(k);
  } else if (k < end) {
    // What doesn't fill a pack comes first: short rows feel every test that a loop needs.
    for (i64 odd = (end - k) % width<T>; odd > 0; odd--) add_one(k++);
    for (; k != end; k += width<T>) {
      const pack<T> v = load(a.values + k), at_columns = gather(x, a.columns + k);
      if constexpr (Which.all())
        sum.add(v, at_columns);
      else
        sum.add(v, at_columns, mask_of<Which, T>(a.columns + k, row));
    }
  }
  return sum;
}

// y := alpha*op(A)*x + beta*y for the rows from `first` on, `end` excluded.
template <diagonals Which, class T, class I>
QVX_INLINE inline void gather_product(csr_rows<T, I> a, i64 first, i64 end, bool conjugate,
                                      bool unit, T alpha, const T* x, T beta, T* y) {
  const factor<T> by_alpha(alpha), by_beta(beta);
  const bool overwrite = beta == T(0);
  const i64 lines = a.lines_from_memory(first, end, width<T>);
  const auto sum = [&](i64 r) QVX_INLINE { return sum_row<Which>(a, r, x); };
  const auto finish = [&]<int Count>(i64 r, pack<T> ax) QVX_INLINE {
    if (unit) ax += load<Count>(x + r);
    ax = by_alpha * ax;
    store<Count>(y + r, overwrite ? ax : by_beta * load<Count>(y + r) + ax);
  };
  i64 r = first;
  for (; r + width<T> <= end; r += width<T>) {
    a.fetch_ahead(r, lines);
    row_sum<T> rows[4];
    unroll<width<T>>([&](auto i) QVX_INLINE { rows[i] = sum(r + i); });
    finish.template operator()<width<T>>(r, total(conjugate, rows[0], rows[1], rows[2], rows[3]));
  }
  for (; r < end; r++) finish.template operator()<1>(r, total(conjugate, sum(r)));
}

}  // namespace qvx::spblas::csr
