// Products of which only one triangle is wanted: gemmt, and the symmetric and Hermitian updates of
// rank k and 2k.
#pragma once

#include <algorithm>
#include <type_traits>

#include "blas/level3/gemm/multiply.h"
#include "blas/level3/routine_name.h"

namespace qvx::level3 {

using gemm::shape;

inline shape shape_of(const char* uplo) {
  return is_letter(uplo, 'U') ? shape::upper : shape::lower;
}

// C := beta*C + what `add_products` adds, in one triangle. With nothing to add and a beta of one, C
// isn't touched at all; any other call leaves a Hermitian diagonal exactly real.
template <bool Hermitian, class T, class Beta, class AddProducts>
void update(const char* uplo, i64 n, bool nothing_to_add, Beta beta, T* c, i64 ldc,
            AddProducts&& add_products) {
  if (nothing_to_add && beta == Beta(1)) return;
  const shape part = shape_of(uplo);
  const matrix_view<T> view{c, 1, ldc};
  gemm::scale(part, n, n, beta, view);
  if (!nothing_to_add) add_products(part, view);
  if constexpr (Hermitian)
    for (i64 j = 0; j < n; j++) view.at(j, j)->im = 0;
}

// alpha*A*B. The views aren't copied: that would take longer than a small product.
template <class T>
struct product {
  scalar<T> alpha;
  const matrix_view<const T>&a, &b;
};

// Adds `first`, and `second` if there is one, in a triangle of C. The products of a block on the
// diagonal are formed whole: `second` is there the mirror image of `first`.
template <bool Hermitian, class T>
void add_blocks(shape part, i64 n, i64 k, const product<T>& first, const product<T>* second,
                const matrix_view<T>& c) {
  constexpr i64 most = 16;
  T whole[most * most];
  const bool lower = part == shape::lower;
  for (i64 start = 0; start < n; start += most) {
    const i64 size = std::min(most, n - start), next = start + size, rest = n - next;
    gemm::multiply_and_add(size, size, k, first.alpha, first.a.sub(start, 0), first.b.sub(0, start),
                           T(0), matrix_view<T>{whole, 1, size}, true);
    for (i64 j = 0; j < size; j++) {
      const i64 begin = lower ? j : 0, end = lower ? size : j + 1;
      T* const column = c.at(start, start + j);
      for (i64 i = begin; i < end; i++) column[i] += whole[i + j * size];
      if (second)
        for (i64 i = begin; i < end; i++) column[i] += conj<Hermitian>(whole[j + i * size]);
    }
    if (rest == 0) return;
    const i64 i = lower ? next : start, j = lower ? start : next;  // the rectangle beside the block
    for (const product<T>* x : {&first, second})
      if (x)
        gemm::multiply_and_add(lower ? rest : size, lower ? size : rest, k, x->alpha,
                               x->a.sub(i, 0), x->b.sub(0, j), T(1), c.sub(i, j), true);
  }
}

// The multiply has fast ways for small and for shallow products, but not for triangles of them. Up
// to `one_sum` its products are added to C in one piece, so that both ways give the same bits.
template <class T>
constexpr i64 small = std::is_same_v<T, cdouble> ? 6
                      : is_complex<T>            ? 10
                                                 : 16;
constexpr i64 shallow = 10, one_sum = 255;

template <class T>
void add_to_triangle(shape part, i64 n, i64 k, const product<T>& x, const matrix_view<T>& c,
                     gemm::workspace& work) {
  if ((n <= small<T> && k <= one_sum) || k <= shallow)
    return add_blocks<false, T>(part, n, k, x, nullptr, c);
  constexpr i64 most = small<T> / 2;
  if (n > most) return gemm::multiply(part, n, n, k, x.alpha, x.a, x.b, c, work);
  T cells[most * most] = {};  // The whole square takes less time than packing.
  const matrix_view<T> square{cells, 1, most};
  const auto copy = [&](const matrix_view<T>& from, const matrix_view<T>& to) {
    for (i64 j = 0; j < n; j++)
      for (i64 i = part == shape::lower ? j : 0; i < (part == shape::lower ? n : j + 1); i++)
        *to.at(i, j) = *from.at(i, j);
  };
  copy(c, square);
  gemm::multiply(shape::full, n, n, k, x.alpha, x.a, x.b, square, work);
  copy(square, c);
}

template <class T>
int gemmt(const char* uplo, const char* transa, const char* transb, extent n, i64 k, T alpha,
          const T* a, i64 lda, const T* b, i64 ldb, T beta, T* c, i64 ldc) {
  update<false>(uplo, n, k < 1 || alpha == T(0), beta, c, ldc, [&](shape part, const auto& to) {
    const auto x = operation(transa, a, lda), y = operation(transb, b, ldb);
    gemm::workspace work(routine_name<T>("SGEMM", "DGEMM", "CGEMM", "ZGEMM"));
    add_to_triangle(part, n, k, product<T>{alpha, x, y}, to, work);
  });
  return 0;
}

// op(A) of an update: the letters other than N all mean its own kind of transposition.
template <bool Hermitian, class T>
matrix_view<const T> operand_of(const char* trans, const T* a, i64 lda) {
  return operation(is_letter(trans, 'N') ? "N" : Hermitian ? "C" : "T", a, lda);
}

template <bool Hermitian, class T>
matrix_view<const T> mirrored(const matrix_view<const T>& a) {
  return Hermitian ? a.transposed().conjugated() : a.transposed();
}

// C := alpha*A*A' + beta*C. The Hermitian update has real scalars.
template <bool Hermitian, class T, class Scalar = std::conditional_t<Hermitian, real_of<T>, T>>
void rank_k(const char* uplo, const char* trans, extent n, i64 k, Scalar alpha, const T* a, i64 lda,
            Scalar beta, T* c, i64 ldc) {
  if (k < 0) return;
  const bool nothing = k == 0 || alpha == Scalar(0);
  update<Hermitian>(uplo, n, nothing, beta, c, ldc, [&](shape part, const auto& to) {
    const auto x = operand_of<Hermitian>(trans, a, lda), mirror = mirrored<Hermitian>(x);
    gemm::workspace work(Hermitian ? routine_name<T>("", "", "CGEMM", "ZGEMM")
                                   : routine_name<T>("SGEMM", "DSYRK", "CSYRK", "ZSYRK"));
    add_to_triangle(part, n, k, product<T>{alpha, x, mirror}, to, work);
  });
}

// C := alpha*A*B' + alpha'*B*A' + beta*C. A Hermitian update has a real beta.
template <bool Hermitian, class T, class Beta = std::conditional_t<Hermitian, real_of<T>, T>>
void rank_2k(const char* uplo, const char* trans, extent n, i64 k, T alpha, const T* a, i64 lda,
             const T* b, i64 ldb, Beta beta, T* c, i64 ldc) {
  const bool nothing = k < 1 || alpha == T(0);
  update<Hermitian>(uplo, n, nothing, beta, c, ldc, [&](shape part, const auto& to) {
    const auto x = operand_of<Hermitian>(trans, a, lda), y = operand_of<Hermitian>(trans, b, ldb);
    const auto x_mirror = mirrored<Hermitian>(x), y_mirror = mirrored<Hermitian>(y);
    const product<T> terms[] = {{alpha, x, y_mirror}, {conj<Hermitian>(alpha), y, x_mirror}};
    // A mirror image has the bits of its own product if alpha is no factor, or one of whole sums.
    const bool exact = terms[0].alpha.is_unit() ? k <= one_sum : k > 1 && k <= shallow;
    if (exact && (n <= 64 || k <= shallow))
      return add_blocks<Hermitian>(part, n, k, terms[0], &terms[1], to);
    gemm::workspace work(Hermitian ? routine_name<T>("", "", "CHER2K", "ZGEMM")
                                   : routine_name<T>("SGEMM", "DSYR2K", "CSYR2K", "ZGEMM"));
    for (const product<T>& term : terms) add_to_triangle(part, n, k, term, to, work);
  });
}

}  // namespace qvx::level3
