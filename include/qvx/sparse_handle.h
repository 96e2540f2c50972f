// The record behind every handle of a sparse matrix, and what hangs from it. The core fills the
// slots below `arrays` from the hints that it gets; whatever they hold goes with the handle.
//
// I is the integer of the handle's routines: 32 bits in those named _i4, 64 bits in those named
// _i8.
#pragma once

#include <cstddef>
#include <cstdint>

#include "qvx/complex.h"

namespace qvx {

namespace sparse {

enum status : std::uint32_t {
  success = 0,
  not_initialized = 1,
  no_memory = 2,
  invalid_value = 3,
  internal_error = 5,
  not_supported = 6,
};

// Codes of the handle's fields and of the routines' arguments.
enum value_type : std::uint32_t { double_real, single_real, double_complex, single_complex };
template <class T>
inline constexpr value_type type_of = double_real;
template <>
inline constexpr value_type type_of<float> = single_real;
template <>
inline constexpr value_type type_of<cdouble> = double_complex;
template <>
inline constexpr value_type type_of<cfloat> = single_complex;

enum format : std::uint32_t { coo, csr, csc, bsr };
enum operation : std::uint32_t { plain = 10, transposed = 11, conjugate_transposed = 12 };
enum layout : std::uint32_t { by_rows = 60, by_columns = 61 };
enum memory_hint : std::uint32_t { extra_memory_avoided = 80, extra_memory_allowed = 81 };
enum matrix_type : std::uint32_t {
  general = 20,
  triangular = 23,
  diagonal = 24,
  block_triangular = 25,
  block_diagonal = 26,
};
enum fill_mode : std::uint32_t { lower = 40, upper = 41 };
enum diagonal_type : std::uint32_t { stored_diagonal = 50, unit_diagonal = 51 };

}  // namespace sparse

// What a matrix is taken for in one operation.
struct sparse_matrix_descr {
  std::uint32_t type, fill_mode, diag;
};

// The arrays of a handle. Row i holds the entries rows_start[i] to rows_end[i] - 1; pointers and
// indices count from the handle's base. When rows_end is rows_start + 1, one array of rows + 1
// pointers serves as both. A CSC matrix has its columns in place of rows.
template <class I>
struct sparse_bsr_block {
  I block_size;    // of BSR matrices only, like the layout
  I block_layout;  // 0: the values of a block lie by rows, else by columns
  I* rows_start;
  I* rows_end;
  I* col_indx;
  void* values;
};
template <class I>
using sparse_csr_block = sparse_bsr_block<I>;

template <class I>
struct sparse_coo_block {
  I* row_indx;
  I* col_indx;
  void* values;
};

// Slices of `slice_height` rows, each stored column by column.
template <class I>
struct sparse_esb_form {
  I slice_height, slice_count;
  I* slice_ptr;
  I* col_indx;
  void* values;
};

// The core's analysis of a triangular solve. Only the six arrays mean something here.
template <class I>
struct sparse_trsv_record {
  I first_words;
  void* first_arrays[2];
  I middle_words[3];
  void* middle_array;
  I last_words;
  void* last_arrays[3];
};

// LU factors of the diagonal blocks by number of the block row, in LAPACK's form.
template <class T>
struct sparse_diag_factors {
  const T* diag_lu;
  const std::int64_t* diag_ipiv;
};

struct sparse_array_pair {
  void* arrays[2];
};

// The fields' values are those of a new handle.
template <class I>
struct sparse_matrix_handle {
  std::uint32_t value_type = 0, format = 0, index_base = 0;
  std::uint32_t memory_hint = sparse::extra_memory_allowed;
  I owns_arrays = 0;
  I rows = 0, cols = 0;    // of a BSR matrix in blocks
  I nnz = -1;              // known of COO matrices only
  void* arrays = nullptr;  // a sparse_coo_block or a sparse_bsr_block
  sparse_esb_form<I>* esb_form = nullptr;
  sparse_bsr_block<I>* internal_block = nullptr;

  // Hints: a description, the number of calls to expect, what the core made of them.
  sparse_matrix_descr mv_descr = {sparse::general, 0, 0};
  I mv_calls = -1;
  void* mv_work[2] = {};

  sparse_matrix_descr mm_descr = {sparse::general, sparse::lower, sparse::stored_diagonal};
  I mm_calls = -1, mm_size = -1;
  I mm_layout_60 = 0, mm_layout_other = 0;
  void* mm_data = nullptr;  // isn't released with the handle

  sparse_matrix_descr diag_sv_descr = {sparse::diagonal, 0, 0};
  sparse_trsv_record<I>* diag_sv_data = nullptr;
  I diag_sv_calls = -1;

  // Solves with a triangle, as it is stored and transposed.
  sparse_matrix_descr upper_sv_descr = {sparse::general, sparse::upper, sparse::stored_diagonal};
  sparse_matrix_descr upper_sv_t_descr = {sparse::general, sparse::upper, sparse::stored_diagonal};
  I upper_sv_calls = -1, upper_sv_t_calls = -1;
  sparse_trsv_record<I>* upper_sv_data[2] = {};
  sparse_matrix_descr lower_sv_descr = {sparse::general, sparse::lower, sparse::stored_diagonal};
  sparse_matrix_descr lower_sv_t_descr = {sparse::general, sparse::lower, sparse::stored_diagonal};
  I lower_sv_calls = -1, lower_sv_t_calls = -1;
  sparse_trsv_record<I>* lower_sv_data[2] = {};

  sparse_matrix_descr sm_descr = {sparse::general, sparse::upper, sparse::stored_diagonal};
  I sm_calls = -1;
  sparse_trsv_record<I>* sm_data = nullptr;
  I sm_layout_60 = 0, sm_layout_other = 0;
  sparse_array_pair* pair_data[3] = {};

  std::uint32_t mv_operation = sparse::plain, sv_operation = sparse::plain;
  I sv_transposed_expected = 0, sv_plain_expected = 1;
};

// The core has the same records.
static_assert(sizeof(sparse_matrix_handle<std::int32_t>) == 328);
static_assert(sizeof(sparse_matrix_handle<std::int64_t>) == 408);
static_assert(offsetof(sparse_matrix_handle<std::int32_t>, arrays) == 32);
static_assert(offsetof(sparse_matrix_handle<std::int64_t>, arrays) == 48);
static_assert(sizeof(sparse_trsv_record<std::int32_t>) == 80);
static_assert(sizeof(sparse_trsv_record<std::int64_t>) == 88);

}  // namespace qvx
