// BSR matrices times dense ones, for some block rows.
#include "sparse/names.h"
#include "spblas/blocks/row_copies.h"
#include "spblas/vectors.h"

namespace qvx::sparse {
namespace {

// C := alpha*A*B + beta*C for the block rows from `first` on, `end` excluded. B and C have one
// layout.
template <class T, class I>
status multiply_block_rows(spblas::block_rows<T, I> a, i64 first, i64 end, T alpha, T beta,
                           bool by_columns, spblas::dense_operands<T> to) {
  const i64 count = end - first, rows = count * a.order;
  if (count < 1 || a.order < 1 || to.columns < 1) return success;
  a.row_begin += first;
  a.row_end += first;
  to.c += first * a.order * (by_columns ? 1 : to.ldc);
  for (i64 line = 0; line < (by_columns ? to.columns : rows); line++)
    spblas::scale(by_columns ? rows : to.columns, beta, to.c + line * to.ldc);
  const auto add = [&](i64, i64, const spblas::dense_operands<T>& lines) {
    add_products(a, 0, count, {{}, spblas::role::value}, alpha, lines);
  };
  if (!by_columns) {
    add(0, rows, to);
    return success;
  }
  spblas::touched_rows touched{.c = {0, rows}};
  if (to.columns > 3) {
    touched.b = a.find_columns(count).times(a.order);
    touched.steps = a.count_steps(count) * a.order * a.order;
  }
  with_row_copies(to, touched, rows, add);
  return success;
}

template <class T, class I>
status compute_bsrgemm_rows(I block_row_begin, I block_row_end, const void*, I cols, I block_size,
                            I a_layout, const I* a_row_ptr, const I* a_cols, const T* a_values,
                            T alpha, I dense_layout, const T* b, I ldb, T beta, T* c, I ldc,
                            I a_base) {
  return multiply_block_rows<T, I>(
      {a_values, a_cols, a_row_ptr, a_row_ptr + 1, a_base, a_base, a_layout == 0, block_size},
      block_row_begin, block_row_end, alpha, beta, dense_layout != 0, {b, ldb, c, ldc, cols});
}

template <class T, class I>
status bsr_col_row_gemv_ker(I start, I end, I ld_blocks, I base, I nrhs, I block_size, T beta,
                            T alpha, T* y, const T* x, const T* values, const I* row_ptr,
                            const I* col_ind, I block_layout, I dense_layout) {
  const i64 ld = dense_layout ? i64(ld_blocks) * block_size : nrhs;
  return multiply_block_rows<T, I>(
      {values, col_ind, row_ptr, row_ptr + 1, base, base, block_layout == 0, block_size}, start,
      end, alpha, beta, dense_layout != 0, {x, ld, y, ld, nrhs});
}

}  // namespace

QVX_HANDLE_TYPES(compute_bsrgemm_rows)
QVX_HANDLE_TYPES(bsr_col_row_gemv_ker)

}  // namespace qvx::sparse
