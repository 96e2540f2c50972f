// C := alpha*A*B + beta*C or alpha*B*A + beta*C, A symmetric or Hermitian and stored as a triangle.
#pragma once

#include "blas/level3/symmetric/triangle_of_c.h"

namespace qvx::level3 {

// Copies A whole.
template <bool Hermitian, class T>
void expand(shape part, i64 order, const T* a, i64 lda, T* whole, i64 ld) {
  for (i64 j = 0; j < order; j++, a += lda) {
    const i64 first = part == shape::lower ? j + 1 : 0, end = part == shape::lower ? order : j;
    for (i64 i = first; i < end; i++) {
      whole[i + j * ld] = a[i];
      whole[j + i * ld] = conj<Hermitian>(a[i]);
    }
    whole[j + j * ld] = Hermitian ? T(real(a[j])) : a[j];
  }
}

template <bool Hermitian, class T>
void multiply_symmetric(const char* side, const char* uplo, extent m, extent n, T alpha, const T* a,
                        i64 lda, const T* b, i64 ldb, T beta, T* c, i64 ldc) {
  const matrix_view<T> result{c, 1, ldc};
  if (alpha == T(0)) return gemm::scale(shape::full, m, n, beta, result);
  const matrix_view<const T> other{b, 1, ldb};
  const bool left = is_letter(side, 'L');
  const i64 order = left ? m : n;
  const shape part = shape_of(uplo);
  constexpr i64 most_copied = is_complex<T> ? 48 : 72;
  if (order <= most_copied) {
    T copy[most_copied * most_copied];
    expand<Hermitian>(part, order, a, lda, copy, order);
    const matrix_view<const T> whole{copy, 1, order};
    return gemm::multiply_and_add(m, n, order, alpha, left ? whole : other, left ? other : whole,
                                  beta, result);
  }
  gemm::scale(shape::full, m, n, beta, result);
  gemm::workspace work(Hermitian ? routine_name<T>("", "", "CHEMM", "ZHEMM")
                                 : routine_name<T>("SSYMM", "DSYMM", "CSYMM", "ZSYMM"));
  const gemm::operand<T> stored({a, 1, lda}, part, Hermitian), full(other);
  gemm::multiply(shape::full, m, n, order, alpha, left ? stored : full, left ? full : stored,
                 result, work);
}

}  // namespace qvx::level3
