// Exported solves: op(A)*X = B for a triangle or the diagonal.
#include "spblas/dia/names.h"
#include "spblas/dia/solve.h"

namespace qvx::spblas::dia {
namespace {

// Of the four positions, which count from 1, two enclose the diagonals beside the main one; that
// one is the last of a lower triangle and the first of an upper one. There are none beside it if
// the position next to it is 0 or its own.
template <kernel_name name, class T, class I>
void solve_triangle(const I* m, const T* values, const I* ld, const I* distances, i64 columns, T* x,
                    i64 ldx, const I* first_beside, const I* last_beside, const I* first,
                    const I* last) {
  if (*m < 1 || columns < 1) return;
  const diagonal_matrix<const T, const I> a{values, *ld, distances};
  const i64 begin = *first_beside - i64(1), end = *last_beside;
  const bool any = 0 <= begin && begin < end && distances[name.lower() ? end - 1 : begin] != 0;
  const T* const diagonal = name.unit() ? nullptr : &a.at(0, *(name.lower() ? last : first) - 1);
  solve<T, I>({name, a, begin, any ? end : begin, *m}, diagonal, columns, x, ldx);
}

// One right-hand side.
template <kernel_name name, class T, class I>
void svout_seq(const I* m, const T* values, const I* ld, const I* distances, T* x,
               const I* first_beside, const I* last_beside, const I* first, const I* last) {
  solve_triangle<name>(m, values, ld, distances, 1, x, 0, first_beside, last_beside, first, last);
}

// The right-hand sides from first to last, counted from 1.
template <kernel_name name, class T, class I>
void smout_par(const I* first_side, const I* last_side, const I* m, const T* values, const I* ld,
               const I* distances, const void*, T* b, const I* ldb, const I* first_beside,
               const I* last_beside, const I* first, const I* last) {
  const i64 column = *first_side - i64(1);
  solve_triangle<name>(m, values, ld, distances, *last_side - column, b + column * *ldb, *ldb,
                       first_beside, last_beside, first, last);
}

// A diagonal matrix: all diagonals at distance 0 divide, one after the other.
template <kernel_name name, class T, class I>
void smout_seq(const I* m, const I* sides, const T* values, const I* ld, const I* distances,
               const I* count, T* b, const I* ldb) {
  if (*sides < 1) return;
  const diagonal_matrix<const T, const I> a{values, *ld, distances};
  for (i64 d = 0; d < *count; d++)
    if (distances[d] == 0) divide_rows(&a.at(0, d), name.operation == 'c', 0, *m, *sides, b, *ldb);
}
template <kernel_name name, class T, class I>
void diagonal_svout_seq(const I* m, const T* values, const I* ld, const I* distances,
                        const I* count, T* x) {
  const I one = 1;
  smout_seq<name>(m, &one, values, ld, distances, count, x, m);
}

}  // namespace
}  // namespace qvx::spblas::dia

#define TRIANGULAR_SOLVES(operation) \
  QVX_TRIANGLES(DIA, nt, operation)  \
  QVX_TRIANGLES(DIA, tt, operation)  \
  QVX_TRIANGLES(DIA_COMPLEX, ct, operation)

TRIANGULAR_SOLVES(svout_seq)
TRIANGULAR_SOLVES(smout_par)
DIA(nd_n, smout_seq)
DIA_COMPLEX(cd_n, smout_seq)
// These have fewer arguments than the solves of triangles.
QVX_SPARSE_ROUTINES(dia1nd_nf__svout_seq, dia::diagonal_svout_seq,
                    qvx::spblas::dia::diagonal_svout_seq<"1nd_nf">)
QVX_SPARSE_ROUTINE(c, qvx::cfloat, dia1cd_nf__svout_seq, dia::diagonal_svout_seq,
                   qvx::spblas::dia::diagonal_svout_seq<"1cd_nf">)
QVX_SPARSE_ROUTINE(z, qvx::cdouble, dia1cd_nf__svout_seq, dia::diagonal_svout_seq,
                   qvx::spblas::dia::diagonal_svout_seq<"1cd_nf">)
