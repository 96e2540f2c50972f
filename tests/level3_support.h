// What the level-3 tests share. Their data are small whole numbers, so every sum is exact in all
// four precisions and results are compared with ==.
#pragma once

#include "common/letters.h"
#include "dense.h"
#include "qvx/blas.h"

namespace qvx::test {

namespace blas = signature::blas;

// A factor of the tables; the real types have its real part.
template <class T>
T narrow(cdouble z) {
  if constexpr (is_complex<T>)
    return T(z);
  else
    return T(z.re);
}

inline bool in_triangle(char uplo, i64 i, i64 j) {
  return upper(uplo) == 'U' ? i <= j : i >= j;
}

}  // namespace qvx::test
