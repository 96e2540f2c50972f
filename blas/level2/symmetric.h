// Products with Hermitian matrices, real ones being the symmetric ones, from one stored triangle:
// whole, in slices of columns for the core's threads, and in panels for the reductions of LAPACK.
//
// Column j stands for row j as well: with t = alpha * x(j) it gives y(i) its A(i, j) * t and y(j)
// the sum of all A(i, j) * x(i). The imaginary parts on a Hermitian diagonal are never read.
#pragma once

#include "blas/level2/general.h"

namespace qvx::level2 {

// y += H * t for the N by N block on the diagonal, `a` giving its columns from its first row.
template <bool Upper, int N, class T>
QVX_INLINE inline void add_diagonal_block(const columns<N, contiguous<const T>>& a, i64 reach,
                                          const T (&t)[N], pack<T> (&y)[N]) {
  decltype(multiplier<T>(y[0])) factors[N], conjugates[N];
  for (int c = 0; c < N; c++) {
    factors[c] = multiplier<T>(load<1>(&t[c]));
    conjugates[c] = multiplier<T>(conjugated<T>(load<1>(&t[c])));
  }
#pragma GCC unroll 4
  for (int c = 0; c < N; c++) {
    const auto column = a.column[c];
    pack<T> mirrored = conjugated<T>(load<1>(&t[c])) * repeated<T>(real(column[c]));
#pragma GCC unroll 4
    for (int r = Upper ? 0 : c + 1; r < (Upper ? c : N); r++) {
      if (std::abs(r - c) > reach) continue;
      const pack<T> value = column.template load<1>(r);
      y[r] += factors[c] * value;
      mirrored += conjugates[r] * value;
    }
    y[c] += conjugated<T>(mirrored);
  }
}

// y += alpha * (the columns from `first` on, `end` excluded, and their mirror images) * x
template <class T, class Matrix>
void add_hermitian_times_vector(bool upper, i64 n, i64 first, i64 end, T alpha, const Matrix& a,
                                strided<const T> from, strided<T> to) {
  const factor<T> scaled(alpha);
  constexpr int together = is_band<Matrix> && is_complex<T> ? 2 : 4;
  with_vectors(
      [&](auto x, auto y) QVX_INLINE {
        for_groups<together>(upper, true, first, end, [&]<int N>(i64 j) QVX_INLINE {
          T t[N], s[N];
          pack<T> block[N];
          for (int c = 0; c < N; c++) store<1>(&t[c], scaled * x.template load<1>(j + c));
          add_dot_group(a, j, upper ? 0 : j + N, upper ? j : n, t, y, x, true, s);
          for (int c = 0; c < N; c++)
            block[c] = y.template load<1>(j + c) + scaled * load<1>(&s[c]);
          if (upper)
            add_diagonal_block<true>(group<N>(a, j, j, j + N), reach(a), t, block);
          else
            add_diagonal_block<false>(group<N>(a, j, j, j + N), reach(a), t, block);
          assign(y.from(j), block);
        });
      },
      from, to);
}

template <class T, class Matrix>
void hermitian_times_vector(bool upper, i64 n, T alpha, const Matrix& a, const T* x, i64 incx,
                            T beta, T* y, i64 incy) {
  const auto to = vector_of(y, n, incy);
  scale(n, beta, to);
  if (alpha == T(0)) return;
  const auto from = vector_of(x, n, incx);
  if constexpr (is_band<Matrix> && !is_complex<T>)
    if (is_narrow(a))
      return add_narrow_times_vector<T>(n, n, alpha, from, to, {a, false},
                                        diagonals<T>(a, true).without_main());
  add_hermitian_times_vector(upper, n, 0, n, alpha, a, from, to);
}

template <class T>
void hemv(const char* uplo, const i64* n, const T* alpha, const T* a, const i64* lda, const T* x,
          const i64* incx, const T* beta, T* y, const i64* incy) {
  if (*n <= 0) return;
  hermitian_times_vector(is_letter(uplo, 'U'), *n, *alpha, full<const T>{a, *lda, *n, *n}, x, *incx,
                         *beta, y, *incy);
}

template <class T>
void hpmv(const char* uplo, const i64* n, const T* alpha, const T* ap, const T* x, const i64* incx,
          const T* beta, T* y, const i64* incy) {
  if (*n <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  hermitian_times_vector(upper, *n, *alpha, packed<const T>{ap, *n, upper}, x, *incx, *beta, y,
                         *incy);
}

template <class T>
void hbmv(const char* uplo, const i64* n, const i64* k, const T* alpha, const T* a, const i64* lda,
          const T* x, const i64* incx, const T* beta, T* y, const i64* incy) {
  if (*n <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const band<const T> matrix{a, *lda, *n, upper ? 0 : *k, upper ? *k : 0};
  hermitian_times_vector(upper, *n, *alpha, matrix, x, *incx, *beta, y, *incy);
}

// The columns first..last (from 1) of a product, for one thread. `clear` = 1 sets the part of y to
// zero that they reach.
template <class T>
void hemv_slice(const char* uplo, const i64* n, const i64* first, const i64* last, const T* alpha,
                const T* a, const i64* lda, const T* x, const i64* clear, T* y) {
  const bool upper = is_letter(uplo, 'U');
  if (*clear == 1) std::fill_n(upper ? y : y + *first - 1, upper ? *last : *n - *first + 1, T(0));
  add_hermitian_times_vector(upper, *n, *first - 1, *last, *alpha, full<const T>{a, *lda, *n, *n},
                             strided<const T>{x, 1}, strided<T>{y, 1});
}

template <class T>
void hemv_panel(const char* uplo, const i64* n, const i64* k, const T* alpha, const T* a,
                const i64* lda, const T* x, const i64*, const T* beta, T* y) {
  if (*n <= 0 || *k <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const panel columns(upper, *n, *k);
  scale(*n, *beta, strided<T>{y, 1});
  add_hermitian_times_vector(upper, *n, columns.first, columns.end, *alpha,
                             full<const T>{a, *lda, *n, *k}, strided<const T>{x, 1},
                             strided<T>{y, 1});
}

}  // namespace qvx::level2
