// Vectors whose elements lie side by side, a pack at a time.
#pragma once

#include "common/integers.h"
#include "common/pack.h"

namespace qvx {

// Calls step(count, i) for whole packs of elements, then for single ones.
template <class T, class Step>
QVX_INLINE inline void each_pack(i64 n, Step step) {
  i64 i = 0;
  for (; i <= n - width<T>; i += width<T>) step(constant<width<T>>{}, i);
  if constexpr (width<T> != 1)
    for (; i < n; i++) step(constant<1>{}, i);
}

}  // namespace qvx
