// Handles in another format, and their entries as CSR arrays.
#include "sparse/conversions.h"

#include "sparse/block_product.h"
#include "sparse/copy.h"
#include "sparse/csr_form.h"
#include "sparse/names.h"
#include "spblas/conversion/bsr.h"
#include "trans/copy.h"

namespace qvx::sparse {

// The caller's arrays may serve two handles, but not those that belong to one.
template <class I>
status convert_csr(const sparse_matrix_handle<I>* a, std::uint32_t operation,
                   sparse_matrix_handle<I>** result) {
  if (!a) return not_initialized;
  return with_type_of(*a, [=]<class T>(T) {
    csr_form<T, I> from(*a);
    const status answer = to_csr(*a, operation, !a->owns_arrays, from);
    if (answer != success) return answer;
    const auto fields = new_fields(a->value_type, csr, a->index_base, from.rows, from.cols);
    const auto& m = from.matrix;
    const sparse_csr_block<I> block{0, 0, m.pointers, m.pointers + 1, m.indices, m.values};
    if (from.borrowed()) return create_whole(fields, block, result);
    return create_whole(fields, block, result, from.row_ptr, from.col_indx, from.values);
  });
}

namespace {

template <class T, class I>
status export_csr_data(const sparse_matrix_handle<I>* a, std::uint32_t operation, I* rows, I* cols,
                       I** row_ptr, I** col_indx, T** values, I* borrowed) {
  if (!a) return not_initialized;
  csr_form<T, I> from(*a);
  const status answer = to_csr(*a, operation, true, from);
  if (answer != success) from.matrix = {};
  *rows = from.rows;
  *cols = from.cols;
  *row_ptr = from.matrix.pointers;
  *col_indx = from.matrix.indices;
  *values = from.matrix.values;
  *borrowed = answer == success && from.borrowed();
  if (answer == success) from.release();
  return answer;
}

template <class T, class I>
status to_bsr(const sparse_matrix_handle<I>& a, I size, bool by_rows, std::uint32_t operation,
              sparse_matrix_handle<I>** result) {
  using namespace spblas::conversion;
  csr_form<T, I> from(a);
  const status answer = to_csr(a, operation, true, from);
  if (answer != success) return answer;
  const i64 values_each = elements(size, size);
  lasting<I> pointers(i64(from.rows / size) + 1);
  if (!pointers) return no_memory;
  spblas::block_matrix<T, I> to{
      {nullptr, nullptr, pointers.get(), from.matrix.base}, size, values_each, by_rows};
  if (csr_to_bsr(from.matrix, from.rows, to, wanted::count) != 0) return no_memory;
  const i64 blocks = pointers[0];
  lasting<I> indices(blocks);
  lasting<T> values(elements(blocks, values_each));
  if (!indices || !values) return no_memory;
  to.indices = indices.get();
  to.values = values.get();
  if (csr_to_bsr<true>(from.matrix, from.rows, to, wanted::all) != 0) return no_memory;
  return create_whole(
      new_fields(a.value_type, bsr, a.index_base, from.rows / size, from.cols / size),
      sparse_bsr_block<I>{size, !by_rows, to.pointers, to.pointers + 1, to.indices, to.values},
      result, pointers, indices, values);
}

// Blocks that keep their size are moved whole, however many rows and values they have.
template <class T, class I>
status move_blocks(const sparse_matrix_handle<I>& a, bool by_rows, std::uint32_t operation,
                   sparse_matrix_handle<I>** result) {
  const auto& from = lines_of(a);
  const bool turned = transposes(operation);
  const I rows = turned ? a.cols : a.rows, cols = turned ? a.rows : a.cols;
  const i64 size = from.block_size, blocks = stored_count(a);
  lasting<I> pointers(i64(rows) + 1), indices(blocks);
  lasting<T> values(elements(blocks, size, size));
  if (!pointers || !indices || !values) return no_memory;
  const spblas::compressed<T, I> to{values.get(), indices.get(), pointers.get(), I(a.index_base)};

  const auto each_block = [&](auto&& visit) {
    each_stored(
        a, [&](I line, I index, i64 k) { turned ? visit(index, line, k) : visit(line, index, k); });
  };
  spblas::conversion::count_lines(to, rows, each_block);
  const sign_change<T> signs(operation == conjugate_transposed);
  each_block([&](I row, I column, i64 k) {
    const i64 place = i64(to.pointers[row]++) - to.base;
    to.indices[place] = column + to.base;
    const auto block =
        block_view(static_cast<const T*>(from.values) + k * size * size, size, from.block_layout);
    trans::copy<T>(size, size, turned ? block.transposed() : block,
                   block_view(to.values + place * size * size, size, !by_rows), signs);
  });
  spblas::conversion::move_pointers_back(to, rows);
  return create_whole(new_fields(a.value_type, bsr, a.index_base, rows, cols),
                      sparse_bsr_block<I>{from.block_size, !by_rows, to.pointers, to.pointers + 1,
                                          to.indices, to.values},
                      result, pointers, indices, values);
}

}  // namespace

// As at creation, any layout but `by_rows` is one by columns.
template <class I>
status convert_bsr(const sparse_matrix_handle<I>* a, I block_size, std::uint32_t block_layout,
                   std::uint32_t operation, sparse_matrix_handle<I>** result) {
  if (!a) return not_initialized;
  if (block_layout == (a->index_base == 0 ? by_columns : by_rows)) return not_supported;
  if (a->value_type > single_complex) return internal_error;
  if (block_size < 1) return invalid_value;
  if (!a->arrays) return internal_error;
  const bool by_rows = block_layout == sparse::by_rows;
  if (a->format == bsr && lines_of(*a).block_size == block_size) {
    if (!transposes(operation) && (lines_of(*a).block_layout == 0) == by_rows)
      return copy(a, nullptr, result);
    return with_type_of(*a,
                        [=]<class T>(T) { return move_blocks<T>(*a, by_rows, operation, result); });
  }
  if (a->rows * line_size(*a) % block_size != 0 || a->cols * line_size(*a) % block_size != 0)
    return invalid_value;
  return with_type_of(
      *a, [=]<class T>(T) { return to_bsr<T>(*a, block_size, by_rows, operation, result); });
}

QVX_CONVERSIONS(, std::int32_t)
QVX_CONVERSIONS(, i64)

QVX_HANDLE(convert_csr)
QVX_HANDLE(convert_bsr)
QVX_HANDLE_TYPES(export_csr_data)

}  // namespace qvx::sparse
