// How the routines walk their vectors. Element i of a vector with a negative increment lies
// (i - n + 1) * increment from its address; an increment of 0 repeats the first element.
#pragma once

#include "blas/level1/elements.h"

namespace qvx::level1 {

template <class T>
T* first_element(i64 n, T* x, i64 incx) {
  return incx < 0 ? x + (1 - n) * incx : x;
}

// step(whole, single or isolated, x, y) for all pairs of elements, in order. Inlined, so that the
// factors in the step stay in registers.
template <class T, class Step>
QVX_INLINE inline void for_pairs(i64 n, auto* x, i64 incx, T* y, i64 incy, Step step) {
  if (incx == 1 && incy == 1) {
    constexpr i64 block = 4 * width<T>;
    i64 i = 0;
    for (; i <= n - block; i += block)
#pragma GCC unroll 4
      for (i64 k = i; k < i + block; k += width<T>) step(whole{}, x + k, y + k);
    for (; i <= n - width<T>; i += width<T>) step(whole{}, x + i, y + i);
    for (; i < n; i++) step(single{}, x + i, y + i);
  } else {
    x = first_element(n, x, incx);
    y = first_element(n, y, incy);
#pragma GCC unroll 4
    for (i64 i = 0; i < n; i++) step(isolated{}, x + i * incx, y + i * incy);
  }
}

// step(single, x, y) for the elements of a sparse vector x and those of y that its one-based
// indices name, in order.
template <class Step>
void for_listed(i64 count, auto* x, const i64* indices, auto* y, Step step) {
#pragma GCC unroll 4
  for (i64 i = 0; i < count; i++) step(single{}, x + i, y + indices[i] - 1);
}

}  // namespace qvx::level1
