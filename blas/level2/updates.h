// Rank-1, rank-2 and rank-2k updates: of general matrices, and of one stored triangle of symmetric
// and Hermitian ones.
//
// A column whose own elements of the vectors are zero keeps its values, whatever the vectors hold
// elsewhere. The diagonal of a Hermitian matrix comes out real.
#pragma once

#include "blas/level2/general.h"

namespace qvx::level2 {

// Whether columns are better changed one by one. Short ones that lie whole or half pages apart want
// the same few places in the cache: together they would lose them from one row to the next.
template <class T>
bool are_crowded(const full<T>& a) {
  const i64 places = cached_at(a.ld * i64(sizeof(T)));
  constexpr i64 short_column = 192;  // bytes, at whole pages
  return places <= 16 && places < a.n && a.m * i64(sizeof(T)) * places <= 8 * short_column;
}

// Calls work<N>(j) for N columns at once, or work<1> for each of them that isn't skipped.
template <int N, class Skipped, class Work>
QVX_INLINE inline void for_active_columns(i64 j, Skipped&& skipped, Work&& work,
                                          bool one_by_one = false) {
  int active = 0;
  for (int c = 0; c < N; c++) active += !skipped(j + c);
  if (active == N && !one_by_one) return work.template operator()<N>(j);
  for (int c = 0; c < N; c++)
    if (!skipped(j + c)) work.template operator()<1>(j + c);
}

// A := alpha * x * y' + A, y conjugated or not. With `AllColumns` those with y(j) = 0 are no
// exception.
template <class T, bool Conjugate = false, bool AllColumns = false>
void ger(const i64* m, const i64* n, const T* alpha, const T* x, const i64* incx, const T* y,
         const i64* incy, T* a, const i64* lda) {
  if (*m <= 0 || *n <= 0 || *alpha == T(0)) return;
  const auto factors = vector_of(y, *n, *incy);
  const full<T> matrix{a, *lda, *m, *n};
  const bool one_by_one = are_crowded(matrix);
  with_vectors(
      [&](auto x) QVX_INLINE {
        const auto update = [&]<int N>(i64 j) QVX_INLINE {
          factor<T> t[N][1];
          for (int c = 0; c < N; c++) t[c][0] = factor<T>(*alpha * conj<Conjugate>(factors[j + c]));
          update_columns(group<N>(matrix, j, 0, matrix.m), columns<1, decltype(x)>{x}, t);
        };
        const auto skipped = [&](i64 j) { return !AllColumns && factors[j] == T(0); };
        for_columns<4>(0, *n, [&]<int N>(i64 j) QVX_INLINE {
          for_active_columns<N>(j, skipped, update, one_by_one);
        });
      },
      vector_of(x, *m, *incx));
}

// Adds M vectors, each times its factor t(c), to the columns j..j+N of a triangle.
template <int N, int M, class T, class Matrix, class Vector>
QVX_INLINE inline void update_group(bool upper, i64 n, const Matrix& a, i64 j,
                                    const columns<M, Vector>& x, const T (&t)[N][M]) {
  factor<T> factors[N][M];
  for (int c = 0; c < N; c++)
    for (int v = 0; v < M; v++) factors[c][v] = factor<T>(t[c][v]);
  const auto from = [&](i64 row) {
    auto result = x;
    for (Vector& vector : result.column) vector = vector.from(row);
    return result;
  };
  // A single column has no block to share.
  constexpr bool single = N == 1;
  const i64 first = upper ? 0 : j + N - single, end = upper ? j + single : n;
  update_columns(group<N>(a, j, first, end), from(first), factors);
  if constexpr (single) return;

  const auto block = group<N>(a, j, j, j + N);
  const auto own = from(j);
  const auto update_rows = [&](auto c, auto top, auto bottom) QVX_INLINE {
    constexpr int W = width<T>;
    unroll<(bottom - top + W - 1) / W>([&](auto p) QVX_INLINE {
      constexpr int row = top + p * W, count = std::min(W, bottom - row);
      multiplicand<T> values[M];
      unroll<M>([&](auto v) QVX_INLINE {
        values[v] = multiplicand<T>(own.column[v].template load<count>(row));
      });
      update<count>(&block.column[c][row], values, factors[c]);
    });
  };
  unroll<N>([&](auto c) QVX_INLINE {
    if (upper)
      update_rows(c, constant<0>(), constant<c + 1>());
    else
      update_rows(c, c, constant<N>());
  });
}

// Updates a triangle's columns from `first` on, `end` excluded, with M vectors; factors(j, t) gives
// column j's.
template <bool Hermitian, bool AllColumns, int M, class T, class Matrix, class Vector,
          class Factors>
QVX_INLINE inline void update_triangle(bool upper, i64 n, i64 first, i64 end, const Matrix& a,
                                       const columns<M, Vector>& x, Factors&& factors) {
  const auto update = [&]<int N>(i64 j) QVX_INLINE {
    T t[N][M];
    for (int c = 0; c < N; c++) factors(j + c, t[c]);
    update_group(upper, n, a, j, x, t);
  };
  const auto skipped = [&](i64 j) {
    return !AllColumns && std::all_of(x.column, x.column + M, [&](auto v) { return v[j] == T(0); });
  };
  for_groups(upper, true, first, end, [&]<int N>(i64 j) QVX_INLINE {
    for_active_columns<N>(j, skipped, update);
    if constexpr (Hermitian)
      for (i64 k = j; k < j + N; k++) a.column(k)[k].im = 0;
  });
}

// A := alpha * x * x' + A in the columns from `first` on, `end` excluded
template <bool Hermitian, class Factor, class T, class Matrix>
void rank_1_update(bool upper, i64 n, i64 first, i64 end, Factor alpha, const Matrix& a,
                   strided<const T> vector) {
  if (alpha == Factor(0)) return;
  with_vectors(
      [&](auto x) QVX_INLINE {
        update_triangle<Hermitian, false, 1, T>(
            upper, n, first, end, a, columns<1, decltype(x)>{x},
            [&](i64 j, T(&t)[1]) { t[0] = alpha * conj<Hermitian>(x[j]); });
      },
      vector);
}

// A := alpha * x * y' + alpha * y * x' + A, the second alpha conjugated in a Hermitian update
template <bool Hermitian, bool AllColumns, class T, class Matrix>
void rank_2_update(bool upper, i64 n, i64 first, i64 end, T alpha, const Matrix& a,
                   strided<const T> from, strided<const T> with) {
  if (!AllColumns && alpha == T(0)) return;
  with_vectors(
      [&](auto x, auto y) QVX_INLINE {
        update_triangle<Hermitian, AllColumns, 2, T>(
            upper, n, first, end, a, columns<2, decltype(x)>{x, y}, [&](i64 j, T(&t)[2]) {
              t[0] = alpha * conj<Hermitian>(y[j]);
              t[1] = conj<Hermitian>(alpha * x[j]);
            });
      },
      from, with);
}

template <bool Hermitian, class T>
void syr(const char* uplo, const i64* n, const real_of<T>* alpha, const T* x, const i64* incx, T* a,
         const i64* lda) {
  if (*n <= 0) return;
  rank_1_update<Hermitian>(is_letter(uplo, 'U'), *n, 0, *n, *alpha, full<T>{a, *lda, *n, *n},
                           vector_of(x, *n, *incx));
}

template <bool Hermitian, class T, class Factor>
void spr(const char* uplo, const i64* n, const Factor* alpha, const T* x, const i64* incx, T* ap) {
  if (*n <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  rank_1_update<Hermitian>(upper, *n, 0, *n, *alpha, packed<T>{ap, *n, upper},
                           vector_of(x, *n, *incx));
}

template <bool Hermitian, class T>
void syr2(const char* uplo, const i64* n, const T* alpha, const T* x, const i64* incx, const T* y,
          const i64* incy, T* a, const i64* lda) {
  if (*n <= 0) return;
  rank_2_update<Hermitian, false>(is_letter(uplo, 'U'), *n, 0, *n, *alpha, full<T>{a, *lda, *n, *n},
                                  vector_of(x, *n, *incx), vector_of(y, *n, *incy));
}

template <bool Hermitian, class T>
void spr2(const char* uplo, const i64* n, const T* alpha, const T* x, const i64* incx, const T* y,
          const i64* incy, T* ap) {
  if (*n <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  rank_2_update<Hermitian, false>(upper, *n, 0, *n, *alpha, packed<T>{ap, *n, upper},
                                  vector_of(x, *n, *incx), vector_of(y, *n, *incy));
}

// A thread's slice of an update: n columns, which have `offset` more rows than their block on the
// diagonal. `a` is the address of their first stored row: row 1 of an upper, the slice's own first
// row of a lower triangle. The vectors have an element for each of the n + offset rows.
template <class T>
struct slice {
  bool upper;
  i64 rows, first, end;
  full<T> matrix;

  slice(const char* uplo, i64 n, i64 offset, T* a, i64 lda)
      : upper(is_letter(uplo, 'U')),
        rows(n + offset),
        first(upper ? offset : 0),
        end(first + n),
        matrix{a - first * lda, lda, rows, n} {}
};

template <class T>
void syr_slice(const char* uplo, const i64* n, const T* alpha, const T* x, const i64* incx, T* a,
               const i64* lda, const i64* offset) {
  if (*n <= 0) return;
  const slice<T> s(uplo, *n, *offset, a, *lda);
  rank_1_update<false>(s.upper, s.rows, s.first, s.end, *alpha, s.matrix,
                       vector_of(x, s.rows, *incx));
}

template <class T>
void syr2_slice(const char* uplo, const i64* n, const T* alpha, const T* x, const i64* incx,
                const T* y, const i64* incy, T* a, const i64* lda, const i64* offset) {
  if (*n <= 0) return;
  const slice<T> s(uplo, *n, *offset, a, *lda);
  rank_2_update<false, false>(s.upper, s.rows, s.first, s.end, *alpha, s.matrix,
                              vector_of(x, s.rows, *incx), vector_of(y, s.rows, *incy));
}

template <bool Hermitian, class T>
void syr2_panel(const char* uplo, const i64* n, const i64* k, const T* alpha, const T* x,
                const i64*, const T* y, const i64*, T* a, const i64* lda) {
  if (*n <= 0 || *k <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const panel wanted(upper, *n, *k);
  rank_2_update<Hermitian, true>(upper, *n, wanted.first, wanted.end, *alpha,
                                 full<T>{a, *lda, *n, *k}, strided<const T>{x, 1},
                                 strided<const T>{y, 1});
}

// C := C - A * B' - B * A' in a panel of C, for A and B with k columns. The letter and the factors
// in the argument list mean nothing.
template <bool Hermitian, class T>
void syr2k_panel(const char* uplo, const char*, const i64* n, const i64* k, const i64* columns_of_c,
                 const T*, const T* a, const i64* lda, const T* b, const i64* ldb, const T*, T* c,
                 const i64* ldc) {
  if (*n <= 0 || *k <= 0 || *columns_of_c <= 0) return;
  const bool upper = is_letter(uplo, 'U');
  const panel wanted(upper, *n, *columns_of_c);
  const full<T> matrix{c, *ldc, *n, *columns_of_c};
  for_groups(upper, true, wanted.first, wanted.end, [&]<int N>(i64 j) QVX_INLINE {
    for (i64 l = 0; l < *k; l++) {
      const contiguous<const T> x{a + l * *lda}, y{b + l * *ldb};
      T t[N][2];
      for (int p = 0; p < N; p++) {
        t[p][0] = -conj<Hermitian>(y[j + p]);
        t[p][1] = -conj<Hermitian>(x[j + p]);
      }
      update_group(upper, *n, matrix, j, columns<2, contiguous<const T>>{x, y}, t);
    }
  });
}

}  // namespace qvx::level2
