// Sums along a stretch of stored values, the work of all skyline kernels.
#pragma once

#include "common/integers.h"
#include "spblas/pack.h"
#include "spblas/row_sum.h"

namespace qvx::spblas::skyline {

// sums[s] = sum of a[k] * x[k + s * ld]. Each sum has the same order whatever their number. The
// last values come alone and last: a solve has only just stored what they meet.
template <int Sums, class T>
inline void dot(const T* a, i64 count, const T* x, i64 ld, T* sums) {
  constexpr int size = width<T>, chains = is_complex<T> ? 2 : 4;
  // Without the unrolling the sums would live in memory.
  row_sum<T> partial[chains][Sums];
  const auto add = [&](i64 k, row_sum<T>* chain) {
    pack<T> values = load(a + k);
    if constexpr (size > 1) asm("" : "+x"(values));  // or they would be loaded for each sum
#pragma GCC unroll 2
    for (int s = 0; s < Sums; s++) chain[s].add(load(x + k + s * ld), values);
  };
  i64 k = 0;
  for (; k + chains * size < count; k += chains * size)
#pragma GCC unroll 4
    for (int i = 0; i < chains; i++) add(k + i * size, partial[i]);
  for (; k + size < count; k += size) add(k, partial[0]);
#pragma GCC unroll 2
  for (int s = 0; s < Sums; s++) {
#pragma GCC unroll 4
    for (int i = 1; i < chains; i++) partial[0][s] += partial[i][s];
    store<1>(sums + s, total(false, partial[0][s]));
    for (i64 i = k; i < count; i++) sums[s] += a[i] * x[i + s * ld];
  }
}

}  // namespace qvx::spblas::skyline
