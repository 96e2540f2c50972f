// Solving with a triangle of a block matrix, stored by rows (BSR) or by columns (BSC), and dividing
// by its diagonal. The solutions replace the right-hand sides.
#include "common/each_pack.h"
#include "common/pivot.h"
#include "spblas/bsr/matrix.h"
#include "spblas/bsr/product.h"
#include "spblas/bsr/solve.h"

namespace qvx::spblas::bsr {
namespace {

// The columns of a matrix are the rows of its transpose, down to the values in a block.
template <int Base, bool ByColumns, class T, class I>
void gauss(const I* lower, const I* stored_diagonal, const I* mb, const I* nrhs, const I* lb,
           const T* values, const I* columns, const I* row_begin, const I* row_end, T* x,
           const I* ldx, const I* shift) {
  const i64 rows = *mb, count = *nrhs;
  if (rows < 1 || count < 1 || *lb < 1) return;
  const auto a = matrix<Base>(values, columns, row_begin, row_end, *lb, *shift);
  const triangular_system system{*lower != 0, *stored_diagonal == 0, ByColumns};
  const auto work = [&](i64, i64, const dense_operands<T>& to) {
    solve(a, rows, system, {to.c, to.ldc, to.c, to.ldc, to.columns});
  };
  if (count == 1) return work(0, 0, {x, 1, x, 1, 1});
  const dense_operands<T> to{x, *ldx, x, *ldx, count};
  if (Base == 0) return work(0, 0, to);
  const role own = ByColumns ? role::nothing : role::value,
             mirrored = ByColumns ? role::value : role::nothing;
  const touched_rows touched =
      count > 3 ? find_touched_rows(a, rows,
                                    {diagonals::triangle(system.lower != ByColumns, true), own,
                                     mirrored, role::value},
                                    true)
                : touched_rows{};
  with_row_copies(to, touched, touched.c.size(), work);
}

template <class T>
void divide(T divisor, T* x, i64 count) {
  const pivot<T> by(divisor);
  each_pack<T>(count, [&](auto length, i64 k) QVX_INLINE {
    store<length>(x + k, by.divide(load<length>(x + k), length));
  });
}

// From base 1 there is one right-hand side, whatever their number says.
template <int Base, class T, class I>
void invdiag(const I* mb, const I* nrhs, const I* lb, const T* values, const I* columns,
             const I* row_begin, const I* row_end, T* x, const I* ldx, const I* shift) {
  const i64 count = Base == 1 && *nrhs != 0 ? 1 : *nrhs, ld = count == 1 ? 1 : *ldx;
  if (*mb < 1 || count < 1) return;
  const auto a = matrix<Base>(values, columns, row_begin, row_end, *lb, *shift);
  for (i64 i = 0; i < *mb; i++)
    if (const i64 p = find_diagonal(a, i); p >= 0)
      for (i64 k = 0; k < a.order; k++)
        divide(*a.block(p).at(k, k), x + (i * a.order + k) * ld, count);
}

}  // namespace
}  // namespace qvx::spblas::bsr

QVX_SPARSE_ROUTINES(bsr_gauss, bsr::gauss, qvx::spblas::bsr::gauss<1, false>)
QVX_SPARSE_ROUTINES(bsr_cspblas_gauss, bsr::gauss, qvx::spblas::bsr::gauss<0, false>)
QVX_SPARSE_ROUTINES(bsc_gauss, bsr::gauss, qvx::spblas::bsr::gauss<1, true>)
QVX_SPARSE_ROUTINES(bsc_cspblas_gauss, bsr::gauss, qvx::spblas::bsr::gauss<0, true>)
QVX_SPARSE_ROUTINES(bsr_invdiag, bsr::invdiag, qvx::spblas::bsr::invdiag<1>)
QVX_SPARSE_ROUTINES(bsr_cspblas_invdiag, bsr::invdiag, qvx::spblas::bsr::invdiag<0>)
