// y := alpha * op(A) * x + beta * y with an inner precision that the caller chooses, where x may
// come as the sum of two vectors. Arguments that make no sense leave y as it was.
#pragma once

#include "qvx/xblas.h"
#include "xblas/row_sums.h"

namespace qvx::xblas {

using index = std::int64_t;
using code = std::int32_t;

// How the sums of a row join y. Whether a factor of one or zero is multiplied in differs from
// routine to routine.
template <class T>
struct ending {
  T alpha, beta;
  bool reads_matrix = true, scales_sum = true, reads_y = true;
  bool adds_first = false;  // alpha * (H + T), not alpha * H + alpha * T, with x in two vectors
};

template <class T>
struct problem {
  rows_of<T> a;
  ending<T> end;
  vector_view<const T> head, tail;
  bool has_tail;
  vector_view<T> y;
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

template <int Rows, class Arithmetic, bool VectorFirst, class T>
void multiply_rows(const problem<T>& p, index row) {
  using R = typename Arithmetic::real;
  using sums = row_sums<T, Arithmetic, VectorFirst, Rows>;
  const like<T, R> alpha(p.end.alpha), beta(p.end.beta);
  const auto scaled = [&](const auto& sum) {
    return p.end.scales_sum ? multiply(sum, alpha) : sum;
  };
  const sums heads(p.a, row, p.head);
  const sums tails = p.has_tail ? sums(p.a, row, p.tail) : heads;
  for (int i = 0; i < Rows; i++) {
    auto total = !p.has_tail        ? scaled(heads[i])
                 : p.end.adds_first ? scaled(add(heads[i], tails[i]))
                                    : add(scaled(heads[i]), scaled(tails[i]));
    T& y = p.y[row + i];
    if (p.end.reads_y)
      total = add(total, product<T, Arithmetic, VectorFirst, R>(like<T, R>(y), beta));
    y = store<T>(total);
  }
}

template <class Arithmetic, bool VectorFirst, class T>
void multiply(const problem<T>& p) {
  using R = typename Arithmetic::real;
  if (!p.end.reads_matrix) {
    const like<T, R> beta(p.end.beta);
    for (index i = 0; i < p.a.rows; i++) {
      T& y = p.y[i];
      y = p.end.reads_y ? store<T>(product<T, Arithmetic, VectorFirst, R>(like<T, R>(y), beta))
                        : T(0);
    }
    return;
  }
  // The sums of so many rows find room in registers.
  constexpr int pack = 16 / sizeof(R), most = pack * (is_complex<T> ? 2 : 4);
  index row = 0;
  for (; row + most <= p.a.rows; row += most) multiply_rows<most, Arithmetic, VectorFirst>(p, row);
  for (; row + pack <= p.a.rows; row += pack) multiply_rows<pack, Arithmetic, VectorFirst>(p, row);
  for (; row < p.a.rows; row++) multiply_rows<1, Arithmetic, VectorFirst>(p, row);
}

// The order of factors only matters where they are split.
template <bool VectorFirst = false, class T>
void multiply(code precision, const problem<T>& p) {
  if (p.head.stride == 0 || p.y.stride == 0) return;
  if (precision == extra) {
    if constexpr (std::is_same_v<real_of<T>, float>)
      multiply<doubled<short_number>, false>(p);
    else
      multiply<doubled<long_number>, VectorFirst>(p);
  } else if (precision == single_precision) {
    multiply<plain<real_of<T>>, false>(p);
  } else if (precision == double_precision || precision == indigenous) {
    multiply<plain<double>, false>(p);
  }
}

// Routines for x in two vectors serve for one as well: the second is null then.
template <class T>
problem<T> make_problem(const rows_of<T>& a, const ending<T>& end, const T* head, const T* tail,
                        index incx, T* y, index incy) {
  return {
      a, end, {head, a.columns, incx}, {tail, a.columns, incx}, tail != nullptr, {y, a.rows, incy}};
}

template <class T>
matrix_view<const T> transposed_by(code trans, const matrix_view<const T>& a) {
  if (trans == no_transpose) return a;
  return trans == conjugate_transpose ? a.transposed().conjugated() : a.transposed();
}

template <class T>
void gemv2(code trans, index m, index n, T alpha, const T* a, index lda, const T* head,
           const T* tail, index incx, T beta, T* y, index incy, code precision) {
  if (m < 0 || n < 1 || lda < m) return;
  const bool across = trans != no_transpose;
  const rows_of<T> matrix{transposed_by<T>(trans, {a, 1, lda}), across ? n : m, across ? m : n};
  const bool reads_y = beta != T(0), is_one = alpha == T(1);
  const ending<T> end{alpha, beta, alpha != T(0), !is_one || (!tail && reads_y), reads_y};
  multiply(precision, make_problem(matrix, end, head, tail, incx, y, incy));
}

template <class T>
void gbmv2(code trans, index m, index n, index kl, index ku, T alpha, const T* a, index lda,
           const T* head, const T* tail, index incx, T beta, T* y, index incy, code precision) {
  if (trans < no_transpose || trans > conjugate_transpose) return;
  if (kl < 0 || kl >= m || ku < 0 || ku >= n || lda <= kl + ku) return;
  if (alpha == T(0) && beta == T(1)) return;
  const matrix_view<const T> band{a + ku, 1, lda - 1};
  const rows_of<T> matrix = trans == no_transpose
                                ? rows_of<T>{band, m, n, kl, ku}
                                : rows_of<T>{transposed_by(trans, band), n, m, ku, kl};
  multiply<true>(precision, make_problem(matrix, {alpha, beta}, head, tail, incx, y, incy));
}

// An unknown triangle is the lower one; of a Hermitian matrix it holds the conjugates.
template <class T, bool Hermitian>
void symv2(code uplo, index n, T alpha, const T* a, index lda, const T* head, const T* tail,
           index incx, T beta, T* y, index incy, code precision) {
  const bool is_known = uplo == upper || uplo == lower;
  if (n < 1 || lda < n || (alpha == T(0) && beta == T(1))) return;
  if (Hermitian && !tail && !is_known) return;
  const matrix_view<const T> view{a, 1, lda, Hermitian && !is_known};
  const auto triangle = uplo == upper ? gemm::shape::upper : gemm::shape::lower;
  const rows_of<T> matrix{{view, triangle, Hermitian}, n, n};
  ending<T> end{alpha, beta};
  if (tail)
    end.adds_first = true;
  else
    end = {alpha, beta, alpha != T(0), alpha != T(1), alpha != T(1) || beta != T(0)};
  multiply(precision, make_problem(matrix, end, head, tail, incx, y, incy));
}

template <class T>
void gemv(code trans, index m, index n, T alpha, const T* a, index lda, const T* x, index incx,
          T beta, T* y, index incy, code precision) {
  gemv2<T>(trans, m, n, alpha, a, lda, x, nullptr, incx, beta, y, incy, precision);
}

template <class T>
void gbmv(code trans, index m, index n, index kl, index ku, T alpha, const T* a, index lda,
          const T* x, index incx, T beta, T* y, index incy, code precision) {
  gbmv2<T>(trans, m, n, kl, ku, alpha, a, lda, x, nullptr, incx, beta, y, incy, precision);
}

template <class T, bool Hermitian>
void symv(code uplo, index n, T alpha, const T* a, index lda, const T* x, index incx, T beta, T* y,
          index incy, code precision) {
  symv2<T, Hermitian>(uplo, n, alpha, a, lda, x, nullptr, incx, beta, y, incy, precision);
}

}  // namespace qvx::xblas
