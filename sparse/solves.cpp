// Solves with the triangle or the diagonal of the matrix behind a handle. The core chooses the
// order of the rows and calls most kernels once for each. The right-hand side and the solution may
// be one array.
#include "common/letters.h"
#include "common/memory.h"
#include "common/pivot.h"
#include "sparse/lu.h"
#include "sparse/names.h"
#include "spblas/csr/gather.h"

namespace qvx::sparse {
namespace {

using spblas::dense_operands;
using spblas::diagonals;
using spblas::role;

template <class T>
void set_multiple(T alpha, const T* x, i64 count, T* y) {
  for (i64 i = 0; i < count; i++) y[i] = alpha * x[i];
}

// The positions of a row's entries or blocks. That on the diagonal stands apart, if there is one:
// last in a lower triangle, first in an upper one. It is looked for nowhere else.
struct row_places {
  i64 begin, end, diagonal = -1;

  template <class I>
  row_places(bool lower, const I* rows_start, const I* rows_end, const I* col_indx, I row, I base)
      : begin(rows_start[row] - base), end(rows_end[row] - base) {
    const i64 place = lower ? end - 1 : begin;
    if (begin >= end || col_indx[place] != row + base) return;
    diagonal = place;
    lower ? end-- : begin++;
  }
};

template <class T>
lu_factors<T> factors_of(const sparse_diag_factors<T>& all, i64 row, i64 order) {
  return {all.diag_lu + row * order * order, all.diag_ipiv + row * order, order};
}

// y := (alpha*x - sum) / d, without a way through memory: the next row waits for it.
template <class T>
void finish_row(T alpha, const T* x, pack<T> sum, bool unit, T d, T* y) {
  const pack<T> rest = factor<T>(alpha) * load<1>(x) - sum;
  store<1>(y, unit ? rest : pivot<T>(d).divide(rest, 1));
}

template <bool Lower>
struct triangle {
  // A row's two bounds change places with the triangle: the one at the diagonal comes second.
  template <class T, class I>
  static status solve_row(I unit_diag, I pos, T alpha, const T* values, const I* col_indx,
                          const I* far_bound, const I* row_order, const I* diagonal_bound,
                          const T* x, T* y, I index_base) {
    const I row = row_order[pos];
    const row_places at(Lower, Lower ? far_bound : diagonal_bound,
                        Lower ? diagonal_bound : far_bound, col_indx, row, index_base);
    const I begin = 0, end = I(std::max<i64>(at.end - at.begin, 0));
    const spblas::csr_rows<T, I> entries(values + at.begin, col_indx + at.begin, &begin, &end, 0);
    const auto sum = spblas::csr::sum_row<diagonals{}>(entries, 0, y - index_base);
    finish_row(alpha, x + row, total(false, sum), unit_diag != 0,
               at.diagonal < 0 ? T(0) : values[at.diagonal], y + row);
    return success;
  }

