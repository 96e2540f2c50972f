// Products of which only one triangle is wanted: gemmt, and the symmetric and Hermitian updates of
// rank k and 2k.
#pragma once

#include <algorithm>
#include <type_traits>

#include "routine_name.h"
#include "whole.h"

namespace qvx::level3 {

// alpha*op(A)*op(B)
template <class T>
struct product {
  const char *transa, *transb;
  i64 m, n, k;
  T alpha;
  const T* a;
  i64 lda;
  const T* b;
  i64 ldb;

  matrix_view<const T> left() const { return operation(transa, a, lda); }
  matrix_view<const T> right() const { return operation(transb, b, ldb); }
  product block(i64 i, i64 j, i64 rows, i64 columns) const {
    return {transa, transb, rows, columns, k, alpha, left().at(i, 0), lda, right().at(0, j), ldb};
  }

  // C := the product + beta*C
  void store(T beta, T* c, i64 ldc) const {
    gemm::multiply_and_add(m, n, k, alpha, left(), right(), beta, matrix_view<T>{c, 1, ldc});
  }
  // The same for a triangle and a beta of one.
  void add(shape part, const matrix_view<T>& c, gemm::workspace& work) const {
    gemm::multiply(part, m, n, k, alpha, left(), right(), c, work);
  }
};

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

// Adds `first`, then `second` if there is one, in a triangle of C, out of whole products: one for
// each block on the diagonal, where `second` is the mirror image of `first`, and those beside it.
template <bool Hermitian, class T>
void add_blocks(shape part, const product<T>& first, const product<T>* second,
                const matrix_view<T>& c) {
  constexpr i64 most = 32;
  T whole[most * most];
  for (i64 j = 0; j < first.n; j += most) {
    const i64 size = std::min(most, first.n - j), next = j + size, rest = first.n - next;
    first.block(j, j, size, size).store(T(0), whole, size);
    for (i64 column = 0; column < size; column++) {
      const i64 begin = part == shape::lower ? column : 0;
      const i64 end = part == shape::lower ? size : column + 1;
      T* const to = c.at(j, j + column);
      for (i64 i = begin; i < end; i++) to[i] += whole[i + column * size];
      if (second)
        for (i64 i = begin; i < end; i++) to[i] += conj<Hermitian>(whole[column + i * size]);
    }
    if (rest == 0) return;
    const bool lower = part == shape::lower;
    const i64 i = lower ? next : j, rows = lower ? rest : size, columns = lower ? size : rest;
    for (const product<T>* term : {&first, second})
      if (term)
        term->block(i, lower ? j : next, rows, columns)
            .store(T(1), c.at(i, lower ? j : next), c.column);
  }
}

// The multiply has a fast path for products up to this depth, but not for triangles.
constexpr i64 shallow = 10;

template <class T>
int gemmt(const char* uplo, const char* transa, const char* transb, i64 n, i64 k, T alpha,
          const T* a, i64 lda, const T* b, i64 ldb, T beta, T* c, i64 ldc) {
  update<false>(uplo, n, k < 1 || alpha == T(0), beta, c, ldc, [&](shape part, const auto& to) {
    const product<T> all{transa, transb, n, n, k, alpha, a, lda, b, ldb};
    if (k <= shallow) return add_blocks<false, T>(part, all, nullptr, to);
    gemm::workspace work(routine_name<T>("SGEMM", "DGEMM", "CGEMM", "ZGEMM"));
    all.add(part, to, work);
  });
  return 0;
}

// A*A' or A'*A. Letters other than N all mean an update's own kind of transposition.
struct operations {
  const char *left, *right;
};
template <bool Hermitian>
operations operations_of(const char* trans) {
  const char* const transposed = Hermitian ? "C" : "T";
  if (is_letter(trans, 'N')) return {"N", transposed};
  return {transposed, "N"};
}

// C := alpha*A*A' + beta*C. The Hermitian update has real scalars.
template <bool Hermitian, class T, class Scalar = std::conditional_t<Hermitian, real_of<T>, T>>
void rank_k(const char* uplo, const char* trans, i64 n, i64 k, Scalar alpha, const T* a, i64 lda,
            Scalar beta, T* c, i64 ldc) {
  if (k < 0) return;
  const bool nothing = k == 0 || alpha == Scalar(0);
  update<Hermitian>(uplo, n, nothing, beta, c, ldc, [&](shape part, const auto& to) {
    const auto [left, right] = operations_of<Hermitian>(trans);
    const product<T> all{left, right, n, n, k, T(alpha), a, lda, a, lda};
    if (k <= shallow) return add_blocks<Hermitian, T>(part, all, nullptr, to);
    gemm::workspace work(Hermitian ? routine_name<T>("", "", "CGEMM", "ZGEMM")
                                   : routine_name<T>("SGEMM", "DSYRK", "CSYRK", "ZSYRK"));
    all.add(part, to, work);
  });
}

// C := alpha*A*B' + alpha'*B*A' + beta*C. A Hermitian update has a real beta.
template <bool Hermitian, class T, class Beta = std::conditional_t<Hermitian, real_of<T>, T>>
void rank_2k(const char* uplo, const char* trans, i64 n, i64 k, T alpha, const T* a, i64 lda,
             const T* b, i64 ldb, Beta beta, T* c, i64 ldc) {
  const bool nothing = k < 1 || alpha == T(0);
  update<Hermitian>(uplo, n, nothing, beta, c, ldc, [&](shape part, const auto& to) {
    const auto [left, right] = operations_of<Hermitian>(trans);
    const product<T> first{left, right, n, n, k, alpha, a, lda, b, ldb};
    const product<T> second{left, right, n, n, k, conj<Hermitian>(alpha), b, ldb, a, lda};
    if (k <= shallow || n <= 64) return add_blocks<Hermitian>(part, first, &second, to);
    gemm::workspace work(Hermitian ? routine_name<T>("", "", "CHER2K", "ZGEMM")
                                   : routine_name<T>("SGEMM", "DSYR2K", "CSYR2K", "ZGEMM"));
    first.add(part, to, work);
    second.add(part, to, work);
  });
}

}  // namespace qvx::level3
