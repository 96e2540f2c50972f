// A triangle stored column by column without gaps. Its blocks are copied out one at a time.
#pragma once

#include "qvx/memory.h"
#include "triangular.h"

namespace qvx::level3 {

template <class T>
class packed_storage {
 public:
  i64 most_rows = 1000, most_columns = 128;

  packed_storage(const T* data, i64 order, shape stored, bool transposed)
      : data_(data), order_(order), stored_(stored), transposed_(transposed) {
    if (order <= leaf_order<T>) return;
    heap_ = buffer<T>(most_rows * most_columns);
    if (heap_)
      space_ = heap_.get();
    else
      most_rows = most_columns = leaf_order<T>;
  }
  packed_storage(const packed_storage&) = delete;

  // The block is gone when the next one is asked for.
  matrix_view<const T> block(range rows, range columns) const {
    if (transposed_) std::swap(rows, columns);
    for (i64 j = 0; j < columns.size; j++) {
      const i64 column = columns.first + j, diagonal = column - rows.first;
      const bool upper = stored_ == shape::upper;
      const i64 first = upper ? 0 : std::max<i64>(diagonal, 0);
      const i64 last = upper ? std::min(diagonal + 1, rows.size) : rows.size;
      const i64 start = upper ? column * (column + 1) / 2 : column * (2 * order_ - column - 1) / 2;
      std::copy(data_ + start + rows.first + first, data_ + start + rows.first + last,
                space_ + j * rows.size + first);
    }
    const matrix_view<const T> view{space_, 1, rows.size};
    return transposed_ ? view.transposed() : view;
  }

 private:
  const T* data_;
  i64 order_;
  shape stored_;
  bool transposed_;
  T small_[leaf_order<T> * leaf_order<T>];
  buffer<T> heap_;
  T* space_ = small_;
};

template <class T>
void triangular_packed(const char* side, const char* uplo, const char* transa, const char* diag,
                       i64 m, i64 n, T alpha, const T* ap, T* b, i64 ldb) {
  triangular<task::multiply>(
      side, uplo, transa, diag, m, n, alpha, b, ldb, [&](i64 order, bool right) {
        const shape stored = is_letter(uplo, 'U') ? shape::upper : shape::lower;
        return packed_storage<T>(ap, order, stored, is_letter(transa, 'N') == right);
      });
}

}  // namespace qvx::level3
