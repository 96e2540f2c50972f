// Products with triangular matrices and their solves, in place:
//   x := op(A) * x, x := inv(op(A)) * x
//
// The columns go by in groups. What lies outside a group's own triangle is one column kernel: it
// adds the columns to the rest of x, or for the transposed forms it gives the group its sums. The
// order of the groups makes sure that a product reads only old elements and a solve only new ones.
#pragma once

#include "blas/level2/general.h"
#include "common/pivot.h"

namespace qvx::level2 {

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
QVX_INLINE inline void apply_diagonal_block(const columns<N, contiguous<const T>>& a, i64 reach,
                                            bool unit, pack<T> (&x)[N]) {
  const auto element = [&](int row, int column) {
    return Transposed ? &a.column[row][column] : &a.column[column][row];
  };
  // A solve needs the elements before its own, newest last; a product needs those after it.
  const auto place = [](int k) { return Lower == Solve ? k : N - 1 - k; };
  decltype(multiplier<T>(x[0])) factors[N];
  const auto set_factor = [&](int row) { factors[row] = multiplier<T>(x[row]); };
  if constexpr (!Solve)
    for (int row = 0; row < N; row++) set_factor(row);
#pragma GCC unroll 4
  for (int k = 0; k < N; k++) {
    const int row = place(k);
    pack<T> value = x[row];
    if (!Solve && !unit) value = factors[row] * load<1>(element(row, row));
#pragma GCC unroll 4
    for (int other = Solve ? 0 : k + 1; other < (Solve ? k : N); other++) {
      if (std::abs(k - other) > reach) continue;
      const pack<T> term = factors[place(other)] * load<1>(element(row, place(other)));
      value = Solve ? value - term : value + term;
    }
    if (Solve && !unit) value = pivot<T>(*element(row, row)).divide(value, 1);
    x[row] = value;
    if constexpr (Solve) set_factor(row);
  }
}

template <bool Solve, class T, class Matrix>
void apply_triangle(const triangular_form& form, i64 n, const Matrix& a, strided<T> vector) {
  with_vectors(
      [&](auto x) QVX_INLINE {
        const bool lower = form.upper == form.transposed, ascending = lower == Solve;
        for_groups<4, !is_band<Matrix>>(form.upper, ascending, 0, n, [&]<int N>(i64 j) QVX_INLINE {
          const i64 first = form.upper ? 0 : j + N, end = form.upper ? j : n;
          const auto block = group<N>(a, j, j, j + N);
          pack<T> own[N];
          for (int c = 0; c < N; c++) own[c] = x.template load<1>(j + c);
          T other[N];
          if (!Solve && is_band<Matrix> && form.transposed && !form.unit) {
            // Columns this short are best summed whole, with their diagonals.
            dot_group(a, j, 0, n, x, form.conjugate, other, ascending);
            for (int c = 0; c < N; c++) own[c] = load<1>(&other[c]);
          } else if (form.transposed) {
            dot_group(a, j, first, end, x, form.conjugate, other, ascending);
            if constexpr (Solve)
              for (int c = 0; c < N; c++) own[c] -= load<1>(&other[c]);
            // conj(D') * x = conj(D' * conj(x))
            const auto conjugate = [&] {
              if (form.conjugate)
                for (pack<T>& value : own) value = conjugated<T>(value);
            };
            conjugate();
            if (lower)
              apply_diagonal_block<Solve, true, true>(block, reach(a), form.unit, own);
            else
              apply_diagonal_block<Solve, true, false>(block, reach(a), form.unit, own);
            conjugate();
            // A sum without terms would turn -0 into 0.
            if (!Solve && first < end)
              for (int c = 0; c < N; c++) own[c] += load<1>(&other[c]);
          } else {
            if constexpr (!Solve) {
              for (int c = 0; c < N; c++) store<1>(&other[c], own[c]);
              add_group(a, j, first, end, other, x, ascending);
            }
            if (lower)
              apply_diagonal_block<Solve, false, true>(block, reach(a), form.unit, own);
            else
              apply_diagonal_block<Solve, false, false>(block, reach(a), form.unit, own);
            if constexpr (Solve) {
              for (int c = 0; c < N; c++) store<1>(&other[c], -own[c]);
              add_group(a, j, first, end, other, x, ascending);
            }
          }
          assign(x.from(j), own);
        });
      },
      vector);
}

// x := op(A) * x for a narrow band
template <class T>
void multiply_by_narrow(const triangular_form& form, i64 n, const band<const T>& a,
                        strided<T> vector) {
  const diagonals<T> all(a, form.transposed, form.conjugate);
  with_vectors(
      [&](auto x) QVX_INLINE {
        for_row_sums(
            n, n, form.upper != form.transposed, x,
            [&]<int Count>(i64 i)
                QVX_INLINE { return form.unit ? x.template load<Count>(i) : pack<T>{}; },
            [&]<int Count>(i64 i, pack<T> sum) QVX_INLINE { x.template store<Count>(i, sum); },
            form.unit ? all.without_main() : all);
      },
      vector);
}

template <bool Solve, class T>
void triangular_full(const char* uplo, const char* trans, const char* diag, const i64* n,
                     const T* a, const i64* lda, T* x, const i64* incx) {
  if (*n <= 0) return;
  apply_triangle<Solve>({uplo, trans, diag}, *n, full<const T>{a, *lda, *n, *n},
                        vector_of(x, *n, *incx));
}

template <bool Solve, class T>
void triangular_packed(const char* uplo, const char* trans, const char* diag, const i64* n,
                       const T* ap, T* x, const i64* incx) {
  if (*n <= 0) return;
  const triangular_form form(uplo, trans, diag);
  apply_triangle<Solve>(form, *n, packed<const T>{ap, *n, form.upper}, vector_of(x, *n, *incx));
}

template <bool Solve, class T>
void triangular_band(const char* uplo, const char* trans, const char* diag, const i64* n,
                     const i64* k, const T* a, const i64* lda, T* x, const i64* incx) {
  if (*n <= 0) return;
  const triangular_form form(uplo, trans, diag);
  const band<const T> matrix{a, *lda, *n, form.upper ? 0 : *k, form.upper ? *k : 0};
  const auto vector = vector_of(x, *n, *incx);
  if constexpr (!Solve)
    if (is_narrow(matrix, is_complex<T> ? 20 : 10))
      return multiply_by_narrow(form, *n, matrix, vector);
  apply_triangle<Solve>(form, *n, matrix, vector);
}

// A thread's slice of a product: m neighbouring elements of op(A) * x. `a` is the part of A that
// they depend on, of length n: rows and columns of the slice's triangle and, behind it or before
// it, n - m more columns (transposed: rows). `entry` holds x as it was for all n places, x the
// slice.
template <class T>
void trmv_slice(const char* uplo, const char* trans, const char* diag, const i64* n, const T* a,
                const i64* lda, T* x, const i64* incx, const i64* m, const T* entry) {
  if (*m < 1) return;
  const triangular_form form(uplo, trans, diag);
  const i64 others = *n - *m;
  // Only where op(A) is upper triangular does this part begin with the slice's own triangle.
  const bool triangle_first = form.upper != form.transposed;
  const i64 own = triangle_first ? 0 : others, rest = triangle_first ? *m : 0;
  const auto part = [&](i64 place) {
    return full<const T>{a + (form.transposed ? place : place * *lda), *lda, *n, *n};
  };
  const auto slice = vector_of(x, *m, *incx);
  const strided<const T> source{entry + rest, 1};
  apply_triangle<false>(form, *m, part(own), slice);
  if (others < 1) return;  // A sum without terms would turn -0 into 0.
  if (form.transposed)
    add_transpose_times_vector(others, *m, T(1), part(rest), form.conjugate, source, slice);
  else
    add_matrix_times_vector(*m, others, T(1), part(rest), source, slice);
}

}  // namespace qvx::level2
