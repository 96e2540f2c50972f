// Products of two handles. The core shares them out among its threads, which call this library's
// kernels for each row.
#include "qvx/sparse_core.h"
#include "sparse/conversions.h"
#include "sparse/handle.h"
#include "sparse/names.h"

namespace qvx::sparse {
namespace {

// The core's routines for an element type and an integer width.
template <class T, class I>
struct core_products;
#define MEMBER(precision, T, width, I)                                             \
  template <>                                                                      \
  struct core_products<T, I> {                                                     \
    static constexpr auto csr = &qvx_sparse_##precision##_csrmultcsr_##width;      \
    static constexpr auto bsr = &qvx_sparse_##precision##_bsrmultbsr_##width;      \
    static constexpr auto dense_csr = &qvx_sparse_##precision##_csr_spmmd_##width; \
    static constexpr auto dense_bsr = &qvx_sparse_##precision##_bsr_spmmd_##width; \
  };
QVX_SPARSE_MEMBERS(MEMBER)

template <class I>
status check(std::uint32_t operation, const sparse_matrix_handle<I>* a,
             const sparse_matrix_handle<I>* b) {
  if (!a || !b) return not_initialized;
  if (a->value_type > single_complex) return internal_error;
  if (a->format != b->format || a->value_type != b->value_type) return not_supported;
  if (a->format != csr && a->format != bsr) return not_supported;
  if (!a->arrays || !b->arrays) return internal_error;
  if (line_size(*a) != line_size(*b)) return not_supported;
  if ((operation == plain ? a->cols : a->rows) != b->rows) return invalid_value;
  return operation == plain || transposes(operation) ? success : not_supported;
}

template <class T, class I>
status sparse_product(std::uint32_t operation, const sparse_matrix_handle<I>& a,
                      const sparse_matrix_handle<I>& b, sparse_bsr_block<I>& z) {
  const auto &x = lines_of(a), &y = lines_of(b);
  const auto* x_values = static_cast<const T*>(x.values);
  const auto* y_values = static_cast<const T*>(y.values);
  T* values = nullptr;
  const status answer =
      a.format == csr ? core_products<T, I>::csr(operation, a.rows, a.cols, b.cols, a.index_base,
                                                 x_values, x.col_indx, x.rows_start, x.rows_end,
                                                 b.index_base, y_values, y.col_indx, y.rows_start,
                                                 y.rows_end, 0, &values, &z.col_indx, &z.rows_start)
                      : core_products<T, I>::bsr(
                            operation, a.rows, a.cols, b.cols, x.block_size, a.index_base,
                            x.block_layout, x_values, x.col_indx, x.rows_start, x.rows_end,
                            b.index_base, y.block_layout, y_values, y.col_indx, y.rows_start,
                            y.rows_end, 0, &values, &z.col_indx, &z.rows_start);
  if (answer != success) return answer;
  z.values = values;
  z.rows_end = z.rows_start + 1;
  return success;
}

template <class I>
status spmm(std::uint32_t operation, const sparse_matrix_handle<I>* a,
            const sparse_matrix_handle<I>* b, sparse_matrix_handle<I>** c) {
  status answer = check(operation, a, b);
  if (answer != success) return answer;
  const I rows = operation == plain ? a->rows : a->cols;
  sparse_matrix_handle<I>* made = nullptr;
  answer =
      create(new_fields(a->value_type, a->format, 0, rows, b->cols),
             sparse_bsr_block<I>{I(line_size(*a)), 0, nullptr, nullptr, nullptr, nullptr}, &made);
  if (answer == success)
    answer = with_type_of(*a, [&]<class T>(T) {
      return sparse_product<T>(operation, *a, *b, *static_cast<sparse_bsr_block<I>*>(made->arrays));
    });
  if (answer != success) {
    destroy(made);
    return answer;
  }
  made->owns_arrays = 1;
  *c = made;
  return success;
}

template <class T, class I>
status dense_product(const sparse_matrix_handle<I>& a, const sparse_matrix_handle<I>& b,
                     std::uint32_t layout, T* c, I ldc) {
  const auto &x = lines_of(a), &y = lines_of(b);
  const auto* x_values = static_cast<const T*>(x.values);
  const auto* y_values = static_cast<const T*>(y.values);
  if (a.format == csr)
    return core_products<T, I>::dense_csr(
        a.rows, I(a.index_base), x_values, x.col_indx, x.rows_start, x.rows_end, b.cols,
        I(b.index_base), y_values, y.col_indx, y.rows_start, y.rows_end, c, layout, ldc);
  return core_products<T, I>::dense_bsr(a.rows, I(a.index_base), x.block_size, x.block_layout,
                                        x_values, x.col_indx, x.rows_start, x.rows_end, b.cols,
                                        I(b.index_base), y.block_layout, y_values, y.col_indx,
                                        y.rows_start, y.rows_end, c, layout, ldc);
}

template <class T, class I>
status spmmd(std::uint32_t operation, const sparse_matrix_handle<I>* a,
             const sparse_matrix_handle<I>* b, std::uint32_t layout, T* c, I ldc) {
  if (a && b && a->value_type != type_of<T>) return not_supported;
  status answer = check(operation, a, b);
  if (answer != success) return answer;
  if (operation == plain) return dense_product(*a, *b, layout, c, ldc);
  if (a->format == csr && operation != transposed) return not_supported;
  sparse_matrix_handle<I>* turned = nullptr;
  answer = a->format == csr
               ? convert_csr(a, operation, &turned)
               : convert_bsr(a, lines_of(*a).block_size, a->index_base == 0 ? by_rows : by_columns,
                             operation, &turned);
  if (answer == success) answer = dense_product(*turned, *b, layout, c, ldc);
  destroy(turned);
  return answer;
}

}  // namespace

QVX_HANDLE(spmm)
QVX_HANDLE_TYPES(spmmd)

}  // namespace qvx::sparse
