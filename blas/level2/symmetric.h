// Products with symmetric and Hermitian matrices and their updates, from one stored triangle:
// whole, in slices of columns for the core's threads, and in panels for the reductions of LAPACK.
//
// Column j stands for row j as well: with t = alpha * x(j) it gives y(i) its A(i, j) * t and y(j)
// the sum of all A(i, j) * x(i). The imaginary parts on a Hermitian diagonal are never read.
#pragma once

#include "blas/level2/general.h"

namespace qvx::level2 {

// y += H * t for the N by N block on the diagonal, `a` giving its columns from its first row.
template <bool Hermitian, bool Upper, int N, class T>
[[gnu::always_inline]] inline void add_diagonal_block(columns<N, contiguous<const T>> a,
                                                      const T (&t)[N], T (&y)[N]) {
#pragma GCC unroll 4
  for (int c = 0; c < N; c++) {
    const auto column = a.column[c];
    y[c] += Hermitian ? real(column[c]) * t[c] : column[c] * t[c];
#pragma GCC unroll 4
    for (int r = Upper ? 0 : c + 1; r < (Upper ? c : N); r++) {
      y[r] += column[r] * t[c];
      y[c] += conj<Hermitian>(column[r]) * t[r];
    }
  }
}

// y += alpha * (the columns first..last and their mirror images) * x
template <bool Hermitian, class T, class Matrix>
void add_symmetric_product(bool upper, index n, index first, index last, T alpha, const Matrix& a,
                           strided<const T> from, strided<T> to) {
  with_vectors(
      [&](auto x, auto y) {
        for_groups(a, upper, true, first, last, [&]<int N>(index j) {
          T t[N], s[N], block[N];
          for (int c = 0; c < N; c++) t[c] = alpha * x.from(j)[c];
          add_and_dot_product(a, j, upper ? 0 : j + N, upper ? j : n, t, y, x, Hermitian, s);
          for (int c = 0; c < N; c++) block[c] = y.from(j)[c] + alpha * s[c];
          if (upper)
            add_diagonal_block<Hermitian, true>(group<N>(a, j, j), t, block);
          else
            add_diagonal_block<Hermitian, false>(group<N>(a, j, j), t, block);
          assign(y.from(j), block);
        });
      },
      from, to);
}

template <bool Hermitian, class T, class Matrix>
void multiply_symmetric(bool upper, index n, T alpha, const Matrix& a, const T* x, index incx,
                        T beta, T* y, index incy) {
  if (n <= 0) return;
  const auto to = vector_of(y, n, incy);
  scale(n, beta, to);
  if (alpha == T(0)) return;
  add_symmetric_product<Hermitian>(upper, n, 0, n, alpha, a, vector_of(x, n, incx), to);
}

template <class T, bool Hermitian = is_complex<T>>
void symv(const char* uplo, const index* n, const T* alpha, const T* a, const index* lda,
          const T* x, const index* incx, const T* beta, T* y, const index* incy) {
  multiply_symmetric<Hermitian>(is_letter(uplo, 'U'), *n, *alpha, full<const T>{a, *lda}, x, *incx,
                                *beta, y, *incy);
}

template <class T, bool Hermitian = is_complex<T>>
void spmv(const char* uplo, const index* n, const T* alpha, const T* ap, const T* x,
          const index* incx, const T* beta, T* y, const index* incy) {
  const bool upper = is_letter(uplo, 'U');
  multiply_symmetric<Hermitian>(upper, *n, *alpha, packed<const T>{ap, *n, upper}, x, *incx, *beta,
                                y, *incy);
}

template <class T, bool Hermitian = is_complex<T>>
void sbmv(const char* uplo, const index* n, const index* k, const T* alpha, const T* a,
          const index* lda, const T* x, const index* incx, const T* beta, T* y, const index* incy) {
  const bool upper = is_letter(uplo, 'U');
  const band<const T> matrix{a, *lda, upper ? 0 : *k, upper ? *k : 0};
  multiply_symmetric<Hermitian>(upper, *n, *alpha, matrix, x, *incx, *beta, y, *incy);
}

// The columns first..last (from 1) of a product, for one thread. `clear` = 1 sets the part of y to
// zero that they reach.
template <class T>
void symv_slice(const char* uplo, const index* n, const index* first, const index* last,
                const T* alpha, const T* a, const index* lda, const T* x, const index* clear,
                T* y) {
  const bool upper = is_letter(uplo, 'U');
  if (*clear == 1) std::fill(upper ? y : y + *first - 1, upper ? y + *last : y + *n, T(0));
  add_symmetric_product<false>(upper, *n, *first - 1, *last, *alpha, full<const T>{a, *lda},
                               strided<const T>{x, 1}, strided<T>{y, 1});
}

// A panel: the k columns of a triangle that reach all rows, the last of an upper or the first of a
// lower one.
struct panel {
  index first, last;