  // A block row. Some types of matrices have factors of their diagonal blocks; of the others'
  // blocks the triangle counts.
  template <class T, class I>
  static status solve_block_row(I unit_diag, I pos, I block_size, I block_layout, T alpha,
                                const T* values, const I* col_indx, const I* far_bound,
                                const I* row_order, const I* diagonal_bound, const T* x, T* y,
                                I index_base, const sparse_diag_factors<T>* diag_factors,
                                std::uint32_t matrix_type, I lu_trans) {
    const i64 order = block_size;
    const I row = row_order[pos];
    const row_places at(Lower, Lower ? far_bound : diagonal_bound,
                        Lower ? diagonal_bound : far_bound, col_indx, row, index_base);
    T* const own = y + row * order;
    set_multiple(alpha, x + row * order, order, own);
    const I begin = I(at.begin), end = I(at.end);
    const spblas::block_rows<T, I> a{values,     col_indx,          &begin, &end, 0,
                                     index_base, block_layout == 0, order};
    add_products(a, 0, 1, {{}, role::negative}, T(1), dense_operands<T>{y, 1, own, 1, 1});

    const dense_operands<T> solution{own, 1, own, 1, 1};
    if (at.diagonal < 0) {
      using R = real_of<T>;
      R* const parts = reinterpret_cast<R*>(own);
      for (std::size_t i = 0; !unit_diag && i < order * sizeof(T) / sizeof(R); i++)
        parts[i] /= R(0);
    } else if (matrix_type != block_triangular && matrix_type != block_diagonal) {
      solve_triangle(a.block(at.diagonal), order, Lower, unit_diag != 0, solution);
    } else if (!unit_diag) {
      factors_of(*diag_factors, row, order).solve((block_layout == 0) != (lu_trans != 0), solution);
    }
    return success;
  }
};

// One row of a diagonal matrix. `diag_pos` says where its entry should be.
template <bool Conjugate, class T, class I>
status solve_diagonal_row(I unit_diag, I row, T alpha, const T* values, const I* col_indx,
                          const I* diag_pos, const T* x, T* y, I index_base) {
  const i64 at = diag_pos[row] - index_base;
  const T d = col_indx[at] == row + index_base ? values[at] : T(0);
  finish_row(alpha, x + row, pack<T>(), unit_diag != 0, conj<Conjugate>(d), y + row);
  return success;
}
template <class T, class I>
status csr_ntd_sv_ker(I unit_diag, I row, T alpha, const T* values, const I* col_indx, const void*,
                      const I* diag_pos, const T* x, T* y, I index_base) {
  return solve_diagonal_row<false>(unit_diag, row, alpha, values, col_indx, diag_pos, x, y,
                                   index_base);
}
template <class T, class I>
status csr_ctd_sv_ker(I unit_diag, I row, T alpha, const T* values, const I* col_indx, const void*,
                      const I* diag_pos, const T* x, T* y, I index_base) {
  return solve_diagonal_row<true>(unit_diag, row, alpha, values, col_indx, diag_pos, x, y,
                                  index_base);
}

// One block row of a block-diagonal matrix, from its factors: for a vector, and for the columns of
// a dense matrix.
template <class T, class I>
status bsr_ntd_sv_ker(char trans_char, I block_row, I block_size, T alpha, const void*, const T* x,
                      T* y, const sparse_diag_factors<T>* diag_factors) {
  const i64 order = block_size;
  T* const own = y + block_row * order;
  set_multiple(alpha, x + block_row * order, order, own);
  // The conjugate transpose does to conjugated numbers what the transpose does.
  const bool conjugated = is_letter(&trans_char, 'C');
  const auto conjugate = [&] {
    for (i64 i = 0; conjugated && i < order; i++) own[i] = conj(own[i]);
  };
  conjugate();
  factors_of(*diag_factors, block_row, order)
      .solve(conjugated || is_letter(&trans_char, 'T'), {own, 1, own, 1, 1});
  conjugate();
  return success;
}
template <class T, class I>
status bsr_ntd_sm_ker(I block_row, I num_block_rows, I block_size, std::uint32_t dense_layout,
                      I nrhs, T alpha, const T* x, T* y,
                      const sparse_diag_factors<T>* diag_factors) {
  const i64 order = block_size, first = block_row * order;
  const auto factors = factors_of(*diag_factors, block_row, order);
  if (dense_layout == by_rows) {
    T* const own = y + first * nrhs;
    set_multiple(alpha, x + first * nrhs, order * nrhs, own);
    factors.solve(false, {own, nrhs, own, nrhs, nrhs});
    return success;
  }
  for (i64 j = 0; j < nrhs; j++) {
    const i64 at = first + j * num_block_rows * order;
    set_multiple(alpha, x + at, order, y + at);
    factors.solve(false, {y + at, 1, y + at, 1, 1});
  }
  return success;
}

// The whole block triangle of a matrix that hasn't been analysed: its diagonal blocks are
// factorised on the way. One that isn't stored is the identity, of several the last one counts. A
// letter other than L and U leaves only these.
template <class T, class I>
status bsr_nt_sv_noopt(I num_block_rows, I block_size, I block_layout, T alpha, const T* values,
                       const I* col_indx, const I* rows_start, const I* rows_end, const T* x, T* y,
                       std::uint32_t diag_type, I index_base, char fill_char) {
  const i64 rows = num_block_rows, order = block_size;
  const lasting<T> block(elements(order, order));
  const lasting<i64> pivots(order);
  if (!block || !pivots) return no_memory;
  const spblas::block_rows<T, I> a{values,     col_indx,   rows_start,        rows_end,
                                   index_base, index_base, block_layout == 0, order};
  const diagonals beside = diagonals::triangle(fill_char == 'L', false);
  for (i64 step = 0; step < rows; step++) {
    const i64 row = fill_char == 'U' ? rows - 1 - step : step;
    T* const own = y + row * order;
    set_multiple(alpha, x + row * order, order, own);
    if (fill_char == 'L' || fill_char == 'U')
      add_products(a, row, row + 1, {beside, role::negative}, T(1),
                   dense_operands<T>{y, 1, y, 1, 1});

    i64 diagonal = a.end(row) - 1;
    while (diagonal >= a.begin(row) && a.column(diagonal) != row) diagonal--;
    if (diagonal < a.begin(row) || diag_type == unit_diagonal) continue;
    std::copy_n(a.block(diagonal).data, order * order, block.get());
    factorise(block.get(), order, pivots.get());
    lu_factors<T>{block.get(), pivots.get(), order}.solve(a.by_rows, {own, 1, own, 1, 1});
  }
  return success;
}

}  // namespace

QVX_HANDLE_TYPED(csr_ntl_sv_ker, csr_nt_sv_ker, triangle<true>::solve_row)
QVX_HANDLE_TYPED(csr_ntu_sv_ker, csr_nt_sv_ker, triangle<false>::solve_row)
QVX_HANDLE_TYPED(csr_ntd_sv_ker, csr_diagonal_sv_ker, csr_ntd_sv_ker)
QVX_HANDLE_TYPE(c, qvx::cfloat, csr_ctd_sv_ker, csr_diagonal_sv_ker, csr_ctd_sv_ker)
QVX_HANDLE_TYPE(z, qvx::cdouble, csr_ctd_sv_ker, csr_diagonal_sv_ker, csr_ctd_sv_ker)
QVX_HANDLE_TYPED(bsr_ntl_sv_ker, bsr_nt_sv_ker, triangle<true>::solve_block_row)
QVX_HANDLE_TYPED(bsr_ntu_sv_ker, bsr_nt_sv_ker, triangle<false>::solve_block_row)
QVX_HANDLE_TYPES(bsr_ntd_sv_ker)
QVX_HANDLE_TYPES(bsr_ntd_sm_ker)
QVX_HANDLE_TYPES(bsr_nt_sv_noopt)

}  // namespace qvx::sparse
