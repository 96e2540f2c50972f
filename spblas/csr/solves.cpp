// Solving op(A)*x = b for a triangle or the diagonal of a sparse matrix. The solution replaces b.
#include "spblas/blocks/row_copies.h"
#include "spblas/csr/names.h"
#include "spblas/csr/solve.h"
#include "spblas/csr/triangle.h"

namespace qvx::spblas::csr {
namespace {

// The right-hand sides from `first` on, `end` excluded, up to `Columns` at once. Only diagonal
// matrices scale them.
template <kernel_name name, int Columns, bool RowsContiguous, class T, class I>
void solve_named(const csr_rows<T, I>& a, i64 rows, const T* alpha, i64 first, i64 end,
                 dense_matrix<T, RowsContiguous> b) {
  if constexpr (name.kind == 'd')
    solve_diagonal(a, rows, name.conjugates(), *alpha, first, end, b);
  else
    solve<triangle{name.lower(), name.transposes()}, Columns>(a, rows, name.unit(),
                                                              name.conjugates(), first, end, b);
}

// One right-hand side.
template <kernel_name name, class T, class I>
void svout_seq(const I* n, const T* alpha, const T* values, const I* columns, const I* row_begin,
               const I* row_end, T* y) {
  if (*n < 1) return;
  constexpr int base = name.first_index();
  const csr_rows<T, I> a(values, columns, row_begin, row_end, base);
  solve_named<name, 1>(a, *n, alpha, 0, 1, dense_matrix<T, false>(y, 0, base));
}

// The right-hand sides from first to last, counted from 1. The indices of A's columns are shifted:
// down where they count from 0, up where they count from 1.
template <kernel_name name, class T, class I>
void smout_par(const I* first, const I* last, const I* n, const void*, const T* alpha,
               const T* values, const I* columns, const I* row_begin, const I* row_end, T* b,
               const I* ldb, const I* shift) {
  if (*n < 1 || *last < *first) return;
  const i64 base = name.base == '0' ? *shift : i64(1) - *shift;
  const csr_rows<T, I> a(values, columns, row_begin, row_end, base);
  constexpr bool by_rows = name.layout == 'c', scatters = name.kind == 't' && name.transposes();
  const i64 count = *last - *first + i64(1), ld = *ldb;
  b += (*first - i64(1)) * (by_rows ? 1 : ld);
  // A few columns of rows that crowd the cache are solved in a copy.
  buffer<T> copy;
  if (by_rows && scatters && count <= 4 * width<T> && are_crowded<T>(*n, ld))
    copy = buffer<T>(*n * count);
  const matrix_view<T> x{b, ld, 1}, near{copy.get(), count, 1};
  if (copy) copy_matrix<T>(*n, count, x, near);
  solve_named<name, 8 * width<T>>(
      a, *n, alpha, 0, count,
      dense_matrix<T, by_rows>(copy ? near.data : b, copy ? count : ld, base));
  if (copy) copy_matrix<T>(*n, count, near, x);
}

}  // namespace

template <bool RowsContiguous, class T, class I>
void solve_triangle(csr_rows<T, I> a, i64 rows, bool lower, bool unit, bool conjugate, i64 first,
                    i64 end, dense_matrix<T, RowsContiguous> b) {
  constexpr int size = 8 * width<T>;
  if (lower)
    solve<triangle{true, false}, size>(a, rows, unit, conjugate, first, end, b);
  else
    solve<triangle{false, false}, size>(a, rows, unit, conjugate, first, end, b);
}

#define QVX_SOLVE_TRIANGLE(T) QVX_SOLVE_TRIANGLE_FOR(T, std::int32_t) QVX_SOLVE_TRIANGLE_FOR(T, i64)
#define QVX_SOLVE_TRIANGLE_FOR(T, I)                                            \
  template void solve_triangle(csr_rows<T, I>, i64, bool, bool, bool, i64, i64, \
                               dense_matrix<T, false>);                         \
  template void solve_triangle(csr_rows<T, I>, i64, bool, bool, bool, i64, i64, \
                               dense_matrix<T, true>);
QVX_SOLVE_TRIANGLE(float)
QVX_SOLVE_TRIANGLE(double)
QVX_SOLVE_TRIANGLE(cfloat)
QVX_SOLVE_TRIANGLE(cdouble)

}  // namespace qvx::spblas::csr

#define SOLVES(operation)                   \
  QVX_TRIANGLES(CSR, nt, operation)         \
  QVX_TRIANGLES(CSR_COMPLEX, st, operation) \
  QVX_TRIANGLES(CSR, tt, operation)         \
  QVX_TRIANGLES(CSR_COMPLEX, ct, operation) \
  CSR(nd_n, operation)                      \
  CSR_COMPLEX(cd_n, operation)

SOLVES(svout_seq)
SOLVES(smout_par)
