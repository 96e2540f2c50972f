// Products and solves with a skyline matrix. Its stretch i, which ends with the diagonal, is row i
// of a lower triangle R; read as a column it belongs to the transpose.
#pragma once

#include "common/pivot.h"
#include "spblas/formats.h"
#include "spblas/skyline/dot.h"
#include "spblas/vectors.h"

namespace qvx::spblas::skyline {

// C and B with their columns, which grow by what the stretches of A contribute.
template <class T>
struct product {
  const T* b;
  i64 ldb;
  T* c;
  i64 ldc, columns;

  // Row i of C grows by factor * stretch * (rows of B from `first`).
  void add_row(i64 i, T factor, const T* stretch, i64 count, i64 first) const {
    const auto add = [&]<int Sums>(i64 j) {
      T sums[Sums];
      dot<Sums>(stretch, count, b + first + j * ldb, ldb, sums);
      for (int s = 0; s < Sums; s++) c[i + (j + s) * ldc] += factor * sums[s];
    };
    i64 j = 0;
    for (; j + 2 <= columns; j += 2) add.template operator()<2>(j);
    if (j < columns) add.template operator()<1>(j);
  }

  // The rows of C from `first` grow by factor * stretch * (row i of B).
  void add_column(i64 i, T factor, const T* stretch, i64 count, i64 first) const {
    for (i64 j = 0; j < columns; j++)
      add_multiple(factor * b[i + j * ldb], stretch, count, c + first + j * ldc);
  }
};

// Equal flags, as the core passes them for transposition and triangle, mean R, others its
// transpose.
template <class I>
bool by_rows(const I* transposed, const I* upper) {
  return (*transposed == 0) == (*upper == 0);
}

// C += alpha * R * B or its transpose's product, without the diagonal on request.
template <class T, class I>
void multiply_triangular(const I* transposed, const void*, const I* m, const I* n, const I* upper,
                         const I* diagonal, const T* alpha, const T* values, const I* pointers,
                         const T* b, const I* ldb, T* c, const I* ldc) {
  const skyline_matrix<const T, const I> a{values, pointers};
  const product<T> to{b, *ldb, c, *ldc, *n};
  for (i64 i = 0; i < *m; i++) {
    const i64 length = a.length(i), first = i + 1 - length;
    const i64 count = *diagonal ? length : length - 1;
    if (by_rows(transposed, upper))
      to.add_row(i, *alpha, a.stretch(i), count, first);
    else
      to.add_column(i, *alpha, a.stretch(i), count, first);
  }
}

// C += alpha * (R - transpose of R) * B, or the negative. The diagonal is zero.
template <class T, class I>
void multiply_skew(const I* transposed, const void*, const I* m, const I* n, const I* upper,
                   const T* alpha, const T* values, const I* pointers, const T* b, const I* ldb,
                   T* c, const I* ldc) {
  const skyline_matrix<const T, const I> a{values, pointers};
  const product<T> to{b, *ldb, c, *ldc, *n};
  const T factor = by_rows(transposed, upper) ? *alpha : -*alpha;
  for (i64 i = 0; i < *m; i++) {
    const i64 count = a.length(i) - 1;
    if (count < 1) continue;
    to.add_row(i, factor, a.stretch(i), count, i - count);
    to.add_column(i, -factor, a.stretch(i), count, i - count);
  }
}

// C += alpha * (R + transpose of R, the diagonal once or not at all) * B.
template <class T, class I>
void multiply_symmetric(const void*, const I* m, const I* n, const I* diagonal, const T* alpha,
                        const T* values, const I* pointers, const T* b, const I* ldb, T* c,
                        const I* ldc) {
  const skyline_matrix<const T, const I> a{values, pointers};
  const product<T> to{b, *ldb, c, *ldc, *n};
  for (i64 i = 0; i < *m; i++) {
    const i64 count = a.length(i) - 1;
    to.add_row(i, *alpha, a.stretch(i), *diagonal ? count + 1 : count, i - count);
    to.add_column(i, *alpha, a.stretch(i), count, i - count);
  }
}

// Solves R * x = b forward or, with the transpose, backward, in place.
template <class T, class I>
void solve(const I* transposed, const void*, const I* upper, const I* diagonal, const I* m,
           const T* values, const I* pointers, T* x) {
  const skyline_matrix<const T, const I> a{values, pointers};
  const auto divide_by_diagonal = [&](i64 i) {
    if (*diagonal) store<1>(x + i, pivot<T>(a.stretch(i + 1)[-1]).divide(load<1>(x + i), 1));
  };
  if (by_rows(transposed, upper)) {
    for (i64 i = 0; i < *m; i++) {
      const i64 count = a.length(i) - 1;
      T sum;
      dot<1>(a.stretch(i), count, x + i - count, 0, &sum);
      x[i] -= sum;
      divide_by_diagonal(i);
    }
  } else {
    for (i64 i = i64(*m) - 1; i >= 0; i--) {
      const i64 count = a.length(i) - 1;
      divide_by_diagonal(i);
      add_multiple(-x[i], a.stretch(i), count, x + i - count);
    }
  }
}

}  // namespace qvx::spblas::skyline
