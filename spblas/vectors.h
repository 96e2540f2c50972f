// Dense vectors beside sparse matrices.
#pragma once

#include <algorithm>

#include "common/clear.h"
#include "common/each_pack.h"
#include "spblas/pack.h"

namespace qvx::spblas {

// y := beta*y. A beta of zero reads nothing, and one leaves y alone.
template <class T>
void scale(i64 n, T beta, T* y) {
  if (beta == T(0)) return clear(y, n);
  if (beta == T(1)) return;
  const factor<T> by_beta(beta);
  each_pack<T>(
      n, [=](auto count, i64 i) QVX_INLINE { store<count>(y + i, by_beta * load<count>(y + i)); });
}

// y += alpha*x
template <class T>
QVX_INLINE inline void add_multiple(T alpha, const T* x, i64 n, T* y) {
  const factor<T> by_alpha(alpha);
  each_pack<T>(n, [=](auto count, i64 i) QVX_INLINE {
    store<count>(y + i, load<count>(y + i) + by_alpha * load<count>(x + i));
  });
}

// y += output(0) + output(1) + ..., strictly in this order. y is taken in stretches that stay in
// the cache.
template <class T, class Output>
void add_outputs(i64 n, i64 count, Output output, T* y) {
  constexpr i64 stretch = 4096 / sizeof(T), size = width<T>;
  for (i64 from = 0; from < n; from += stretch) {
    const i64 to = std::min(from + stretch, n);
    for (i64 j = 0; j < count; j++) {
      const T* const w = output(j);
      i64 i = from;
      for (; i + size <= to; i += size) store(y + i, load(y + i) + load(w + i));
      for (; i < to; i++) y[i] += w[i];
    }
  }
}

}  // namespace qvx::spblas
