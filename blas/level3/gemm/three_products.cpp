// The complex multiply by three real ones: with P1 = Re*Re, P2 = Im*Im and P3 = (Re + Im)*(Re +
// Im), the real part is P1 - P2 and the imaginary part (P3 - P1) - P2.
#include "entry.h"
#include "qvx/export.h"

using namespace qvx;
using namespace qvx::gemm;
using std::int64_t;

namespace {

// Three planes of a block: the real parts, the imaginary parts and, for an operand, their sums.
template <class R>
struct planes {
  R* data;
  int64_t rows, size;

  R* operator[](int p) const { return data + p * size; }
  matrix_view<R> view(int p) const { return {(*this)[p], 1, rows}; }
};

template <class R>
void split(matrix_view<const complex<R>> x, int64_t rows, int64_t columns, R* re, R* im, R* sum) {
  for (int64_t j = 0; j < columns; j++)
    for (int64_t i = 0; i < rows; i++) {
      const complex<R> value = x(i, j);
      *re++ = value.re, *im++ = value.im, *sum++ = value.re + value.im;
    }
}

template <class R, char Operation>
void copy_planes(int64_t rows, int64_t columns, const complex<R>* x, int64_t ld, int64_t first_row,
                 int64_t first_column, R* re, R* im, R* sum) {
  constexpr static char letter = Operation;
  split(operation(&letter, x, ld).sub(first_row, first_column), rows, columns, re, im, sum);
}

template <class R>
void multiply_3m(const char* transa, const char* transb, const int64_t* m, const int64_t* n,
                 const int64_t* k, const complex<R>* alpha, const complex<R>* a, const int64_t* lda,
                 const complex<R>* b, const int64_t* ldb, const complex<R>* beta, complex<R>* c,
                 const int64_t* ldc) {
  using T = complex<R>;
  constexpr int64_t most = 512, few = 8;
  if (*m <= 0 || *n <= 0) return;
  const matrix_view<T> result{c, 1, *ldc};
  if (*k <= 0 || *alpha == T(0)) return scale(shape::full, *m, *n, *beta, result);
  const auto plain = [&] {
    multiply_entry(transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
  };
  if (*m <= few || *n <= few || *k <= few) return plain();
  for (const char* letter : {transa, transb})
    if (!is_letter(letter, 'N') && !is_letter(letter, 'T') && !is_letter(letter, 'C')) return;

  const int64_t mb = std::min(*m, most), nb = std::min(*n, most), kb = std::min(*k, deepest);
  const buffer<R> memory(3 * (mb * kb + kb * nb + mb * nb));
  const char* name = std::is_same_v<R, float> ? "CGEMM3M" : "ZGEMM3M";
  if (qvx_serv_check_ptr_and_warn(memory.get(), name, 7)) return plain();

  const auto left = operation(transa, a, *lda), right = operation(transb, b, *ldb);
  workspace work(name);
  for (int64_t j = 0; j < *n; j += nb)
    for (int64_t i = 0; i < *m; i += mb) {
      const int64_t rows = std::min(mb, *m - i), columns = std::min(nb, *n - j);
      const planes<R> products{memory.get(), rows, rows * columns};
      std::fill_n(products.data, 3 * products.size, R(0));
      for (int64_t l = 0; l < *k; l += kb) {
        const int64_t depth = std::min(kb, *k - l);
        const planes<R> x{products[3], rows, rows * depth}, y{x[3], depth, depth * columns};
        split(left.sub(i, l), rows, depth, x[0], x[1], x[2]);
        split(right.sub(l, j), depth, columns, y[0], y[1], y[2]);
        for (int p = 0; p < 3; p++)
          multiply(shape::full, rows, columns, depth, R(1), x.view(p), y.view(p), products.view(p),
                   work);
      }
      const bool cleared = *beta == T(0), kept = *beta == T(1);
      for (int64_t q = 0, at = 0; q < columns; q++)
        for (int64_t r = 0; r < rows; r++, at++) {
          const R p1 = products[0][at], p2 = products[1][at], p3 = products[2][at];
          const T product = *alpha * T(p1 - p2, (p3 - p1) - p2);
          T& to = *result.at(i + r, j + q);
          to = cleared ? product : product + (kept ? to : *beta * to);
        }
    }
}

}  // namespace

#define THREE_PRODUCTS(p, R)                                        \
  QVX_EXPORT(qvx_blas_tq9_x##p##gemm3m, &multiply_3m<R>)            \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm3m_copyan, &copy_planes<R, 'N'>) \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm3m_copyat, &copy_planes<R, 'T'>) \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm3m_copyac, &copy_planes<R, 'C'>) \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm3m_copybn, &copy_planes<R, 'N'>) \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm3m_copybt, &copy_planes<R, 'T'>) \
  QVX_EXPORT(qvx_blas_tq9_##p##gemm3m_copybc, &copy_planes<R, 'C'>)
THREE_PRODUCTS(c, float)
THREE_PRODUCTS(z, double)
