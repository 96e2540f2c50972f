// The complex multiply by three real ones: with P1 = Re*Re, P2 = Im*Im and P3 = (Re + Im)*(Re +
// Im), the real part is P1 - P2 and the imaginary part (P3 - P1) - P2.
#include "blas/export.h"
#include "blas/level3/gemm/multiply.h"
#include "blas/level3/gemm/planes.h"

using namespace qvx;
using namespace qvx::gemm;

namespace {

// The planes of the operands and the three products.
template <class R>
struct triple : planes<R, 3> {
  triple(R* memory, i64 size, std::ptrdiff_t row, std::ptrdiff_t column)
      : planes<R, 3>{{memory, memory + size, memory + 2 * size}, row, column} {}

  matrix_view<R> view(int p) const { return {this->data[p], this->row, this->column}; }
};

constexpr auto as_it_is = [](auto x) { return x; };

// c := alpha*(p1 - p2, (p3 - p1) - p2) + beta*c for a column of the products.
template <class R>
void join(i64 rows, const triple<R>& products, i64 column, complex<R> alpha, complex<R> beta,
          complex<R>* c) {
  using T = complex<R>;
  const R *p1 = products.at(0, column), *p2 = products.at(1, column), *p3 = products.at(2, column);
  const auto each = [&](auto&& add_old) {
#pragma GCC ivdep
    for (i64 i = 0; i < rows; i++)
      c[i] = add_old(alpha * T(p1[i] - p2[i], (p3[i] - p1[i]) - p2[i]), c[i]);
  };
  if (beta == T(0))
    each([](T x, const T&) { return x; });
  else if (beta == T(1))
    each([](T x, T old) { return x + old; });
  else
    each([&](T x, T old) {
      return T(x.re + beta.re * old.re - beta.im * old.im,
               x.im + beta.im * old.re + beta.re * old.im);
    });
}

template <class R, char Operation>
void copy_planes(i64 rows, i64 columns, const complex<R>* x, i64 ld, i64 first_row,
                 i64 first_column, R* re, R* im, R* sum) {
  constexpr static char letter = Operation;
  split(operation(&letter, x, ld).sub(first_row, first_column), rows, columns,
        planes<R, 3>{{re, im, sum}, 1, rows}, as_it_is);
}

template <class R>
void multiply_3m(const char* transa, const char* transb, const i64* m, const i64* n, const i64* k,
                 const complex<R>* alpha, const complex<R>* a, const i64* lda, const complex<R>* b,
                 const i64* ldb, const complex<R>* beta, complex<R>* c, const i64* ldc) {
  using T = complex<R>;
  constexpr i64 most = 512, few = 8, worthwhile = 24;
  if (*m <= 0 || *n <= 0) return;
  const matrix_view<T> result{c, 1, *ldc};
  if (*k <= 0 || *alpha == T(0)) return scale(shape::full, *m, *n, *beta, result);
  const auto left = operation(transa, a, *lda), right = operation(transb, b, *ldb);
  const auto plain = [&] { multiply_and_add(*m, *n, *k, *alpha, left, right, *beta, result); };
  const i64 least = std::min({*m, *n, *k});
  if (least <= few) return plain();
  for (const char* letter : {transa, transb})  // Unknown ones leave C as it is.
    if (!is_letter(letter, 'N') && !is_letter(letter, 'T') && !is_letter(letter, 'C')) return;
  if (least < worthwhile) return plain();  // The copies would cost more than a fourth product.

  const i64 mb = std::min(*m, most), nb = std::min(*n, most), kb = std::min(*k, deepest);
  const buffer<R> memory(3 * (mb * kb + kb * nb + mb * nb));
  const char* name = std::is_same_v<R, float> ? "CGEMM3M" : "ZGEMM3M";
  if (qvx_serv_check_ptr_and_warn(memory.get(), name, 7)) return plain();

  workspace work(name);
  // The planes of an operand lie as it does itself.
  const auto operand_planes = [](R* memory, const matrix_view<const T>& x, i64 rows, i64 columns) {
    return x.row == 1 ? triple<R>(memory, rows * columns, 1, rows)
                      : triple<R>(memory, rows * columns, columns, 1);
  };
  for (i64 j = 0; j < *n; j += nb)
    for (i64 i = 0; i < *m; i += mb) {
      const i64 rows = std::min(mb, *m - i), columns = std::min(nb, *n - j);
      R* const memory_of_x = memory.get() + 3 * rows * columns;
      const auto products = triple<R>(memory.get(), rows * columns, 1, rows);
      std::fill(memory.get(), memory_of_x, R(0));
      for (i64 l = 0; l < *k; l += kb) {
        const i64 depth = std::min(kb, *k - l);
        const auto x = operand_planes(memory_of_x, left, rows, depth);
        const auto y = operand_planes(memory_of_x + 3 * rows * depth, right, depth, columns);
        split<R, 3>(left.sub(i, l), rows, depth, x, as_it_is);
        split<R, 3>(right.sub(l, j), depth, columns, y, as_it_is);
        for (int p = 0; p < 3; p++)
          multiply(shape::full, rows, columns, depth, R(1), x.view(p), y.view(p), products.view(p),
                   work);
      }
      for (i64 q = 0; q < columns; q++) join(rows, products, q, *alpha, *beta, result.at(i, j + q));
    }
}

}  // namespace

#define THREE_PRODUCTS(p, R)                                           \
  BLAS(x##p##gemm3m, gemm<complex<R>>, multiply_3m)                    \
  BLAS(p##gemm3m_copyan, gemm3m_copy<complex<R>>, copy_planes<R, 'N'>) \
  BLAS(p##gemm3m_copyat, gemm3m_copy<complex<R>>, copy_planes<R, 'T'>) \
  BLAS(p##gemm3m_copyac, gemm3m_copy<complex<R>>, copy_planes<R, 'C'>) \
  BLAS(p##gemm3m_copybn, gemm3m_copy<complex<R>>, copy_planes<R, 'N'>) \
  BLAS(p##gemm3m_copybt, gemm3m_copy<complex<R>>, copy_planes<R, 'T'>) \
  BLAS(p##gemm3m_copybc, gemm3m_copy<complex<R>>, copy_planes<R, 'C'>)
THREE_PRODUCTS(c, float)
THREE_PRODUCTS(z, double)
