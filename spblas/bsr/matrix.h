// How the exported block kernels describe a matrix.
#pragma once

#include "spblas/blocks/blocks.h"
#include "spblas/names.h"

namespace qvx::spblas::bsr {

// Positions count from the first row's. The stored columns are shifted: down where they count from
// 0, up where they count from 1; there the blocks are stored by columns.
template <int Base, class T, class I>
block_rows<T, I> matrix(const T* values, const I* columns, const I* row_begin, const I* row_end,
                        I order, I shift) {
  return {values,    columns, row_begin, row_end, row_begin[0], Base == 0 ? shift : i64(1) - shift,
          Base == 0, order};
}

}  // namespace qvx::spblas::bsr
