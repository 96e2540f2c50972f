// Triangular systems with one right-hand side, which the solution replaces.
#pragma once

#include "gather.h"
#include "scatter.h"
#include "spblas/pivot.h"
#include "spblas/sweep.h"

namespace qvx::spblas::csr {

template <class T, class I>
void solve(csr_rows<T, I> a, std::int64_t n, triangle t, T* y) {
  using i64 = std::int64_t;
  T* const y_of_column = y - a.base;
  // The compiler wouldn't inline these steps by itself; as calls they take a third more time.
  const auto divide = [&](pack<T> x, T divisor) __attribute__((always_inline)) {
    return t.unit ? x : pivot<T>(t.conjugate ? conj(divisor) : divisor).divide(x);
  };
  const auto gather_row = [&](i64 r, i64 begin, i64 end, T divisor) __attribute__((always_inline)) {
    pack<T> rest = load<1>(y + r);
    if (begin < end) {
      // The neighbour on the diagonal was solved just now. It comes last, so that the other
      // products needn't wait for it.
      const i64 last = t.lower ? end - 1 : begin;
      const row_sum<T> others = sum_row<part::all>(a, begin + !t.lower, end - t.lower, I(0),
                                                   static_cast<const T*>(y_of_column));
      rest -= total(t.conjugate, others);
      rest -= factor<T>(y_of_column[a.columns[last]], t.conjugate) * load<1>(a.values + last);
    }
    store<1>(y + r, divide(rest, divisor));
  };
  const auto scatter_row = [&](i64 r, i64 begin, i64 end, T divisor)
      __attribute__((always_inline)) {
    store<1>(y + r, divide(load<1>(y + r), divisor));
    csr::scatter_row<part::all>(a, begin, end, I(0), -y[r], t.conjugate, y_of_column);
  };
  if (t.transposed)
    sweep(a, n, t, scatter_row);
  else
    sweep(a, n, t, gather_row);
}

}  // namespace qvx::spblas::csr
