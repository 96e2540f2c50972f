// C := alpha*A*B + beta*C or alpha*B*A + beta*C, A symmetric or Hermitian and stored as a triangle.
#pragma once

#include "blas/level3/gemm/direct.h"
#include "blas/level3/symmetric/triangle_of_c.h"

namespace qvx::level3 {

// Copies A whole.
template <bool Hermitian, class T>
void expand(shape part, i64 order, const T* a, i64 lda, T* whole, i64 ld) {
  for (i64 j = 0; j < order; j++, a += lda) {
    const i64 first = part == shape::lower ? j + 1 : 0, last = part == shape::lower ? order : j;
    for (i64 i = first; i < last; i++) {
      whole[i + j * ld] = a[i];
      whole[j + i * ld] = conj<Hermitian>(a[i]);
    }
    whole[j + j * ld] = Hermitian ? T(real(a[j])) : a[j];
  }
}

// Copies some rows of A. The columns of the copy are contiguous and have room for whole packs.
template <bool Hermitian, class T>
void expand_rows(shape part, i64 order, const matrix_view<const T>& a, i64 first, i64 rows, T* to,
                 i64 ld) {
  const auto copy = [&](i64 begin, i64 end, bool stored) {
    gemm::make_columns(stored ? a.sub(first, begin) : a.sub(begin, first).transposed(), rows,
                       end - begin, to + begin * ld, ld, sign_change<T>(Hermitian && !stored));
  };
  copy(0, first, part == shape::lower);
  copy(first + rows, order, part == shape::upper);
  expand<Hermitian>(part, rows, a.at(first, first), a.column, to + first * ld, ld);
}

template <bool Hermitian, class T>
void multiply_symmetric(const char* side, const char* uplo, i64 m, i64 n, T alpha, const T* a,
                        i64 lda, const T* b, i64 ldb, T beta, T* c, i64 ldc) {
  const matrix_view<T> result{c, 1, ldc};
  if (m < 1 || n < 1 || alpha == T(0)) return gemm::scale(shape::full, m, n, beta, result);
  const matrix_view<const T> other{b, 1, ldb};
  const bool left = is_letter(side, 'L');
  const i64 order = left ? m : n;
  const shape part = shape_of(uplo);
  constexpr i64 most_copied = is_complex<T> ? 48 : 72, room = 72 * 72 * 8 / sizeof(T);
  T copy[room];
  // The rows or columns of C that belong to the copied rows of A.
  const auto multiply_copy = [&](i64 first, i64 rows, i64 ld) {
    const matrix_view<const T> some{copy, 1, ld};
    if (left)
      gemm::multiply_and_add(rows, n, order, alpha, some, other, beta, result.sub(first, 0));
    else
      gemm::multiply_and_add(m, rows, order, alpha, other, mirrored<Hermitian>(some), beta,
                             result.sub(0, first));
  };
  if (order <= most_copied) {
    expand<Hermitian>(part, order, a, lda, copy, order);
    return multiply_copy(0, order, order);
  }
  const i64 together = std::min<i64>(48, room / order / width<T> * width<T>);
  if ((left ? n : m) <= 2 && together >= 8) {  // too few to pack A for
    for (i64 i = 0; i < order; i += together) {
      const i64 rows = std::min(together, order - i);
      expand_rows<Hermitian, T>(part, order, {a, 1, lda}, i, rows, copy, together);
      multiply_copy(i, rows, together);
    }
    return;
  }
  gemm::scale(shape::full, m, n, beta, result);
  gemm::workspace work(Hermitian ? routine_name<T>("", "", "CHEMM", "ZHEMM")
                                 : routine_name<T>("SSYMM", "DSYMM", "CSYMM", "ZSYMM"));
  const gemm::operand<T> stored({a, 1, lda}, shape_of(uplo), Hermitian), full(other);
  gemm::multiply(shape::full, m, n, order, alpha, left ? stored : full, left ? full : stored,
                 result, work);
}

}  // namespace qvx::level3
