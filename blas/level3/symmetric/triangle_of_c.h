// Products of which only one triangle is wanted: gemmt, and the symmetric and Hermitian updates of
// rank k and 2k.
#pragma once

#include <type_traits>

#include "blas/level3/gemm/multiply.h"
#include "routine_name.h"

namespace qvx::level3 {

using gemm::matrix_view;
using gemm::operation;
using gemm::shape;
using i64 = std::int64_t;

inline shape triangle(const char* uplo) {
  return is_letter(uplo, 'U') ? shape::upper : shape::lower;
}

// C := beta*C + what `add_products` adds, in one triangle. With nothing to add and a beta of one, C
// isn't touched at all; any other call leaves a Hermitian diagonal exactly real.
template <bool Hermitian, class T, class Beta, class AddProducts>
void update(const char* uplo, i64 n, bool nothing_to_add, Beta beta, T* c, i64 ldc,
            AddProducts&& add_products) {
  if (n < 1 || (nothing_to_add && beta == Beta(1))) return;
  const shape part = triangle(uplo);
  const matrix_view<T> view{c, 1, ldc};
  gemm::scale(part, n, n, beta, view);
  if (!nothing_to_add) add_products(part, view);
  if constexpr (Hermitian)
    for (i64 j = 0; j < n; j++) view.at(j, j)->im = 0;
}

template <class T>
int gemmt(const char* uplo, const char* transa, const char* transb, i64 n, i64 k, T alpha,
          const T* a, i64 lda, const T* b, i64 ldb, T beta, T* c, i64 ldc) {
  update<false>(uplo, n, k < 1 || alpha == T(0), beta, c, ldc, [&](shape part, auto triangle_of_c) {
    gemm::workspace work(routine_name<T>("SGEMM", "DGEMM", "CGEMM", "ZGEMM"));
    gemm::multiply(part, n, n, k, alpha, operation(transa, a, lda), operation(transb, b, ldb),
                   triangle_of_c, work);
  });
  return 0;
}

// op(A) of an update: the letters other than N all mean its own kind of transposition.
template <bool Hermitian, class T>
matrix_view<const T> factor(const char* trans, const T* a, i64 lda) {
  return operation(is_letter(trans, 'N') ? "N" : Hermitian ? "C" : "T", a, lda);
}

template <bool Hermitian, class T>
matrix_view<const T> mirrored(matrix_view<const T> a) {
  return Hermitian ? a.transposed().conjugated() : a.transposed();
}

// C := alpha*A*A' + beta*C. The Hermitian update has real scalars.
template <bool Hermitian, class T, class Scalar = std::conditional_t<Hermitian, real_of<T>, T>>
void rank_k(const char* uplo, const char* trans, i64 n, i64 k, Scalar alpha, const T* a, i64 lda,
            Scalar beta, T* c, i64 ldc) {
  if (k < 0) return;
  update<Hermitian>(uplo, n, k == 0 || alpha == Scalar(0), beta, c, ldc, [&](shape part, auto to) {
    gemm::workspace work(Hermitian ? routine_name<T>("", "", "CGEMM", "ZGEMM")
                                   : routine_name<T>("SGEMM", "DSYRK", "CSYRK", "ZSYRK"));
    const auto left = factor<Hermitian>(trans, a, lda);
    gemm::multiply(part, n, n, k, T(alpha), left, mirrored<Hermitian>(left), to, work);
  });
}

// C := alpha*A*B' + alpha'*B*A' + beta*C. A Hermitian update has a real beta.
template <bool Hermitian, class T, class Beta = std::conditional_t<Hermitian, real_of<T>, T>>
void rank_2k(const char* uplo, const char* trans, i64 n, i64 k, T alpha, const T* a, i64 lda,
             const T* b, i64 ldb, Beta beta, T* c, i64 ldc) {
  update<Hermitian>(uplo, n, k < 1 || alpha == T(0), beta, c, ldc, [&](shape part, auto to) {
    gemm::workspace work(Hermitian ? routine_name<T>("", "", "CHER2K", "ZGEMM")
                                   : routine_name<T>("SGEMM", "DSYR2K", "CSYR2K", "ZGEMM"));
    const auto x = factor<Hermitian>(trans, a, lda), y = factor<Hermitian>(trans, b, ldb);
    gemm::multiply(part, n, n, k, alpha, x, mirrored<Hermitian>(y), to, work);
    gemm::multiply(part, n, n, k, conj<Hermitian>(alpha), y, mirrored<Hermitian>(x), to, work);
  });
}

}  // namespace qvx::level3
