// BSR matrices times dense ones, for some block rows.
#include "sparse/block_product.h"
#include "sparse/names.h"

namespace qvx::sparse {
namespace {

// Indices of either width. The large loops are there once for both.
class any_indices {
 public:
  template <class I>
  explicit any_indices(const I* data) : data_(data), wide_(sizeof(I) == 8) {}
  i64 operator[](i64 k) const {
    return wide_ ? static_cast<const i64*>(data_)[k] : static_cast<const std::int32_t*>(data_)[k];
  }

 private:
  const void* data_;
  bool wide_;
};

// Y := alpha*A*X + beta*Y for one block row of a sparse A with dense X and Y, which have one
// layout.
template <class T>
struct dense_product {
  const T* blocks;
  any_indices columns;
  i64 base, size;
  bool by_columns;  // the values of a block
  matrix_view<const T> x;
  i64 vectors;
  T alpha, beta;

  void run(i64 first, i64 end, const matrix_view<T>& y) const {
    const factor<T> by_alpha(alpha), by_beta(beta);
    const bool overwrite = beta == T(0);
    const auto finish = [&](auto count, T* to, pack<T> sum) QVX_INLINE {
      sum = by_alpha * sum;
      store<count>(to, overwrite ? sum : by_beta * load<count>(to) + sum);
    };
    // visit(block, rows of X that it meets)
    const auto each_block = [&](const auto& visit) QVX_INLINE {
      for (i64 k = first; k < end; k++)
        visit(block_view(blocks + k * size * size, size, by_columns),
              x.sub((columns[k] - base) * size, 0));
    };
    if (y.row != 1)
      return multiply_blocks<true>(size, vectors, size, each_block, y.data, y.row, finish);

    // Columns of Y are the rows of its transpose, as above.
    const auto each_transposed = [&](const auto& visit) QVX_INLINE {
      each_block([&](const auto& block, const auto& rows)
                     QVX_INLINE { visit(rows.transposed(), block.transposed()); });
    };
    if (by_columns)
      multiply_blocks<true>(vectors, size, size, each_transposed, y.data, y.column, finish);
    else
      multiply_blocks<false>(vectors, size, size, each_transposed, y.data, y.column, finish);
  }
};

template <class T>
matrix_view<T> dense(T* data, i64 ld, bool by_columns) {
  return by_columns ? matrix_view<T>{data, 1, ld} : matrix_view<T>{data, ld, 1};
}

template <class T, class I>
status multiply_rows(const dense_product<T>& product, const I* row_ptr, I first, I end,
                     const matrix_view<T>& y) {
  for (i64 row = first; row < end; row++)
    product.run(row_ptr[row] - product.base, row_ptr[row + 1] - product.base,
                y.sub(row * product.size, 0));
  return success;
}

template <class T, class I>
status compute_bsrgemm_rows(I block_row_begin, I block_row_end, const void*, I cols, I block_size,
                            I a_layout, const I* a_row_ptr, const I* a_cols, const T* a_values,
                            T alpha, I dense_layout, const T* b, I ldb, T beta, T* c, I ldc,
                            I a_base) {
  return multiply_rows<T>({a_values, any_indices(a_cols), a_base, block_size, a_layout != 0,
                           dense(b, ldb, dense_layout), cols, alpha, beta},
                          a_row_ptr, block_row_begin, block_row_end, dense(c, ldc, dense_layout));
}

template <class T, class I>
status bsr_col_row_gemv_ker(I start, I end, I ld_blocks, I base, I nrhs, I block_size, T beta,
                            T alpha, T* y, const T* x, const T* values, const I* row_ptr,
                            const I* col_ind, I block_layout, I dense_layout) {
  const i64 ld = dense_layout ? i64(ld_blocks) * block_size : nrhs;
  return multiply_rows<T>({values, any_indices(col_ind), base, block_size, block_layout != 0,
                           dense(x, ld, dense_layout), nrhs, alpha, beta},
                          row_ptr, start, end, dense(y, ld, dense_layout));
}

}  // namespace

QVX_HANDLE_TYPES(compute_bsrgemm_rows, compute_bsrgemm_rows)
QVX_HANDLE_TYPES(bsr_col_row_gemv_ker, bsr_col_row_gemv_ker)

}  // namespace qvx::sparse
