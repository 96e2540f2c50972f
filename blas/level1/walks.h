// How the routines walk their vectors. Element i of a vector with a negative increment lies
// (i - n + 1) * increment from its address; an increment of 0 repeats the first element.
#pragma once

#include "blas/level1/elements.h"

namespace qvx::level1 {

template <class T>
T* first_element(i64 n, T* x, i64 incx) {
  return incx < 0 ? x + (1 - n) * incx : x;
}

// The processor soon foresees the lines of long vectors by itself. Shorter ones that outgrow the
// first cache are over by then, so it pays to ask for their lines ahead.
template <class T>
bool are_long(i64 n) {
  return n * sizeof(T) > 128 << 10;
}
template <class T>
bool are_distant(i64 n) {
  return n * sizeof(T) > 16 << 10 && !are_long<T>(n);
}
template <int Lines>
QVX_INLINE inline void prefetch_lines(const void* address) {
  for (int k = 0; k < Lines; k++)
    _mm_prefetch(static_cast<const char*>(address) + 4096 + 64 * k, _MM_HINT_T0);
}

// step(count, x + i, y + i) for the whole packs between i and the end, most of them `Unrolled` at a
// time. Returns where it stopped.
template <int Unrolled, class T, class Count, class Step>
QVX_INLINE inline i64 for_packs(i64 i, i64 end, auto* x, T* y, Count count, Step step,
                                bool distant = false) {
  constexpr i64 block = Unrolled * width<T>;
  for (; i <= end - block; i += block) {
    if (distant) prefetch_lines<2>(x + i), prefetch_lines<2>(y + i);
#pragma GCC unroll 8
    for (i64 k = i; k < i + block; k += width<T>) step(count, x + k, y + k);
  }
  for (; i <= end - width<T>; i += width<T>) step(count, x + i, y + i);
  return i;
}

// step(count, x, y) for all pairs of elements, in order. Inlined, so that the factors in the step
// stay in registers.
template <class T, class Step>
QVX_INLINE inline void for_pairs(i64 n, auto* x, i64 incx, T* y, i64 incy, Step step) {
  if (incx == 1 && incy == 1) {
    i64 i = 0;
    // Stores across two lines of the cache take twice the time.
    const i64 ahead = -std::uintptr_t(y) % 16 / sizeof(T);
    if (n >= 16 * width<T> && is_aligned(y + ahead)) {
      const i64 end = is_complex<T> ? n / width<T> * width<T> : n;
      for (; i < ahead; i++) step(apart{}, x + i, y + i);
      if (are_long<T>(n))  // In unlucky places of the file only a short loop is foreseen.
        i = for_packs<4>(i, end, x, y, aligned{}, step);
      else
        i = for_packs<8>(i, end, x, y, aligned{}, step, x != y && are_distant<T>(n));
      for (; i < end; i++) step(apart{}, x + i, y + i);
    } else {
      i = for_packs<4>(i, n, x, y, whole{}, step);
    }
    for (; i < n; i++) step(single{}, x + i, y + i);
  } else {
    x = first_element(n, x, incx);
    y = first_element(n, y, incy);
#pragma GCC unroll 4
    for (; n >= 2; n -= 2, x += 2 * incx, y += 2 * incy) {
      step(isolated{}, x, y);
      step(isolated{}, x + incx, y + incy);
    }
    if (n > 0) step(isolated{}, x, y);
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
