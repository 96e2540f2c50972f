// Products that gather: every row's sum goes into its own element of y.
#pragma once

#include "spblas/row_sum.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// The entries from begin to end, as far as they count.
template <part Part, class T, class I>
[[gnu::always_inline]] inline row_sum<T> sum_row(csr_rows<T, I> a, std::int64_t begin,
                                                 std::int64_t end, I limit, const T* x) {
  constexpr int size = width<T>;
  row_sum<T> sum;
  std::int64_t k = begin;
  const auto add_one = [&](row_sum<T>& sum, std::int64_t k) {
    if (counts<Part>(a.columns[k], limit)) sum.add_one(a.values + k, x + a.columns[k]);
  };
  if constexpr (size == 1) {
    // Two chains of additions hide each other's latency.
    row_sum<T> odd;
    for (; k + 1 < end; k += 2) add_one(sum, k), add_one(odd, k + 1);
    if (k < end) add_one(sum, k);
    sum += odd;
    return sum;
  } else {
    const std::int64_t last_pack = end - size;
    if (k > last_pack) {
      for (; k < end; k++) add_one(sum, k);
      return sum;
    }
    const auto add = [&](std::int64_t k, auto... mask) {
      if constexpr (Part == part::all)
        sum.add(load(a.values + k), gather(x, a.columns + k), mask...);
      else
        sum.add(load(a.values + k), gather(x, a.columns + k),
                (mask_of<Part, T>(a.columns + k, limit) & ... & mask));
    };
    for (; k < last_pack; k += size) add(k);
    // The last pack reaches back over entries that are already in, masked out. So one branch that
    // is hard to predict is left in a row.
    add(last_pack, all_but_first<T>((begin - end) & (size - 1)));
    return sum;
  }
}

// y := alpha*op(A)*x + beta*y for the rows from first on, `last` excluded.
template <part Part, class T, class I>
void gather_product(csr_rows<T, I> a, std::int64_t first, std::int64_t last, bool conjugate,
                    bool unit, T alpha, const T* x, T beta, T* y) {
  constexpr int size = width<T>;
  const factor<T> by_alpha(alpha), by_beta(beta);
  const bool overwrite = beta == T(0);
  const T* const x_of_column = x - a.base;
  const std::int64_t limit = a.base + margin<Part>(unit);
  const auto sum = [&](std::int64_t r) __attribute__((always_inline)) {
    return sum_row<Part>(a, a.begin(r), a.end(r), I(r + limit), x_of_column);
  };
  const auto updated = [&](pack<T> old, pack<T> ax) {
    ax = by_alpha * ax;
    return overwrite ? ax : by_beta * old + ax;
  };
  std::int64_t r = first;
  if constexpr (size > 1)
    for (; r + size <= last; r += size) {
      // In this order: memory is fastest when it is read forwards.
      const row_sum<T> row0 = sum(r), row1 = sum(r + 1);
      row_sum<T> row2, row3;
      if constexpr (size == 4) row2 = sum(r + 2), row3 = sum(r + 3);
      pack<T> ax = total(conjugate, row0, row1, row2, row3);
      if (unit) ax += load(x + r);
      store(y + r, updated(load(y + r), ax));
    }
  for (; r < last; r++) {
    pack<T> ax = total(conjugate, sum(r));
    if (unit) ax += load<1>(x + r);
    store<1>(y + r, updated(load<1>(y + r), ax));
  }
}

}  // namespace qvx::spblas::csr
