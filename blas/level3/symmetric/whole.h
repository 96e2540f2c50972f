// What the symmetric and Hermitian routines use of the multiply. Small matrices are cheapest as
// wholes, so their products go through its entries.
#pragma once

#include "blas/level3/gemm/entry.h"

namespace qvx::gemm {

// Compiled with the exported names.
#define QVX_ENTRY(T)                                                                      \
  extern template void multiply_entry(const char*, const char*, const std::int64_t*,      \
                                      const std::int64_t*, const std::int64_t*, const T*, \
                                      const T*, const std::int64_t*, const T*,            \
                                      const std::int64_t*, const T*, T*, const std::int64_t*);
QVX_ENTRY(float)
QVX_ENTRY(double)
QVX_ENTRY(cfloat)
QVX_ENTRY(cdouble)
#undef QVX_ENTRY

}  // namespace qvx::gemm

namespace qvx::level3 {

using gemm::matrix_view;
using gemm::operation;
using gemm::shape;
using i64 = std::int64_t;

inline shape triangle(const char* uplo) {
  return is_letter(uplo, 'U') ? shape::upper : shape::lower;
}

}  // namespace qvx::level3
