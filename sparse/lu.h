// LU factors of small dense blocks with partial pivoting, in LAPACK's form: column by column, L
// without its diagonal of ones, and the row that each row changed places with, counted from 1.
#pragma once

#include <algorithm>

#include "spblas/blocks/blocks.h"

namespace qvx::sparse {

template <class T>
struct lu_factors {
  const T* values;
  const i64* pivots;
  i64 order;

  // A*X = B or transpose(A)*X = B, in place.
  void solve(bool transposed, const spblas::dense_operands<T>& x) const {
    const matrix_view<const T> a{values, 1, order};
    const auto exchange = [&](i64 i) {
      T *const row = x.c + i * x.ldc, *const other = x.c + (pivots[i] - 1) * x.ldc;
      if (row != other) std::swap_ranges(row, row + x.columns, other);
    };
    if (transposed) {
      spblas::solve_triangle(a.transposed(), order, true, false, x);
      spblas::solve_triangle(a.transposed(), order, false, true, x);
      for (i64 i = order; i-- > 0;) exchange(i);
    } else {
      for (i64 i = 0; i < order; i++) exchange(i);
      spblas::solve_triangle(a, order, true, true, x);
      spblas::solve_triangle(a, order, false, false, x);
    }
  }
};

// Replaces a block by its factors. A column without a pivot keeps its zeros, so that solves give
// infinities.
template <class T>
void factorise(T* values, i64 order, i64* pivots) {
  const auto magnitude = [](T x) {
    if constexpr (is_complex<T>)
      return std::fabs(x.re) + std::fabs(x.im);
    else
      return std::fabs(x);
  };
  for (i64 k = 0; k < order; k++) {
    T* const column = values + k * order;
    const T* const pivot = std::max_element(column + k, column + order,
                                            [&](T a, T b) { return magnitude(a) < magnitude(b); });
    const i64 row = pivot - column;
    pivots[k] = row + 1;
    if (*pivot == T(0)) continue;
    for (i64 j = 0; j < order; j++) std::swap(values[k + j * order], values[row + j * order]);
    for (i64 i = k + 1; i < order; i++) column[i] = divide(column[i], column[k]);
    for (i64 j = k + 1; j < order; j++)
      for (i64 i = k + 1; i < order; i++)
        values[i + j * order] -= column[i] * values[k + j * order];
  }
}

}  // namespace qvx::sparse
