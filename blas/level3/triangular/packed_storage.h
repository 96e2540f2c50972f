// A triangle stored column by column without gaps. Its blocks are copied out one at a time.
#pragma once

#include "blas/level2/storage.h"
#include "blas/level3/triangular/triangular.h"
#include "common/memory.h"

namespace qvx::level3 {

template <class T>
class packed_storage {
 public:
  i64 most_order = leaf_order<T>, most_rows = 1000, most_columns = 128;

  packed_storage(const level2::packed<const T>& triangle, bool transposed)
      : triangle_(triangle), transposed_(transposed) {
    if (triangle.n > small) heap_ = buffer<T>(most_rows * most_columns);
    if (heap_)
      space_ = heap_.get();
    else
      most_order = most_rows = most_columns = small;
  }
  packed_storage(const packed_storage&) = delete;

  // The block is gone when the next one is asked for.
  matrix_view<const T> block(i64 i, i64 j, i64 rows, i64 columns) const {
    if (transposed_) std::swap(i, j), std::swap(rows, columns);
    for (i64 column = j; column < j + columns; column++) {
      const T* const from = triangle_.column(column);
      const i64 first = triangle_.upper ? i : std::max(i, column);
      const i64 end = triangle_.upper ? std::min(i + rows, column + 1) : i + rows;
      std::copy(from + first, from + end, space_ + (column - j) * rows + first - i);
    }
    return {space_, transposed_ ? rows : 1, transposed_ ? 1 : rows};
  }

 private:
  static constexpr i64 small = 64;

  level2::packed<const T> triangle_;
  bool transposed_;
  T small_[small * small];
  buffer<T> heap_;
  T* space_ = small_;
};

template <class T>
void triangular_packed(const char* side, const char* uplo, const char* transa, const char* diag,
                       extent m, extent n, T alpha, const T* ap, T* b, i64 ldb) {
  const auto storage = [&](i64 order, bool transposed) {
    return packed_storage<T>({ap, order, is_letter(uplo, 'U')}, transposed);
  };
  triangular<task::multiply>(side, uplo, transa, diag, m, n, alpha, b, ldb, storage);
}

}  // namespace qvx::level3
