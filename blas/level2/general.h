// Products with general and band matrices.
//
// All arguments arrive by address. Without rows or columns nothing else is read; with beta = 0 the
// old y isn't, with alpha = 0 neither is A.
#pragma once

#include "blas/level2/diagonals.h"
#include "common/letters.h"
#include "common/scalar.h"

namespace qvx::level2 {

// y := beta * y
template <class T>
void scale(i64 n, T beta, strided<T> y) {
  if (beta == T(1)) return;
  with_vectors(
      [&](auto all) QVX_INLINE {
        i64 i = 0;
        if (beta == T(0))
          for (; i < n; i++) all[i] = T(0);
        if constexpr (std::is_same_v<decltype(all), contiguous<T>>)
          for (const factor<T> by(beta); i <= n - width<T>; i += width<T>)
            store(&all[i], by * load(&all[i]));
        for (; i < n; i++) all[i] *= beta;
      },
      y);
}

// Calls work<columns>(j), N columns at a time, then half as many and so on.
template <int N, class Work>
QVX_INLINE inline void for_columns(i64 first, i64 end, Work&& work) {
  for (; first + N <= end; first += N) work.template operator()<N>(first);
  if constexpr (N > 1) for_columns<N / 2>(first, end, work);
}

// y += alpha * A * x
template <class T, class Matrix, class Source>
void add_matrix_times_vector(i64 m, i64 n, const std::type_identity_t<scalar<T>>& alpha,
                             const Matrix& a, Source x, strided<T> y) {
  // Few rows of a band have all columns of a large group.
  constexpr int together = is_band<Matrix> || is_complex<T> ? 4 : 8;
  with_vectors(
      [&](auto y) QVX_INLINE {
        for_columns<together>(0, n, [&]<int N>(i64 j) QVX_INLINE {
          T t[N];
          if constexpr (is_complex<T>)
            alpha.with_packs(false, [&](const auto& scaled) QVX_INLINE {
              constexpr int count = std::min(N, width<T>);
              for (int c = 0; c < N; c += count)
                store<count>(t + c, scaled(x.template load<count>(j + c)));
            });
          else
            for (int c = 0; c < N; c++) t[c] = alpha * x[j + c];
          add_group(a, j, 0, m, t, y);
        });
      },
      y);
}

// y += alpha * A' * x, A conjugated or not
template <class T, class Matrix>
void add_transpose_times_vector(i64 m, i64 n, const std::type_identity_t<scalar<T>>& alpha,
                                const Matrix& a, bool conjugate, strided<const T> x, strided<T> y) {
  constexpr int together = is_band<Matrix> || is_complex<T> ? 4 : 8;
  alpha.with_packs(false, [&](const auto& scaled) QVX_INLINE {
    with_vectors(
        [&](auto x) QVX_INLINE {
          for_columns<together>(0, n, [&]<int N>(i64 j) QVX_INLINE {
            T s[N];
            dot_group(a, j, 0, m, x, conjugate, s);
            with_vectors(
                [&](auto own) QVX_INLINE {
                  constexpr int count = is_complex<T> ? 1 : std::min(N, width<T>);
                  for (int c = 0; c < N; c += count) {
                    const pack<T> terms = scaled(load<count>(s + c));
                    own.template store<count>(c, own.template load<count>(c) + terms);
                  }
                },
                y.from(j));
          });
        },
        x);
  });
}

template <class T, class Matrix>
void matrix_times_vector(const char* trans, i64 m, i64 n, T alpha, const Matrix& a, const T* x,
                         i64 incx, T beta, T* y, i64 incy) {
  const bool transposed = !is_letter(trans, 'N');
  const auto from = vector_of(x, transposed ? m : n, incx);
  const auto to = vector_of(y, transposed ? n : m, incy);
  scale(transposed ? n : m, beta, to);
  if (alpha == T(0)) return;
  const bool conjugate = !is_letter(trans, 'T');
  if constexpr (is_band<Matrix>)
    if (is_narrow(a)) {
      if (transposed)
        return add_narrow_transpose_times_vector<T>(n, m, alpha, from, to, {a, true, conjugate});
      return add_narrow_times_vector<T>(m, n, alpha, from, to, {a, false});
    }
  if (transposed)
    add_transpose_times_vector(m, n, alpha, a, conjugate, from, to);
  else
    add_matrix_times_vector(m, n, alpha, a, from, to);
}

template <class T>
void gemv(const char* trans, const i64* m, const i64* n, const T* alpha, const T* a, const i64* lda,
          const T* x, const i64* incx, const T* beta, T* y, const i64* incy) {
  if (*m == 0 || *n == 0) return;
  matrix_times_vector(trans, *m, *n, *alpha, full<const T>{a, *lda, *m, *n}, x, *incx, *beta, y,
                      *incy);
}

template <class T>
void gbmv(const char* trans, const i64* m, const i64* n, const i64* kl, const i64* ku,
          const T* alpha, const T* a, const i64* lda, const T* x, const i64* incx, const T* beta,
          T* y, const i64* incy) {
  if (*m == 0 || *n == 0) return;
  matrix_times_vector(trans, *m, *n, *alpha, band<const T>{a, *lda, *n, *kl, *ku}, x, *incx, *beta,
                      y, *incy);
}

// Two products that share the look at A: y1 := alpha * A * x1 + beta * y1 and
// y2 := alpha * conj(A') * x2 + beta * y2.
template <class T>
void gem2v(const i64* m, const i64* n, const T* alpha, const T* a, const i64* lda, const T* x1,
           const i64* incx1, const T* x2, const i64* incx2, const T* beta, T* y1, const i64* incy1,
           T* y2, const i64* incy2) {
  if (*m == 0 || *n == 0) return;
  const auto from = vector_of(x1, *n, *incx1);
  const auto to = vector_of(y2, *n, *incy2);
  scale(*m, *beta, vector_of(y1, *m, *incy1));
  scale(*n, *beta, to);
  const scalar<T> by(*alpha);
  if (by == T(0)) return;
  const full<const T> matrix{a, *lda, *m, *n};
  with_vectors(
      [&](auto y, auto x) QVX_INLINE {
        for_columns<4>(0, *n, [&]<int N>(i64 j) QVX_INLINE {
          T t[N], s[N];
          for (int c = 0; c < N; c++) t[c] = by * from[j + c];
          add_dot_group(matrix, j, 0, *m, t, y, x, true, s);
          for (int c = 0; c < N; c++) to[j + c] += by * s[c];
        });
      },
      vector_of(y1, *m, *incy1), vector_of(x2, *m, *incx2));
}

}  // namespace qvx::level2
