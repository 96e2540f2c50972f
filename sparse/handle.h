// Making and destroying handles.
#pragma once

#include <initializer_list>

#include "common/memory.h"
#include "qvx/sparse_handle.h"
#include "spblas/formats.h"

namespace qvx::sparse {

constexpr bool transposes(std::uint32_t operation) {
  return operation == transposed || operation == conjugate_transposed;
}

// body(T()) for the type of the handle's values.
template <class I, class Body>
status with_type_of(const sparse_matrix_handle<I>& a, const Body& body) {
  switch (a.value_type) {
    case double_real:
      return body(double());
    case single_real:
      return body(float());
    case double_complex:
      return body(cdouble());
    case single_complex:
      return body(cfloat());
    default:
      return internal_error;
  }
}

template <class I>
const sparse_coo_block<I>& coordinates_of(const sparse_matrix_handle<I>& a) {
  return *static_cast<const sparse_coo_block<I>*>(a.arrays);
}
// Rows or block rows, and of a CSC matrix columns.
template <class I>
const sparse_bsr_block<I>& lines_of(const sparse_matrix_handle<I>& a) {
  return *static_cast<const sparse_bsr_block<I>*>(a.arrays);
}
template <class I>
I line_count(const sparse_matrix_handle<I>& a) {
  return a.format == csc ? a.cols : a.rows;
}
// Whether one array has all pointers: the end of each line is where the next begins.
template <class I>
bool has_shared_pointers(const sparse_matrix_handle<I>& a) {
  return lines_of(a).rows_end == lines_of(a).rows_start + 1;
}
// Whether the entries adjoin, too. They don't if a line ends before it begins.
template <class I>
bool lines_adjoin(const sparse_matrix_handle<I>& a) {
  return has_shared_pointers(a) &&
         !spblas::has_reversed_line(lines_of(a).rows_start, line_count(a));
}
// Rows in a line.
template <class I>
i64 line_size(const sparse_matrix_handle<I>& a) {
  return a.format == bsr ? lines_of(a).block_size : 1;
}

// The fields of a new handle.
template <class I>
sparse_matrix_handle<I> new_fields(std::uint32_t value_type, std::uint32_t format,
                                   std::uint32_t index_base, I rows, I cols) {
  return {.value_type = value_type,
          .format = format,
          .index_base = index_base,
          .rows = rows,
          .cols = cols};
}

// When memory for the arrays' block is refused, the result is a handle without arrays. The caller
// destroys it.
template <class I, class Block>
status create(const sparse_matrix_handle<I>& fields, const Block& arrays,
              sparse_matrix_handle<I>** result) {
  lasting<sparse_matrix_handle<I>> handle(1);
  if (!handle) return no_memory;
  handle[0] = fields;
  *result = handle.release();
  lasting<Block> block(1);
  if (!block) return no_memory;
  block[0] = arrays;
  (*result)->arrays = block.release();
  return success;
}

// Gives back those that aren't null.
inline void free_all(std::initializer_list<void*> blocks) {
  for (void* block : blocks)
    if (block) qvx_serv_free(block);
}

template <class I>
status destroy_coo_matrix(sparse_coo_block<I>* block, I owns_arrays) {
  if (!block) return not_initialized;
  if (owns_arrays) free_all({block->row_indx, block->col_indx, block->values});
  free_all({block});
  return success;
}

// Where a handle owns its arrays, rows_end is a part of rows_start.
template <class I>
status destroy_bsr_matrix(sparse_bsr_block<I>* block, I owns_arrays) {
  if (!block) return not_initialized;
  if (owns_arrays) free_all({block->rows_start, block->col_indx, block->values});
  free_all({block});
  return success;
}

template <class I>
status destroy_esb_matrix(sparse_esb_form<I>* form) {
  if (!form) return not_initialized;
  free_all({form->slice_ptr, form->col_indx, form->values, form});
  return success;
}

template <class I>
status destroy(sparse_matrix_handle<I>* a) {
  if (!a) return not_initialized;
  if (a->value_type > single_complex) return internal_error;
  if (a->format == coo)
    destroy_coo_matrix(static_cast<sparse_coo_block<I>*>(a->arrays), a->owns_arrays);
  else if (a->format <= bsr)
    destroy_bsr_matrix(static_cast<sparse_bsr_block<I>*>(a->arrays), a->owns_arrays);
  destroy_bsr_matrix(a->internal_block, I(1));
  destroy_esb_matrix(a->esb_form);
  free_all({a->mv_work[0], a->mv_work[1]});
  for (auto* solve : {a->upper_sv_data[0], a->upper_sv_data[1], a->lower_sv_data[0],
                      a->lower_sv_data[1], a->diag_sv_data, a->sm_data})
    if (solve)
      free_all({solve->first_arrays[0], solve->first_arrays[1], solve->middle_array,
                solve->last_arrays[0], solve->last_arrays[1], solve->last_arrays[2], solve});
  for (auto* pair : a->pair_data)
    if (pair) free_all({pair->arrays[0], pair->arrays[1], pair});
  free_all({a});
  return success;
}

// Makes a whole handle or nothing. It owns the arrays that are handed over, to which `block`
// refers.
template <class I, class Block, class... Arrays>
status create_whole(sparse_matrix_handle<I> fields, const Block& block,
                    sparse_matrix_handle<I>** result, Arrays&... arrays) {
  fields.owns_arrays = sizeof...(arrays) > 0;
  sparse_matrix_handle<I>* made = nullptr;
  const status answer = create(fields, block, &made);
  if (answer != success) {
    destroy(made);
    return answer;
  }
  (arrays.release(), ...);
  *result = made;
  return success;
}

}  // namespace qvx::sparse
