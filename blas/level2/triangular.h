// Products with triangular matrices and their solves, in place: x := op(A) * x, x := inv(op(A)) *
// x.
//
// The columns go by in groups. What lies outside a group's own triangle is one column kernel: it
// adds the columns to the rest of x, or for the transposed forms it gives the group its sums. The
// order of the groups makes sure that a product reads only old elements and a solve only new ones.
#pragma once

#include "blas/level2/general.h"

namespace qvx::level2 {

// a / b as in qvx::divide, without its detour where no intermediate result can leave the range.
template <class T>
inline T quotient(T a, T b) {
  if constexpr (std::is_same_v<T, cdouble>) {
    const auto size = [](cdouble z) { return std::max(std::abs(z.re), std::abs(z.im)); };
    const auto harmless = [](double value) { return value > 0x1p-400 && value < 0x1p400; };
    if (harmless(size(b)) && (harmless(size(a)) || a == cdouble(0))) return textbook_quotient(a, b);
  }
  return divide(a, b);
}

struct triangular_form {
  bool upper, transposed, conjugate, unit;

  triangular_form(const char* uplo, const char* trans, const char* diag)
      : upper(is_letter(uplo, 'U')),
        transposed(!is_letter(trans, 'N')),
        conjugate(transposed && !is_letter(trans, 'T')),
        unit(!is_letter(diag, 'N')) {}
};

// x := op(D) * x or inv(op(D)) * x for the N by N triangle on the diagonal, `a` giving its columns
// from its first row. `Lower` is the shape of op(D).
template <bool Solve, bool Transposed, bool Lower, int N, class T>
[[gnu::always_inline]] inline void apply_diagonal_block(columns<N, contiguous<const T>> a,
                                                        bool conjugate, bool unit, T (&x)[N]) {
  const auto element = [&](int row, int column) {
    const T value = Transposed ? a.column[row][column] : a.column[column][row];
    return conjugate ? conj(value) : value;
  };
  // A solve needs the elements before its own, newest last; a product needs those after it.
  const auto place = [](int k) { return Lower == Solve ? k : N - 1 - k; };
#pragma GCC unroll 4
  for (int k = 0; k < N; k++) {
    const int row = place(k);
    T value = x[row];
    if (!Solve && !unit) value = element(row, row) * value;
#pragma GCC unroll 4
    for (int other = Solve ? 0 : k + 1; other < (Solve ? k : N); other++) {
      const T term = element(row, place(other)) * x[place(other)];
      value = Solve ? value - term : value + term;
    }
    if (Solve && !unit) value = quotient(value, element(row, row));
    x[row] = value;
  }
}

template <bool Solve, class T, class Matrix>
void apply_triangle(const triangular_form& form, index n, const Matrix& a, strided<T> vector) {
  with_vectors(
      [&](auto x) {
        const bool lower = form.upper == form.transposed, ascending = lower == Solve;
        for_groups(
            a, form.upper, ascending, 0, n, [&]<int N>(index j) __attribute__((always_inline)) {
              const index first = form.upper ? 0 : j + N, last = form.upper ? j : n;
              const auto block = group<N>(a, j, j);
              T own[N], other[N];
              for (int c = 0; c < N; c++) own[c] = x.from(j)[c];
              if (form.transposed) {
                dot_group(a, j, first, last, x, form.conjugate, other, ascending);
                if constexpr (Solve)
                  for (int c = 0; c < N; c++) own[c] -= other[c];
                if (lower)
                  apply_diagonal_block<Solve, true, true>(block, form.conjugate, form.unit, own);
                else
                  apply_diagonal_block<Solve, true, false>(block, form.conjugate, form.unit, own);
                if constexpr (!Solve)
                  for (int c = 0; c < N; c++) own[c] += other[c];
              } else {
                if constexpr (!Solve) add_group(a, j, first, last, own, x, ascending);
                if (lower)
                  apply_diagonal_block<Solve, false, true>(block, false, form.unit, own);
                else
                  apply_diagonal_block<Solve, false, false>(block, false, form.unit, own);
                if constexpr (Solve) {
                  for (int c = 0; c < N; c++) other[c] = -own[c];
                  add_group(a, j, first, last, other, x, ascending);
                }
              }
              assign(x.from(j), own);
            });
      },
      vector);
}

template <class T, bool Solve>
void trmv(const char* uplo, const char* trans, const char* diag, const index* n, const T* a,
          const index* lda, T* x, const index* incx) {
  apply_triangle<Solve>({uplo, trans, diag}, *n, full<const T>{a, *lda, *n},
                        vector_of(x, *n, *incx));
}

template <class T, bool Solve>
void tpmv(const char* uplo, const char* trans, const char* diag, const index* n, const T* ap, T* x,
          const index* incx) {
  const triangular_form form(uplo, trans, diag);
  apply_triangle<Solve>(form, *n, packed<const T>{ap, *n, form.upper}, vector_of(x, *n, *incx));
}

template <class T, bool Solve>
void tbmv(const char* uplo, const char* trans, const char* diag, const index* n, const index* k,
          const T* a, const index* lda, T* x, const index* incx) {
  const triangular_form form(uplo, trans, diag);
  const band<const T> matrix{a, *lda, *n, form.upper ? 0 : *k, form.upper ? *k : 0};
  apply_triangle<Solve>(form, *n, matrix, vector_of(x, *n, *incx));
}

// A thread's slice of a product: m neighbouring elements of op(A) * x. `a` is the part of A that
// they depend on, of length n: rows and columns of the slice's triangle and, behind it or before
// it, n - m more columns (transposed: rows). `entry` holds x as it was for all n places, x the
// slice.
template <class T>
void trmv_slice(const char* uplo, const char* trans, const char* diag, const index* n, const T* a,
                const index* lda, T* x, const index* incx, const index* m, const T* entry) {
  const triangular_form form(uplo, trans, diag);
  const index others = *n - *m;
  // Only where op(A) is upper triangular does the panel begin with the slice's own triangle.
  const bool triangle_first = form.upper != form.transposed;
  const index triangle = triangle_first ? 0 : others, rest = triangle_first ? *m : 0;
  const auto part = [&](index place) {
    return full<const T>{a + (form.transposed ? place : place * *lda), *lda, *n};
  };
  const auto slice = vector_of(x, *m, *incx);
  const strided<const T> source{entry + rest, 1};
  apply_triangle<false>(form, *m, part(triangle), slice);
  if (form.transposed)
    add_transposed_product(others, *m, T(1), part(rest), form.conjugate, source, slice);
  else
    add_product(*m, others, T(1), part(rest), source, slice);
}

}  // namespace qvx::level2
