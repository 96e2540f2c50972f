// Handles with copies of another one's arrays.
#pragma once

#include <algorithm>
#include <cstddef>

#include "sparse/handle.h"

namespace qvx::sparse {

template <class X>
lasting<X> duplicate(const X* from, i64 count) {
  lasting<X> to(count);
  if (to) std::copy_n(from, count, to.get());
  return to;
}

// Entries lie up to the largest end of a row that has some; rows may come in any order, with gaps
// between them. The gaps are copied too.
template <class I>
i64 stretch(const sparse_matrix_handle<I>& a) {
  const auto& lines = lines_of(a);
  const I* const pointers = lines.rows_start;
  const i64 count = line_count(a), base = a.index_base;
  if (lines_adjoin(a)) return pointers[0] < pointers[count] ? pointers[count] - base : 0;
  i64 end = base;
  for (i64 i = 0; i < count; i++)
    if (lines.rows_start[i] < lines.rows_end[i]) end = std::max<i64>(end, lines.rows_end[i]);
  return end - base;
}

// Two arrays of pointers become the halves of one, so that there are three arrays to free.
template <class I>
status copy(const sparse_matrix_handle<I>* source, const sparse_matrix_descr*,
            sparse_matrix_handle<I>** result) {
  constexpr i64 bytes[] = {8, 4, 16, 8};
  if (!source) return not_initialized;
  if (source->value_type > single_complex) return internal_error;
  if (!source->arrays) return not_initialized;
  const sparse_matrix_handle<I> fields{.value_type = source->value_type,
                                       .format = source->format,
                                       .index_base = source->index_base,
                                       .memory_hint = source->memory_hint,
                                       .rows = source->rows,
                                       .cols = source->cols,
                                       .nnz = source->nnz,
                                       .mv_descr = source->mv_descr};
  const auto copy_values = [&](const void* from, i64 count) {
    return duplicate(static_cast<const std::byte*>(from), count * bytes[source->value_type]);
  };

  if (source->format == coo) {
    const auto& from = coordinates_of(*source);
    auto rows = duplicate(from.row_indx, source->nnz);
    auto columns = duplicate(from.col_indx, source->nnz);
    auto values = copy_values(from.values, source->nnz);
    if (!rows || !columns || !values) return no_memory;
    return create_whole(fields, sparse_coo_block<I>{rows.get(), columns.get(), values.get()},
                        result, rows, columns, values);
  }

  const auto& from = lines_of(*source);
  const i64 lines = line_count(*source), size = line_size(*source);
  const bool shared = has_shared_pointers(*source);
  lasting<I> pointers(shared ? lines + 1 : 2 * lines);
  if (!pointers) return no_memory;
  const i64 entries = stretch(*source);
  auto indices = duplicate(from.col_indx, entries);
  auto values = copy_values(from.values, entries * size * size);
  if (!indices || !values) return no_memory;
  I* const ends = pointers.get() + (shared ? 1 : lines);
  std::copy_n(from.rows_start, shared ? lines + 1 : lines, pointers.get());
  if (!shared) std::copy_n(from.rows_end, lines, ends);
  return create_whole(fields,
                      sparse_bsr_block<I>{from.block_size, from.block_layout, pointers.get(), ends,
                                          indices.get(), values.get()},
                      result, pointers, indices, values);
}

}  // namespace qvx::sparse