  panel(bool upper, index n, index k) : first(upper ? n - k : 0), last(upper ? n : k) {}
};

template <class T>
void symv_panel(const char* uplo, const index* n, const index* k, const T* alpha, const T* a,
                const index* lda, const T* x, const index*, const T* beta, T* y) {
  if (*n <= 0 || *k <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const panel columns(upper, *n, *k);
  scale(*n, *beta, strided<T>{y, 1});
  add_symmetric_product<is_complex<T>>(upper, *n, columns.first, columns.last, *alpha,
                                       full<const T>{a, *lda}, strided<const T>{x, 1},
                                       strided<T>{y, 1});
}

// Adds to column j of a triangle the vectors, each times its factor.
template <bool Hermitian, int N, class T, class Matrix, class Vector>
[[gnu::always_inline]] inline void update_column(bool upper, index n, const Matrix& a, index j,
                                                 columns<N, Vector> vectors, const T (&t)[N]) {
  T* const column = a.column(j);
  const index first = upper ? 0 : j, last = upper ? j + 1 : n;
  for (Vector& vector : vectors.column) vector = vector.from(first);
  add_columns(last - first, vectors, t, contiguous<T>{column + first});
  if constexpr (Hermitian) column[j].im = 0;
}

// A := alpha * x * x' + A in the columns first..last. A column with x(j) = 0 keeps its values,
// whatever x holds elsewhere.
template <bool Hermitian, class Factor, class T, class Matrix>
void rank_1_update(bool upper, index n, index first, index last, Factor alpha, const Matrix& a,
                   strided<const T> vector) {
  if (n <= 0 || alpha == Factor(0)) return;
  with_vectors(
      [&](auto x) {
        for (index j = first; j < last; j++) {
          if (x[j] == T(0)) {
            if constexpr (Hermitian) a.column(j)[j].im = 0;
            continue;
          }
          const T t[] = {alpha * conj<Hermitian>(x[j])};
          update_column<Hermitian>(upper, n, a, j, columns<1, decltype(x)>{x}, t);
        }
      },
      vector);
}

// A := alpha * x * y' + alpha * y * x' + A, the second alpha conjugated in a Hermitian update.
// Unless `All` is set, a column with x(j) = y(j) = 0 keeps its values.
template <bool Hermitian, bool All, class T, class Matrix>
void rank_2_update(bool upper, index n, index first, index last, T alpha, const Matrix& a,
                   strided<const T> from, strided<const T> with) {
  with_vectors(
      [&](auto x, auto y) {
        for (index j = first; j < last; j++) {
          if (!All && x[j] == T(0) && y[j] == T(0)) {
            if constexpr (Hermitian) a.column(j)[j].im = 0;
            continue;
          }
          const T t[] = {alpha * conj<Hermitian>(y[j]), conj<Hermitian>(alpha * x[j])};
          update_column<Hermitian>(upper, n, a, j, columns<2, decltype(x)>{x, y}, t);
        }
      },
      from, with);
}

template <class T, bool Hermitian = is_complex<T>>
void syr(const char* uplo, const index* n, const real_of<T>* alpha, const T* x, const index* incx,
         T* a, const index* lda) {
  rank_1_update<Hermitian>(is_letter(uplo, 'U'), *n, 0, *n, *alpha, full<T>{a, *lda},
                           vector_of(x, *n, *incx));
}

template <class T, bool Hermitian = is_complex<T>,
          class Factor = std::conditional_t<Hermitian, real_of<T>, T>>
void spr(const char* uplo, const index* n, const Factor* alpha, const T* x, const index* incx,
         T* ap) {
  const bool upper = is_letter(uplo, 'U');
  rank_1_update<Hermitian>(upper, *n, 0, *n, *alpha, packed<T>{ap, *n, upper},
                           vector_of(x, *n, *incx));
}

template <class T>
void syr2(const char* uplo, const index* n, const T* alpha, const T* x, const index* incx,
          const T* y, const index* incy, T* a, const index* lda) {
  if (*n <= 0 || *alpha == T(0)) return;
  rank_2_update<is_complex<T>, false>(is_letter(uplo, 'U'), *n, 0, *n, *alpha, full<T>{a, *lda},
                                      vector_of(x, *n, *incx), vector_of(y, *n, *incy));
}

template <class T>
void spr2(const char* uplo, const index* n, const T* alpha, const T* x, const index* incx,
          const T* y, const index* incy, T* ap) {
  if (*n <= 0 || *alpha == T(0)) return;
  const bool upper = is_letter(uplo, 'U');
  rank_2_update<is_complex<T>, false>(upper, *n, 0, *n, *alpha, packed<T>{ap, *n, upper},
                                      vector_of(x, *n, *incx), vector_of(y, *n, *incy));
}

// A thread's slice of an update: n columns, which have `offset` more rows than their block on the
// diagonal. `a` is the address of their first stored row: row 1 of an upper, the slice's own first
// row of a lower triangle. The vectors have an element for each of the n + offset rows.
template <class T>
struct slice {
  bool upper;
  index rows, first, last;
  full<T> matrix;

  slice(const char* uplo, index n, index offset, T* a, index lda)
      : upper(is_letter(uplo, 'U')),
        rows(n + offset),
        first(upper ? offset : 0),
        last(first + n),
        matrix{a - first * lda, lda} {}
};

template <class T>
void syr_slice(const char* uplo, const index* n, const T* alpha, const T* x, const index* incx,
               T* a, const index* lda, const index* offset) {
  const slice<T> s(uplo, *n, *offset, a, *lda);
  rank_1_update<false>(s.upper, s.rows, s.first, s.last, *alpha, s.matrix,
                       vector_of(x, s.rows, *incx));
}

template <class T>
void syr2_slice(const char* uplo, const index* n, const T* alpha, const T* x, const index* incx,
                const T* y, const index* incy, T* a, const index* lda, const index* offset) {
  if (*n <= 0 || *alpha == T(0)) return;
  const slice<T> s(uplo, *n, *offset, a, *lda);
  rank_2_update<false, false>(s.upper, s.rows, s.first, s.last, *alpha, s.matrix,
                              vector_of(x, s.rows, *incx), vector_of(y, s.rows, *incy));
}

template <class T>
void syr2_panel(const char* uplo, const index* n, const index* k, const T* alpha, const T* x,
                const index*, const T* y, const index*, T* a, const index* lda) {
  if (*n <= 0 || *k <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const panel columns(upper, *n, *k);
  rank_2_update<is_complex<T>, true>(upper, *n, columns.first, columns.last, *alpha,
                                     full<T>{a, *lda}, strided<const T>{x, 1},
                                     strided<const T>{y, 1});
}

// C := C - A * B' - B * A' in a panel of C, for A and B with k columns. Letters and factors stand
// only in the argument list.
template <class T>
void syr2k_panel(const char* uplo, const char*, const index* n, const index* k,
                 const index* columns_of_c, const T*, const T* a, const index* lda, const T* b,
                 const index* ldb, const T*, T* c, const index* ldc) {
  if (*n <= 0 || *k <= 0 || *columns_of_c <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const panel wanted(upper, *n, *columns_of_c);
  const full<const T> left{a, *lda}, right{b, *ldb};
  for (index j = wanted.first; j < wanted.last; j++)
    for_columns<4>(0, *k, [&]<int N>(index l) {
      columns<2 * N, contiguous<const T>> terms;
      T t[2 * N];
      for (int p = 0; p < N; p++) {
        terms.column[2 * p].start = left.column(l + p);
        terms.column[2 * p + 1].start = right.column(l + p);
        t[2 * p] = -conj(right.column(l + p)[j]);
        t[2 * p + 1] = -conj(left.column(l + p)[j]);
      }
      update_column<false>(upper, *n, full<T>{c, *ldc}, j, terms, t);
    });
}

}  // namespace qvx::level2
