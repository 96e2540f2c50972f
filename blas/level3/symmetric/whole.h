// What the symmetric and Hermitian routines use of the multiply. Small matrices are cheapest as
// wholes, so their products go through its entries.
#pragma once

#include "blas/level3/gemm/entry.h"
#include "blas/level3/gemm/multiply.h"

namespace qvx::level3 {

using gemm::matrix_view;
using gemm::operation;
using gemm::shape;
using i64 = std::int64_t;

inline shape triangle(const char* uplo) {
  return is_letter(uplo, 'U') ? shape::upper : shape::lower;
}

}  // namespace qvx::level3
