// Handles: created, destroyed, described by hints, their values and arrays.
#include <utility>

#include "sparse/copy.h"
#include "sparse/handle.h"
#include "sparse/names.h"

namespace qvx::sparse {
namespace {

template <class I>
bool is_valid(std::uint32_t index_base, I rows, I cols) {
  return index_base <= 1 && rows >= 0 && cols >= 0;
}

template <class T, class I>
status create_coo(sparse_matrix_handle<I>** handle, std::uint32_t index_base, I rows, I cols, I nnz,
                  I* row_indx, I* col_indx, T* values) {
  if (!is_valid(index_base, rows, cols) || nnz < 0) return invalid_value;
  auto fields = new_fields(type_of<T>, coo, index_base, rows, cols);
  fields.nnz = nnz;
  return create(fields, sparse_coo_block<I>{row_indx, col_indx, values}, handle);
}

template <format Format, class T, class I>
status create_lines(sparse_matrix_handle<I>** handle, std::uint32_t index_base, I rows, I cols,
                    I* start, I* end, I* indx, T* values) {
  if (!is_valid(index_base, rows, cols)) return invalid_value;
  return create(new_fields(type_of<T>, Format, index_base, rows, cols),
                sparse_csr_block<I>{0, 0, start, end, indx, values}, handle);
}

// Blocks count from 0 and lie by rows, or count from 1 and lie by columns. Any other layout is
// taken for one by columns.
template <class T, class I>
status create_bsr(sparse_matrix_handle<I>** handle, std::uint32_t index_base,
                  std::uint32_t block_layout, I rows, I cols, I block_size, I* rows_start,
                  I* rows_end, I* col_indx, T* values) {
  if (!is_valid(index_base, rows, cols)) return invalid_value;
  if (block_layout == (index_base == 0 ? by_columns : by_rows)) return not_supported;
  return create(new_fields(type_of<T>, bsr, index_base, rows, cols),
                sparse_bsr_block<I>{block_size, block_layout != by_rows, rows_start, rows_end,
                                    col_indx, values},
                handle);
}

template <class I>
status set_mv_hint(sparse_matrix_handle<I>* a, std::uint32_t operation,
                   const sparse_matrix_descr* descr, I calls) {
  if (!a) return not_initialized;
  a->mv_descr = *descr;
  a->mv_calls = calls;
  a->mv_operation = operation;
  return success;
}

template <class I>
status set_mm_hint(sparse_matrix_handle<I>* a, std::uint32_t operation,
                   const sparse_matrix_descr* descr, std::uint32_t layout, I size, I calls) {
  if (!a) return not_initialized;
  if (operation != plain || a->format != bsr) return not_supported;
  a->mm_descr = *descr;
  a->mm_calls = calls;
  a->mm_size = size;
  (layout == by_rows ? a->mm_layout_60 : a->mm_layout_other) = 1;
  return success;
}

// The fill mode counts for diagonal matrices too.
template <class I>
status set_sv_hint(sparse_matrix_handle<I>* a, std::uint32_t operation,
                   const sparse_matrix_descr* descr, I calls) {
  if (!a) return not_initialized;
  const bool as_stored = operation == plain;
  if (descr->type == diagonal) {
    a->diag_sv_descr = *descr;
    a->diag_sv_calls = calls;
  }
  if (descr->fill_mode == lower) {
    (as_stored ? a->lower_sv_descr : a->lower_sv_t_descr) = *descr;
    (as_stored ? a->lower_sv_calls : a->lower_sv_t_calls) = calls;
  } else if (descr->fill_mode == upper) {
    (as_stored ? a->upper_sv_descr : a->upper_sv_t_descr) = *descr;
    (as_stored ? a->upper_sv_calls : a->upper_sv_t_calls) = calls;
  }
  (as_stored ? a->sv_plain_expected : a->sv_transposed_expected) = 1;
  a->sv_operation = operation;
  return success;
}

template <class I>
status set_sm_hint(sparse_matrix_handle<I>* a, std::uint32_t, const sparse_matrix_descr* descr,
                   std::uint32_t layout, I, I calls) {
  if (!a) return not_initialized;
  if (descr->type != block_diagonal) return not_supported;
  a->sm_descr = *descr;
  a->sm_calls = calls;
  (layout == by_rows ? a->sm_layout_60 : a->sm_layout_other) = 1;
  return success;
}

template <class I>
status set_memory_hint(sparse_matrix_handle<I>* a, std::uint32_t hint) {
  if (!a) return not_initialized;
  if (hint != extra_memory_avoided && hint != extra_memory_allowed) return invalid_value;
  a->memory_hint = hint;
  return success;
}

template <class I>
status set_verbose_mode(I) {
  return not_supported;
}

// The first of equal entries is overwritten. None is added.
template <class T, class I>
status set_value(sparse_matrix_handle<I>* a, I row, I col, T value) {
  if (!a) return not_initialized;
  if (a->format > bsr) return invalid_value;
  if (!a->arrays) return internal_error;
  if (a->format == coo) {
    const auto& entries = coordinates_of(*a);
    for (I k = 0; k < a->nnz; k++)
      if (entries.row_indx[k] == row && entries.col_indx[k] == col) {
        static_cast<T*>(entries.values)[k] = value;
        return success;
      }
    return invalid_value;
  }

  const auto& lines = lines_of(*a);
  const i64 base = a->index_base, size = line_size(*a);
  i64 i = row - base, j = col - base;
  if (a->format == csc) std::swap(i, j);
  if (i < 0 || j < 0 || i >= line_count(*a) * size) return invalid_value;
  if (a->format == bsr && j >= a->cols * size) return invalid_value;
  const i64 line = i / size;
  for (i64 k = lines.rows_start[line] - base; k < lines.rows_end[line] - base; k++)
    if (lines.col_indx[k] - base == j / size) {
      i64 down = i % size, right = j % size;
      if (a->format == bsr && lines.block_layout) std::swap(down, right);
      static_cast<T*>(lines.values)[(k * size + down) * size + right] = value;
      return success;
    }
  return invalid_value;
}

template <format Format, class T, class I>
status export_lines(const sparse_matrix_handle<I>* a, std::uint32_t* index_base, I* rows, I* cols,
                    I** rows_start, I** rows_end, I** col_indx, T** values) {
  if (!a) return not_initialized;
  if (a->format != Format) return invalid_value;
  if (!a->arrays) return internal_error;
  const auto& lines = lines_of(*a);
  *index_base = a->index_base;
  *rows = a->rows;
  *cols = a->cols;
  *rows_start = lines.rows_start;
  *rows_end = lines.rows_end;
  *col_indx = lines.col_indx;
  *values = static_cast<T*>(lines.values);
  return success;
}

template <class T, class I>
status export_bsr(const sparse_matrix_handle<I>* a, std::uint32_t* index_base,
                  std::uint32_t* block_layout, I* rows, I* cols, I* block_size, I** rows_start,
                  I** rows_end, I** col_indx, T** values) {
  const status answer =
      export_lines<bsr>(a, index_base, rows, cols, rows_start, rows_end, col_indx, values);
  if (answer != success) return answer;
  *block_layout = lines_of(*a).block_layout == 0 ? by_rows : by_columns;
  *block_size = lines_of(*a).block_size;
  return success;
}

// Under the names of the exports.
template <class T, class I>
constexpr auto& create_csr = create_lines<csr, T, I>;
template <class T, class I>
constexpr auto& create_csc = create_lines<csc, T, I>;
template <class T, class I>
constexpr auto& export_csr = export_lines<csr, T, I>;

}  // namespace

QVX_HANDLE_TYPES(create_coo)
QVX_HANDLE_TYPES(create_csr)
QVX_HANDLE_TYPES(create_csc)
QVX_HANDLE_TYPES(create_bsr)
QVX_HANDLE(destroy)
QVX_HANDLE(destroy_bsr_matrix)
QVX_HANDLE(destroy_esb_matrix)
QVX_HANDLE(copy)
QVX_HANDLE(set_mv_hint)
QVX_HANDLE(set_mm_hint)
QVX_HANDLE(set_sv_hint)
QVX_HANDLE(set_sm_hint)
QVX_HANDLE(set_memory_hint)
QVX_HANDLE(set_verbose_mode)
QVX_HANDLE_TYPES(set_value)
QVX_HANDLE_TYPES(export_csr)
QVX_HANDLE_TYPES(export_bsr)

}  // namespace qvx::sparse
