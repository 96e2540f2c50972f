// Small services on values: fills, checks, a dense update.
#pragma once

#include <algorithm>

#include "common/clear.h"

namespace qvx::spblas::conversion {

// Negative zero is zero, a NaN isn't.
template <class T>
bool is_zero(const T& x) {
  return x == T(0);
}

template <class T, class I>
void zeros(T* x, const I* count) {
  clear_short(x, *count);
}

template <class T>
void one(T* x) {
  *x = T(1);
}

template <class T>
void negate(T* x) {
  *x = -*x;
}

template <class T, class I>
void check_zero(const T* x, I* flag) {
  *flag = !is_zero(*x);
}

// y = beta * y + x, column by column.
template <class T, class I>
void update(const I* rows, const I* columns, T* y, const I* ldy, const T* x, const I* ldx,
            const T* beta) {
  const T factor = *beta;
  const i64 m = *rows;
  for (i64 j = 0; j < *columns; j++) {
    T* to = y + j * *ldy;
    const T* from = x + j * *ldx;
    if (is_zero(factor))
      std::copy_n(from, m, to);
    else
      for (i64 i = 0; i < m; i++) to[i] = factor * to[i] + from[i];
  }
}

}  // namespace qvx::spblas::conversion
