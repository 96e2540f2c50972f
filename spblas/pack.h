// What sparse rows need of packs: elements from anywhere.
#pragma once

#include "common/pack.h"

namespace qvx::spblas {

// The elements x[at[0]], x[at[1]], ... that fill a pack.
template <class T, class I>
pack<T> gather(const T* x, const I* at) {
  return qvx::gather<width<T>>([=](int k) { return x + at[k]; });
}

// y += v * f
template <class T>
void add_multiple(const factor<T>& f, const T& v, T& y) {
  if constexpr (is_complex<T>)
    store<1>(&y, load<1>(&y) + f * load<1>(&v));
  else
    y += f * v;
}

}  // namespace qvx::spblas
