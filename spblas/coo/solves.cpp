// Exported solves: op(A)*X = B for a triangle or the diagonal, without a factor.
#include "spblas/coo/names.h"
#include "spblas/coo/solve.h"

namespace qvx::spblas::coo {
namespace {

// One right-hand side.
template <kernel_name name, class T, class I>
void svout_seq(const I* m, const void*, const void*, const T* values, const I* rows,
               const I* columns, const I* count, const void*, T* x) {
  const coordinates<const T, const I> a{values, rows, columns, name.first_index()};
  const dense_matrix<T, false> b(x, 0, a.base);
  if constexpr (name.kind == 'd')
    solve_diagonal<1, false, T, I>(name, a, *count, 0, 1, b);
  else
    solve_triangle<false, T, I>(name, a, conversion::size(count), *m, 0, 1, b);
}

// The right-hand sides from first to last, counted from 1.
template <kernel_name name, class T, class I>
void smout_par(const I* first, const I* last, const I* m, const void*, const void*, const T* values,
               const I* rows, const I* columns, const I* count, T* x, const I* ldx) {
  const i64 begin = *first - i64(1);
  if (*last <= begin) return;
  const coordinates<const T, const I> a{values, rows, columns, name.first_index()};
  constexpr bool by_rows = name.layout == 'c';
  const dense_matrix<T, by_rows> b(x, *ldx, a.base);
  if constexpr (name.kind == 'd')
    solve_diagonal<width<T>, by_rows, T, I>(name, a, *count, begin, *last, b);
  else
    solve_triangle<by_rows, T, I>(name, a, conversion::size(count), *m, begin, *last, b);
}

}  // namespace
}  // namespace qvx::spblas::coo

#define SOLVES(operation, CONJUGATED)      \
  QVX_TRIANGLES(COO, nt, operation)        \
  QVX_TRIANGLES(CONJUGATED, st, operation) \
  COO(nd_n, operation)                     \
  COO_COMPLEX(sd_n, operation)

SOLVES(svout_seq, COO_COMPLEX)
SOLVES(smout_par, COO)  // conjugated solves exist for real numbers too
