// The LU factorisation with complete pivoting: P * A * Q = L * U. The next pivot is looked for
// while an elimination has the elements at hand.
#pragma once

#include <limits>
#include <utility>

#include "blas/level1/search.h"
#include "common/each_pack.h"
#include "common/matrix_view.h"
#include "common/pivot.h"

namespace qvx::lapack {

// The largest magnitude |x| or |re| + |im| in a matrix, and the last column that has it. NaNs don't
// count.
template <class R>
struct peak_of_matrix {
  R size = -1;
  i64 column = 0;
};

// Takes from a column x the multipliers times `by`, and returns the largest magnitude in it.
// Without an elimination it only looks.
template <bool Eliminate, class T>
real_of<T> sweep_column(i64 n, T* x, const T* multipliers, T by) {
  const factor<T> t(by);
  pack<T> most = repeated<T>(-1);
  each_pack<T>(n, [&](auto count, i64 i) QVX_INLINE {
    pack<T> v = load<count>(x + i);
    if constexpr (Eliminate) {
      v -= t * load<count>(multipliers + i);
      store<count>(x + i, v);
    }
    v = level1::magnitude(v);
    most = level1::largest::better(is_complex<T> ? v + exchanged(v) : v, most);
  });
  return level1::best_of<level1::largest>(most)[0];
}

// Over the n by n matrix `a`. The row above it and the column before it are those of the pivot.
template <bool Eliminate, class T>
peak_of_matrix<real_of<T>> sweep(i64 n, const matrix_view<T>& a) {
  peak_of_matrix<real_of<T>> result;
  for (i64 j = 0; j < n; j++) {
    const T by = Eliminate ? *a.at(-1, j) : T(0);
    const auto size = sweep_column<Eliminate>(n, a.at(0, j), a.at(0, -1), by);
    if (size >= result.size) result = {size, j};
  }
  return result;
}

// The last element of that size, or the last of all if none has it.
template <class T>
std::pair<i64, i64> locate(i64 n, const matrix_view<T>& a,
                           const peak_of_matrix<real_of<T>>& wanted) {
  for (i64 j = wanted.column; j >= 0; j--)
    for (i64 i = n - 1; i >= 0; i--)
      if (level1::magnitude(*a.at(i, j)) == wanted.size) return {i, j};
  return {n - 1, n - 1};
}

template <class T>
void divide_all(i64 n, T* x, T by) {
  const pivot<T> divisor(by);
  each_pack<T>(n, [&](auto count, i64 i) QVX_INLINE {
    store<count>(x + i, divisor.divide(load<count>(x + i), count));
  });
}

// `info` becomes the last step whose pivot was so small that it got replaced, or 0.
template <class T>
void getc2(i64 n, T* data, i64 ld, i64* row_pivots, i64* column_pivots, i64* info) {
  using R = real_of<T>;
  *info = 0;
  const matrix_view<T> a{data, 1, ld};
  const auto exchange = [n](T* x, T* y, i64 stride) {
    for (i64 i = 0; x != y && i < n; i++) std::swap(x[i * stride], y[i * stride]);
  };
  peak_of_matrix<R> next = sweep<false>(n, a);
  constexpr R precision = std::numeric_limits<R>::epsilon();
  const R least = std::max(next.size * precision, std::numeric_limits<R>::min() / precision);
  for (i64 k = 0; k < n; k++) {
    const matrix_view<T> rest = a.sub(k, k);
    const auto [row, column] = locate(n - k, rest, next);
    exchange(a.at(k + row, 0), a.at(k, 0), ld);
    exchange(a.at(0, k + column), a.at(0, k), 1);
    row_pivots[k] = k + row + 1, column_pivots[k] = k + column + 1;
    if (level1::magnitude(*rest.data) < least) {
      *rest.data = T(least);
      *info = k + 1;
    }
    const i64 left = n - 1 - k;
    divide_all(left, rest.at(1, 0), *rest.data);
    next = sweep<true>(left, rest.sub(1, 1));
  }
}

}  // namespace qvx::lapack
