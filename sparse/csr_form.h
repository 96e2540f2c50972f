// The entries of op(A) by rows, whatever the format of A.
#pragma once

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "sparse/handle.h"
#include "spblas/conversion/coo.h"
#include "spblas/conversion/csc.h"

namespace qvx::sparse {

// visit(index, position), counted from 0, for each entry or block of a line.
template <class I, class Visit>
QVX_INLINE inline void each_in_line(const sparse_matrix_handle<I>& a, I line, Visit&& visit) {
  const auto& lines = lines_of(a);
  const I base = I(a.index_base);
  const I* const indices = lines.col_indx;
  const i64 end = lines.rows_end[line] - base;  // read once, whatever a visit writes
  for (i64 k = lines.rows_start[line] - base; k < end; k++) visit(I(indices[k] - base), k);
}

// visit(line, index, position) for each entry or block as it is stored.
template <class I, class Visit>
QVX_INLINE inline void each_stored(const sparse_matrix_handle<I>& a, Visit&& visit) {
  for (I line = 0; line < line_count(a); line++)
    each_in_line(a, line, [&](I index, i64 k) { visit(line, index, k); });
}

// The same for each value, also for those of blocks.
template <class I, class Visit>
QVX_INLINE inline void each_entry(const sparse_matrix_handle<I>& a, Visit&& visit) {
  if (a.format != bsr) return each_stored(a, visit);
  const auto& lines = lines_of(a);
  const I size = lines.block_size;
  const i64 down = lines.block_layout ? 1 : size, right = lines.block_layout ? size : 1;
  for (I line = 0; line < a.rows; line++)
    for (I i = 0; i < size; i++)
      each_in_line(a, line, [&](I index, i64 block) {
        const i64 first = block * size * size + i * down;
        for (I j = 0; j < size; j++) visit(line * size + i, index * size + j, first + j * right);
      });
}

// The lines as the conversions know them, if they adjoin.
template <class T, class I>
std::optional<spblas::compressed<T, I>> as_compressed(const sparse_matrix_handle<I>& a) {
  const auto& lines = lines_of(a);
  if ((a.format != csr && a.format != csc) || !lines_adjoin(a)) return {};
  return {{static_cast<T*>(lines.values), lines.col_indx, lines.rows_start, I(a.index_base)}};
}

// How many entries or blocks there are.
template <class I>
i64 stored_count(const sparse_matrix_handle<I>& a) {
  if (a.format == coo) return a.nnz;
  const auto& lines = lines_of(a);
  i64 count = 0;
  for (I i = 0; i < line_count(a); i++)
    count += std::max<i64>(i64(lines.rows_end[i]) - lines.rows_start[i], 0);
  return count;
}

template <class T, class I>
struct csr_form {
  explicit csr_form(const sparse_matrix_handle<I>& a) : rows(a.rows), cols(a.cols) {}

  I rows, cols;  // those of A, should there be no memory
  spblas::compressed<T, I> matrix = {};
  lasting<I> row_ptr, col_indx;  // empty when the arrays are those of A
  lasting<T> values;

  bool borrowed() const { return !row_ptr; }
  void release() { row_ptr.release(), col_indx.release(), values.release(); }
};

// `lends` allows the arrays of A itself, where they are what is wanted. Blocks can have more rows
// and values than the integers can count.
template <class T, class I>
status to_csr(const sparse_matrix_handle<I>& a, std::uint32_t operation, bool lends,
              csr_form<T, I>& to) {
  if (a.format > bsr) return invalid_value;
  if (!a.arrays) return internal_error;
  constexpr i64 most = std::numeric_limits<I>::max();
  const I base = I(a.index_base);
  const i64 size = line_size(a);
  if (std::max(a.rows, a.cols) * size > most) return no_memory;
  to.rows = I(a.rows * size);
  to.cols = I(a.cols * size);
  const I rows = transposes(operation) ? to.cols : to.rows;
  if (lends && a.format == csr && has_shared_pointers(a) && !transposes(operation)) {
    const auto& lines = lines_of(a);
    to.matrix = {static_cast<T*>(lines.values), lines.col_indx, lines.rows_start, base};
    return success;
  }

  const auto compressed = as_compressed<T>(a);
  const i64 count = compressed ? compressed->begin(line_count(a)) - compressed->begin(0)
                               : stored_count(a) * size * size;
  if (count >= most) return no_memory;
  to.row_ptr = lasting<I>(i64(rows) + 1);
  to.col_indx = lasting<I>(count);
  to.values = lasting<T>(count);
  if (!to.row_ptr || !to.col_indx || !to.values) return no_memory;
  to.matrix = {to.values.get(), to.col_indx.get(), to.row_ptr.get(), base};

  using namespace spblas::conversion;
  const bool across = transposes(operation) != (a.format == csc);
  if (a.format == coo) {
    const auto& entries = coordinates_of(a);
    spblas::coordinates<T, I> from{static_cast<T*>(entries.values), entries.row_indx,
                                   entries.col_indx, base};
    if (transposes(operation)) std::swap(from.rows, from.columns);
    coo_to_csr(from, to.matrix, rows, I(count), I(count), I(0), false);
  } else if (across && compressed) {
    transpose(*compressed, line_count(a), to.matrix, rows, true);
  } else if (across) {
    const auto by_index = [&](auto&& visit) {
      each_entry(a, [&](I line, I index, i64 k) { visit(index, line, k); });
    };
    count_lines(to.matrix, rows, by_index);
    place_entries(to.matrix, rows, static_cast<const T*>(lines_of(a).values), by_index);
  } else {
    const T* const values = static_cast<const T*>(lines_of(a).values);
    const auto by_line = [&](auto&& visit) { each_entry(a, visit); };
    count_lines(to.matrix, rows, by_line);
    i64 place = 0;
    by_line([&](I, I index, i64 k) { to.matrix.put(place++, index, values[k]); });
  }
  if (is_complex<T> && operation == conjugate_transposed)
    for (i64 k = 0; k < count; k++) to.values[k] = conj(to.values[k]);
  if (transposes(operation)) std::swap(to.rows, to.cols);
  return success;
}

}  // namespace qvx::sparse
