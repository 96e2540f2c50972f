// y := alpha * op(A) * x + beta * y with an inner precision that the caller chooses, where x may
// come as the sum of two vectors. Arguments that make no sense leave y as it was.
#pragma once

#include "qvx/xblas.h"
#include "xblas/row_sums.h"

namespace qvx::xblas {

using code = std::int32_t;

// How the sums of a row join y. Whether a factor of one or zero is multiplied in differs from
// routine to routine.
template <class T>
struct ending {
  T alpha, beta;
  bool reads_matrix = true, scales_sum = true, reads_y = true;
  bool adds_first = false;  // alpha * (H + T), not alpha * H + alpha * T, with x in two vectors
};

// Matrix and ending stay where they were made: copying them at once would wait for their stores,
// which takes as long as a small product.
template <class T>
struct problem {
  const rows_of<T>& a;
  const ending<T>& end;
  strided<const T> head, tail;
  bool has_tail;
  strided<T> y;
};

inline double rounded(double x) {
  return x;
}
inline double rounded(short_number<double> x) {
  return x.value;
}
inline double rounded(double_double<double> x) {
  return x.head;
}

template <class T, class N>
T store(const N& x) {
  using R = real_of<T>;
  if constexpr (is_complex<T>)
    return {R(rounded(x.re)), R(rounded(x.im))};
  else
    return R(rounded(x));
}

// beta * y. With a band beta is the first factor.
template <class Arithmetic, bool Band, class T>
auto scaled(const T& y, const T& beta) {
  using R = typename Arithmetic::real;
  const like<T, R> a(y), b(beta);
  return Band ? product<T, Arithmetic, R>(b, a) : product<T, Arithmetic, R>(a, b);
}

template <int Rows, class Arithmetic, bool Band, class T>
void multiply_rows(const problem<T>& p, i64 row) {
  using sums = row_sums<T, Arithmetic, Band, Rows>;
  const like<T, typename Arithmetic::real> alpha(p.end.alpha);
  const auto times_alpha = [&](const auto& sum) {
    return p.end.scales_sum ? multiply(sum, alpha) : sum;
  };
  const sums heads(p.a, row, p.head);
  const sums tails = p.has_tail ? sums(p.a, row, p.tail) : heads;
  for (int i = 0; i < Rows; i++) {
    auto total = !p.has_tail        ? times_alpha(heads[i])
                 : p.end.adds_first ? times_alpha(add(heads[i], tails[i]))
                                    : add(times_alpha(heads[i]), times_alpha(tails[i]));
    T& y = p.y[row + i];
    if (p.end.reads_y) total = add(total, scaled<Arithmetic, Band>(y, p.end.beta));
    y = store<T>(total);
  }
}

template <class Arithmetic, bool Band, class T>
void multiply_all(const problem<T>& p) {
  if (!p.end.reads_matrix) {
    for (i64 i = 0; i < p.a.rows; i++)
      p.y[i] = p.end.reads_y ? store<T>(scaled<Arithmetic, Band>(p.y[i], p.end.beta)) : T(0);
    return;
  }
  // The sums of `most` rows fill half of the registers. In a band only rows whose columns are all
  // there go together.
  using R = typename Arithmetic::real;
  constexpr int pack = 16 / sizeof(R), most = pack * 8 / row_sums<T, Arithmetic, Band, 1>::parts;
  const auto& a = p.a;
  const i64 end = Band ? std::min(a.rows, a.columns - a.above) : a.rows;
  for (i64 row = 0; row < a.rows;) {
    const i64 together = Band && row < a.below ? 1 : end - row;
    if (together >= most)
      multiply_rows<most, Arithmetic, Band>(p, row), row += most;
    else if (together >= pack)
      multiply_rows<pack, Arithmetic, Band>(p, row), row += pack;
    else
      multiply_rows<1, Arithmetic, Band>(p, row), row++;
  }
}

template <bool Band = false, class T>
void compute(code precision, const problem<T>& p) {
  if (p.head.stride == 0 || p.y.stride == 0) return;
  using exact = std::conditional_t<std::is_same_v<real_of<T>, float>, doubled<short_number>,
                                   doubled<long_number>>;
  if (precision == extra)
    multiply_all<exact, Band>(p);
  else if (precision == single_precision)
    multiply_all<plain<real_of<T>>, Band>(p);
  else if (precision == double_precision || precision == indigenous)
    multiply_all<plain<double>, Band>(p);
}

// Routines for x in two vectors serve for one as well: the second is null then.
template <class T>
problem<T> make_problem(const rows_of<T>& a, const ending<T>& end, const T* head, const T* tail,
                        i64 incx, T* y, i64 incy) {
  using level2::vector_of;
  return {a,
          end,
          vector_of(head, a.columns, incx),
          vector_of(tail ? tail : head, a.columns, incx),
          tail != nullptr,
          vector_of(y, a.rows, incy)};
}

template <class T>
matrix_view<const T> transposed_by(code trans, const matrix_view<const T>& a) {
  if (trans == no_transpose) return a;
  return trans == conjugate_transpose ? a.transposed().conjugated() : a.transposed();
}

template <class T>
void gemv2(code trans, i64 m, i64 n, T alpha, const T* a, i64 lda, const T* head, const T* tail,
           i64 incx, T beta, T* y, i64 incy, code precision) {
  if (m < 0 || n < 1 || lda < m) return;
  const bool across = trans != no_transpose;
  const rows_of<T> matrix{transposed_by<T>(trans, {a, 1, lda}), across ? n : m, across ? m : n};
  const bool reads_y = beta != T(0), is_one = alpha == T(1);
  const ending<T> end{alpha, beta, alpha != T(0), !is_one || (!tail && reads_y), reads_y};
  compute(precision, make_problem(matrix, end, head, tail, incx, y, incy));
}

template <class T>
void gbmv2(code trans, i64 m, i64 n, i64 kl, i64 ku, T alpha, const T* a, i64 lda, const T* head,
           const T* tail, i64 incx, T beta, T* y, i64 incy, code precision) {
  if (trans < no_transpose || trans > conjugate_transpose) return;
  if (kl < 0 || kl >= m || ku < 0 || ku >= n || lda <= kl + ku) return;
  if (alpha == T(0) && beta == T(1)) return;
  const matrix_view<const T> band{a + ku, 1, lda - 1};
  const rows_of<T> matrix = trans == no_transpose
                                ? rows_of<T>{band, m, n, kl, ku}
                                : rows_of<T>{transposed_by(trans, band), n, m, ku, kl};
  compute<true>(precision, make_problem(matrix, {alpha, beta}, head, tail, incx, y, incy));
}

// An unknown triangle is the lower one; of a Hermitian matrix it holds the conjugates.
template <class T, bool Hermitian>
void symv2(code uplo, extent n, T alpha, const T* a, i64 lda, const T* head, const T* tail,
           i64 incx, T beta, T* y, i64 incy, code precision) {
  const bool is_known = uplo == upper || uplo == lower;
  if (lda < n || (alpha == T(0) && beta == T(1))) return;
  if (Hermitian && !tail && !is_known) return;
  const matrix_view<const T> view{a, 1, lda, Hermitian && !is_known};
  const auto triangle = uplo == upper ? gemm::shape::upper : gemm::shape::lower;
  const rows_of<T> matrix{{view, triangle, Hermitian}, n, n};
  ending<T> end{alpha, beta};
  if (tail)
    end.adds_first = true;
  else
    end = {alpha, beta, alpha != T(0), alpha != T(1), alpha != T(1) || beta != T(0)};
  compute(precision, make_problem(matrix, end, head, tail, incx, y, incy));
}

template <class T>
void gemv(code trans, i64 m, i64 n, T alpha, const T* a, i64 lda, const T* x, i64 incx, T beta,
          T* y, i64 incy, code precision) {
  gemv2<T>(trans, m, n, alpha, a, lda, x, nullptr, incx, beta, y, incy, precision);
}

template <class T>
void gbmv(code trans, i64 m, i64 n, i64 kl, i64 ku, T alpha, const T* a, i64 lda, const T* x,
          i64 incx, T beta, T* y, i64 incy, code precision) {
  gbmv2<T>(trans, m, n, kl, ku, alpha, a, lda, x, nullptr, incx, beta, y, incy, precision);
}

template <class T, bool Hermitian>
void symv(code uplo, extent n, T alpha, const T* a, i64 lda, const T* x, i64 incx, T beta, T* y,
          i64 incy, code precision) {
  symv2<T, Hermitian>(uplo, n, alpha, a, lda, x, nullptr, incx, beta, y, incy, precision);
}

}  // namespace qvx::xblas
