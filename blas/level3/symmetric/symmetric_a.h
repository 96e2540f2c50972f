// C := alpha*A*B + beta*C or alpha*B*A + beta*C, A symmetric or Hermitian and stored as a triangle.
#pragma once

#include "triangle_of_c.h"

namespace qvx::level3 {

template <bool Hermitian, class T>
void multiply_symmetric(const char* side, const char* uplo, i64 m, i64 n, T alpha, const T* a,
                        i64 lda, const T* b, i64 ldb, T beta, T* c, i64 ldc) {
  const matrix_view<T> result{c, 1, ldc};
  gemm::scale(shape::full, m, n, beta, result);
  if (m < 1 || n < 1 || alpha == T(0)) return;
  gemm::workspace work(Hermitian ? routine_name<T>("", "", "CHEMM", "ZHEMM")
                                 : routine_name<T>("SSYMM", "DSYMM", "CSYMM", "ZSYMM"));
  const gemm::operand<T> symmetric({a, 1, lda}, triangle(uplo), Hermitian);
  const matrix_view<const T> other{b, 1, ldb};
  if (is_letter(side, 'L'))
    gemm::multiply(shape::full, m, n, m, alpha, symmetric, other, result, work);
  else
    gemm::multiply(shape::full, m, n, n, alpha, other, symmetric, result, work);
}

}  // namespace qvx::level3
