// Square blocks of BSR matrices: products, copies, and rows of blocks times blocks.
#include <type_traits>

#include "common/clear.h"
#include "sparse/block_product.h"
#include "sparse/names.h"

namespace qvx::sparse {
namespace {

template <class T, class I>
void block_mult_add(I size, I a_transposed, const T* a, I b_transposed, const T* b, T* c) {
  with_known_size(size, [=](auto n) QVX_INLINE {
    multiply_pair<true>(n, block_view(a, n, a_transposed), block_view(b, n, b_transposed), c, n);
  });
}

// The old values of C are not read, but large blocks are cleared and added to: the loops are there
// once.
template <class T, class I>
void block_mult_set(I size, I a_transposed, const T* a, I b_transposed, const T* b, T* c) {
  with_known_size(size, [=](auto n) QVX_INLINE {
    constexpr bool adds = std::is_same_v<decltype(n), i64>;
    if constexpr (adds) clear_short(c, n > 0 ? n * n : 0);
    multiply_pair<adds>(n, block_view(a, n, a_transposed), block_view(b, n, b_transposed), c, n);
  });
}

// Source and destination may be one block.
template <class T, class I>
void copy_blocks_0t(I size, const T* source, T* destination) {
  const i64 n = size;
  for (i64 i = 0; i < n; i++)
    for (i64 j = 0; j <= i; j++) {
      const T below = source[i * n + j], above = source[j * n + i];
      destination[i * n + j] = above;
      destination[j * n + i] = below;
    }
}

// One block row of C := A*B with sparse A and B. The columns of C are the rows of its transpose, to
// which the transposed blocks contribute in the opposite order.
template <class T, class I, bool ByColumns>
status bsr_spmmd_ker(const void*, I row_nnzb, I block_row, I a_base, I block_size, I a_layout,
                     const I* a_cols, const T* a_values, I block_cols, I b_base, I b_layout,
                     const T* b_values, const I* b_rows_start, const I* b_rows_end, const I* b_cols,
                     T* c, I ldc) {
  const i64 ld = ldc, area = i64(block_size) * block_size;
  const i64 width = i64(block_size) * block_cols;
  T* const band = c + i64(block_row) * block_size * (ByColumns ? 1 : ld);
  const i64 lines = ByColumns ? width : block_size, length = ByColumns ? block_size : width;
  for (i64 i = 0; i < lines; i++) clear_short(band + i * ld, length);
  with_known_size(block_size, [&](auto size) {
    for (i64 n = 0; n < row_nnzb; n++) {
      const auto left = block_view(a_values + n * area, size, a_layout);
      const I row = a_cols[n] - a_base;
      for (i64 p = b_rows_start[row] - b_base; p < b_rows_end[row] - b_base; p++) {
        const auto right = block_view(b_values + p * area, size, b_layout);
        const i64 column = i64(b_cols[p] - b_base) * size;
        if (ByColumns)
          multiply_pair<true>(size, right.transposed(), left.transposed(), band + column * ld, ld);
        else
          multiply_pair<true>(size, left, right, band + column, ld);
      }
    }
  });
  return success;
}

template <class T, class I>
constexpr auto& bsr_spmmd_row_major_ker = bsr_spmmd_ker<T, I, false>;
template <class T, class I>
constexpr auto& bsr_spmmd_column_major_ker = bsr_spmmd_ker<T, I, true>;

}  // namespace

QVX_HANDLE_TYPED(block_mult_set, block_mult, block_mult_set)
QVX_HANDLE_TYPED(block_mult_add, block_mult, block_mult_add)
QVX_HANDLE_TYPES(copy_blocks_0t)
QVX_HANDLE_TYPED(bsr_spmmd_row_major_ker, bsr_spmmd_ker, bsr_spmmd_row_major_ker)
QVX_HANDLE_TYPED(bsr_spmmd_column_major_ker, bsr_spmmd_ker, bsr_spmmd_column_major_ker)

}  // namespace qvx::sparse
