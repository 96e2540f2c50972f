// Solving op(A)*x = b for a triangle or the diagonal of a sparse matrix. The solution replaces b.
#include "names.h"
#include "solve.h"
#include "solve_panel.h"

namespace qvx::spblas::csr {
namespace {

// One right-hand side. Only diagonal matrices scale it.
template <letters name, class T, class I>
void svout_seq(const I* n, const T* alpha, const T* values, const I* columns, const I* row_begin,
               const I* row_end, T* y) {
  if (*n < 1) return;
  const csr_rows<T, I> a(values, columns, row_begin, row_end, name.first_index());
  if constexpr (name.kind == 'd')
    solve_diagonal(a, *n, name.conjugates(), *alpha, 0, 1, panel<T, true>{y, 1});
  else
    solve(a, *n, triangle::named(name), y);
}

// The right-hand sides from first to last, counted from 1. The indices of A's columns are shifted:
// down where they count from 0, up where they count from 1.
template <letters name, class T, class I>
void smout_par(const I* first, const I* last, const I* n, const void*, const T* alpha,
               const T* values, const I* columns, const I* row_begin, const I* row_end, T* b,
               const I* ldb, const I* shift) {
  if (*n < 1) return;
  const std::int64_t base = name.base == '0' ? *shift : std::int64_t(1) - *shift;
  const csr_rows<T, I> a(values, columns, row_begin, row_end, base);
  const panel<T, name.layout == 'c'> dense{b, *ldb};
  const std::int64_t from = *first - std::int64_t(1);
  if constexpr (name.kind == 'd')
    solve_diagonal(a, *n, name.conjugates(), *alpha, from, *last, dense);
  else
    solve(a, *n, triangle::named(name), from, *last, dense);
}

}  // namespace
}  // namespace qvx::spblas::csr

#define SOLVES(operation)                       \
  QVX_TRIANGLES(QVX_CSR, nt, operation)         \
  QVX_TRIANGLES(QVX_CSR_COMPLEX, st, operation) \
  QVX_TRIANGLES(QVX_CSR, tt, operation)         \
  QVX_TRIANGLES(QVX_CSR_COMPLEX, ct, operation) \
  QVX_CSR(nd_n, operation)                      \
  QVX_CSR_COMPLEX(cd_n, operation)

SOLVES(svout_seq)
SOLVES(smout_par)
