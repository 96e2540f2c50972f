// The types of the exported routines for handles of sparse matrices. Their names are
//
//   qvx_sparse_ [precision _] routine _i4_tq9    with 32-bit integers
//                                     _i8_tq9    with 64-bit integers
//
// Scalars come by value, but double complex ones and descriptions by address. A void* that has no
// name is never read.
#pragma once

#include <type_traits>

#include "qvx/complex.h"
#include "qvx/sparse_handle.h"

namespace qvx::signature::sparse {

using qvx::sparse::status;

// How a scalar travels.
template <class T>
using scalar = std::conditional_t<std::is_same_v<T, cdouble>, const cdouble*, T>;

// A new handle refers to the caller's arrays. Those of create_csc are cols_start, cols_end,
// row_indx, values.
template <class T, class I>
using create_coo = status(sparse_matrix_handle<I>** handle, std::uint32_t index_base, I rows,
                          I cols, I nnz, I* row_indx, I* col_indx, T* values);
template <class T, class I>
using create_csr = status(sparse_matrix_handle<I>** handle, std::uint32_t index_base, I rows,
                          I cols, I* rows_start, I* rows_end, I* col_indx, T* values);
template <class T, class I>
using create_csc = create_csr<T, I>;
template <class T, class I>
using create_bsr = status(sparse_matrix_handle<I>** handle, std::uint32_t index_base,
                          std::uint32_t block_layout, I rows, I cols, I block_size, I* rows_start,
                          I* rows_end, I* col_indx, T* values);

template <class I>
using destroy = status(sparse_matrix_handle<I>* handle);
template <class I>
using destroy_bsr_matrix = status(sparse_bsr_block<I>* block, I owns_arrays);
template <class I>
using destroy_esb_matrix = status(sparse_esb_form<I>* form);

template <class I>
using set_mv_hint = status(sparse_matrix_handle<I>* handle, std::uint32_t operation,
                           const sparse_matrix_descr* descr, I calls);
template <class I>
using set_sv_hint = set_mv_hint<I>;
template <class I>
using set_mm_hint = status(sparse_matrix_handle<I>* handle, std::uint32_t operation,
                           const sparse_matrix_descr* descr, std::uint32_t layout, I size, I calls);
template <class I>
using set_sm_hint = set_mm_hint<I>;
template <class I>
using set_memory_hint = status(sparse_matrix_handle<I>* handle, std::uint32_t hint);
template <class I>
using set_verbose_mode = status(I);

// Overwrites a stored entry. Row and column count from the handle's base.
template <class T, class I>
using set_value = status(sparse_matrix_handle<I>* handle, I row, I col, scalar<T> value);

// The handle's own arrays.
template <class T, class I>
using export_csr = status(const sparse_matrix_handle<I>* handle, std::uint32_t* index_base, I* rows,
                          I* cols, I** rows_start, I** rows_end, I** col_indx, T** values);
template <class T, class I>
using export_bsr = status(const sparse_matrix_handle<I>* handle, std::uint32_t* index_base,
                          std::uint32_t* block_layout, I* rows, I* cols, I* block_size,
                          I** rows_start, I** rows_end, I** col_indx, T** values);
// op(A) as three CSR arrays; unless they are borrowed, they are the caller's.
template <class T, class I>
using export_csr_data = status(const sparse_matrix_handle<I>* handle, std::uint32_t operation,
                               I* rows, I* cols, I** row_ptr, I** col_indx, T** values,
                               I* borrowed);

// New handles: a copy, op(A) in another format.
template <class I>
using copy = status(const sparse_matrix_handle<I>* source, const sparse_matrix_descr*,
                    sparse_matrix_handle<I>** result);
template <class I>
using convert_csr = status(const sparse_matrix_handle<I>* source, std::uint32_t operation,
                           sparse_matrix_handle<I>** result);
template <class I>
using convert_bsr = status(const sparse_matrix_handle<I>* source, I block_size,
                           std::uint32_t block_layout, std::uint32_t operation,
                           sparse_matrix_handle<I>** result);

// C := op(A)*B, as a new handle or a dense matrix.
template <class I>
using spmm = status(std::uint32_t operation, const sparse_matrix_handle<I>* a,
                    const sparse_matrix_handle<I>* b, sparse_matrix_handle<I>** c);
template <class T, class I>
using spmmd = status(std::uint32_t operation, const sparse_matrix_handle<I>* a,
                     const sparse_matrix_handle<I>* b, std::uint32_t layout, T* c, I ldc);

// One row or block row of the dense A*B. Of A only the row is given, B and C are whole.
template <class T, class I>
using csr_spmmd_ker = status(const void*, I row_nnz, I row, I a_base, const I* a_cols,
                             const T* a_values, I n_cols, I b_base, const T* b_values,
                             const I* b_rows_start, const I* b_rows_end, const I* b_cols, T* c,
                             std::uint32_t layout, I ldc);
// bsr_spmmd_row_major_ker, bsr_spmmd_column_major_ker. Layouts of blocks: 0 by rows.
template <class T, class I>
using bsr_spmmd_ker = status(const void*, I row_nnzb, I block_row, I a_base, I block_size,
                             I a_layout, const I* a_cols, const T* a_values, I block_cols, I b_base,
                             I b_layout, const T* b_values, const I* b_rows_start,
                             const I* b_rows_end, const I* b_cols, T* c, I ldc);

// C := alpha*A*B + beta*C for a range of block rows; B and C are dense.
template <class T, class I>
using compute_bsrgemm_rows = status(I block_row_begin, I block_row_end, const void*, I cols,
                                    I block_size, I a_layout, const I* a_row_ptr, const I* a_cols,
                                    const T* a_values, scalar<T> alpha, I dense_layout, const T* b,
                                    I ldb, scalar<T> beta, T* c, I ldc, I a_base);
// The same in other words: Y := alpha*A*X + beta*Y. Layouts: 0 by rows, 1 by columns; there the
// leading dimension is ld_blocks * block_size.
template <class T, class I>
using bsr_col_row_gemv_ker = status(I start, I end, I ld_blocks, I base, I nrhs, I block_size,
                                    scalar<T> beta, scalar<T> alpha, T* y, const T* x,
                                    const T* values, const I* row_ptr, const I* col_ind,
                                    I block_layout, I dense_layout);

// One row of the sparse A*B. The map has an element for each column and is zero between calls.
template <class T, class I>
using csrmultcsr_notr_row = void(I* position_map, I row_index, const void*, const void*, I a_base,
                                 const T* a_values, const I* a_cols, const I* a_rows_start,
                                 const I* a_rows_end, I b_base, const T* b_values, const I* b_cols,
                                 const I* b_rows_start, const I* b_rows_end, I c_base, T* c_values,
                                 I* c_cols, const I* c_rows_start);

// One row of alpha*A + B, whose entries are `entry_size` values each: of sorted rows, and of rows
// in any order with the help of a map as above.
template <class T, class I>
using add_ker1 = void(I entry_size, I num_cols, I a_base, I b_base, const I* a_row_ptr,
                      const I* a_cols, const T* a_values, const I* b_row_ptr, const I* b_cols,
                      const T* b_values, const void*, I* c_cols, T* c_values, scalar<T> alpha);
template <class T, class I>
using add_ker2 = void(I entry_size, const void*, I a_base, I b_base, I* position_map,
                      const I* a_row_ptr, const I* a_cols, const T* a_values, const I* b_row_ptr,
                      const I* b_cols, const T* b_values, const I* c_row_start, I* c_cols,
                      T* c_values, scalar<T> alpha);

// Square blocks: C := op(A)*op(B), with C added for block_mult_add; a copy that is transposed.
template <class T, class I>
using block_mult = void(I block_size, I a_transposed, const T* a, I b_transposed, const T* b, T* c);
template <class T, class I>
using copy_blocks_0t = void(I block_size, const T* source, T* destination);

// Products with a vector, for the rows or block rows from row_begin on, row_end excluded.
// block_mv_a, which has no description, and triangular_mv_a, triangular_block_mv_a:
//   y := alpha*op(A)*x + beta*y
// block_symv_a, triangular_block_trans_mv_a, triangular_block_conj_trans_mv_a: += to all of y; beta
// isn't read. Each stands with _rowmajor and _colmajor.
template <class T, class I>
using block_mv = void(I row_begin, I row_end, I block_size, I base, scalar<T> beta, scalar<T> alpha,
                      T* y, const T* x, const T* values, const I* row_ptr, const I* col_ind);
template <class T, class I>
using described_block_mv = void(I row_begin, I row_end, I block_size, I base, scalar<T> beta,
                                scalar<T> alpha, T* y, const T* x, const T* values,
                                const I* row_ptr, const I* col_ind,
                                const sparse_matrix_descr* descr);
// Values and columns begin with the slice; columns index x as they are stored.
template <class T, class I>
using csr_gemv_ker = void(I row_begin, I row_end, I base, scalar<T> beta, scalar<T> alpha, T* y,
                          const T* x, const T* values, const I* row_ptr, const I* col_ind);
// y := beta*y + outputs[0] + outputs[1] + ... for a range of elements.
template <class T, class I>
using gather_sym_part = void(const void*, I outputs_count, I elem_begin, I elem_end,
                             const T* const* outputs, T* y, scalar<T> beta);
// xESB_SpMV; without the height for xESB_SpMV_4 and xESB_SpMV_8.
template <class T, class I>
using esb_spmv = void(I slice_height, I first_slice, I end_slice, I rows, I slice_count,
                      const T* values, const I* col_indx, const I* slices_start,
                      const I* slices_end, const T* x, T* y, I base, scalar<T> alpha,
                      scalar<T> beta);
template <class T, class I>
using esb_spmv_fixed = void(I first_slice, I end_slice, I rows, I slice_count, const T* values,
                            const I* col_indx, const I* slices_start, const I* slices_end,
                            const T* x, T* y, I base, scalar<T> alpha, scalar<T> beta);

// Solves, a row or block row a call. The two bounds of the rows change places: the ends of a lower
// triangle (ntl) come second, the starts of an upper one (ntu).
template <class T, class I>
using csr_nt_sv_ker = status(I unit_diag, I pos, scalar<T> alpha, const T* values,
                             const I* col_indx, const I* far_bound, const I* row_order,
                             const I* diagonal_bound, const T* x, T* y, I index_base);
template <class T, class I>
using bsr_nt_sv_ker = status(I unit_diag, I pos, I block_size, I block_layout, scalar<T> alpha,
                             const T* values, const I* col_indx, const I* far_bound,
                             const I* row_order, const I* diagonal_bound, const T* x, T* y,
                             I index_base, const sparse_diag_factors<T>* diag_factors,
                             std::uint32_t matrix_type, I lu_trans);
// csr_ntd_sv_ker, csr_ctd_sv_ker
template <class T, class I>
using csr_diagonal_sv_ker = status(I unit_diag, I row, scalar<T> alpha, const T* values,
                                   const I* col_indx, const void*, const I* diag_pos, const T* x,
                                   T* y, I index_base);
template <class T, class I>
using bsr_ntd_sv_ker = status(char trans_char, I block_row, I block_size, scalar<T> alpha,
                              const void*, const T* x, T* y,
                              const sparse_diag_factors<T>* diag_factors);
template <class T, class I>
using bsr_ntd_sm_ker = status(I block_row, I num_block_rows, I block_size,
                              std::uint32_t dense_layout, I nrhs, scalar<T> alpha, const T* x, T* y,
                              const sparse_diag_factors<T>* diag_factors);
// The whole system.
template <class T, class I>
using bsr_nt_sv_noopt = status(I num_block_rows, I block_size, I block_layout, scalar<T> alpha,
                               const T* values, const I* col_indx, const I* rows_start,
                               const I* rows_end, const T* x, T* y, std::uint32_t diag_type,
                               I index_base, char fill_char);

}  // namespace qvx::signature::sparse
