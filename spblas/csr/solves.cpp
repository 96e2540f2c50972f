// Solving op(A)*x = b for a triangle or the diagonal of a sparse matrix. The solution replaces b.
#include "names.h"
#include "solve.h"

namespace qvx::spblas::csr {
namespace {

// op(A)*X = B for the right-hand sides from first on, `last` excluded. Only diagonal matrices scale
// them. The stored columns count from `base`.
template <letters name, bool RowsContiguous, class T, class I>
void solve_named(std::int64_t rows, const T* alpha, const T* values, const I* columns,
                 const I* row_begin, const I* row_end, std::int64_t base, std::int64_t first,
                 std::int64_t last, T* b, std::int64_t ld) {
  if (rows < 1) return;
  const csr_rows<T, I> a(values, columns, row_begin, row_end, base);
  const panel<T, RowsContiguous> dense{b - base * (RowsContiguous ? ld : 1), ld};
  if constexpr (name.kind == 'd')
    solve_diagonal(a, rows, name.conjugates(), *alpha, first, last, dense);
  else
    solve<triangle{name.lower(), name.transposes()}, 8 * width<T>>(
        a, rows, name.unit(), name.conjugates(), first, last, dense);
}

// One right-hand side.
template <letters name, class T, class I>
void svout_seq(const I* n, const T* alpha, const T* values, const I* columns, const I* row_begin,
               const I* row_end, T* y) {
  solve_named<name, false>(*n, alpha, values, columns, row_begin, row_end, name.first_index(), 0, 1,
                           y, 0);
}

// The right-hand sides from first to last, counted from 1. The indices of A's columns are shifted:
// down where they count from 0, up where they count from 1.
template <letters name, class T, class I>
void smout_par(const I* first, const I* last, const I* n, const void*, const T* alpha,
               const T* values, const I* columns, const I* row_begin, const I* row_end, T* b,
               const I* ldb, const I* shift) {
  const std::int64_t base = name.base == '0' ? *shift : std::int64_t(1) - *shift;
  solve_named<name, name.layout == 'c'>(*n, alpha, values, columns, row_begin, row_end, base,
                                        *first - std::int64_t(1), *last, b, *ldb);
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
