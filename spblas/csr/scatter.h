// Products that scatter: every row adds its multiples of one element of x into y.
#pragma once

#include "spblas/row_batches.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// One row after the other.
template <diagonals Which, class T, class I>
QVX_INLINE inline void scatter_rows(csr_rows<T, I> a, i64 first, i64 end, bool conjugate, bool unit,
                                    T alpha, const T* x, T* y) {
  const i64 lines = a.lines_from_memory(first, end);
  for (i64 r = first; r < end; r++) {
    a.fetch_ahead(r, lines);
    i64 k = a.begin(r);
    const i64 k_end = a.end(r);
    if (k >= k_end && !unit) continue;
    const T t = alpha * x[r];
    const factor<T> by_t(t, conjugate);
    const auto add_next = [&]() QVX_INLINE {
      if (k >= k_end) return false;
      const I column = a.columns[k];
      if (Which.has(column - r)) add_multiple(by_t, a.values[k], y[column]);
      k++;
      return true;
    };
    // Real entries go three to a turn. With four the processor takes rows of different length for
    // the same if the loop lies badly, and mispredicts their ends; long complex rows are faster
    // with four. The compiler's own way would begin with a jump for what the last turn leaves,
    // which is mispredicted where rows vary.
    while (add_next() && add_next() && add_next() && (!is_complex<T> || add_next())) continue;
    if (unit) y[r] += t;
  }
}

// For all entries. Inlined in the kernels, this loop would be slower for real numbers.
template <class T, class I>
[[gnu::noinline]] void scatter_all(const csr_rows<T, I>& a, i64 first, i64 end, bool conjugate,
                                   T alpha, const T* x, T* y) {
  scatter_rows<diagonals{}>(a, first, end, conjugate, false, alpha, x, y);
}

// The same for many rows, in batches if that is faster.
template <class T, class I>
[[gnu::noinline]] void scatter_many(const csr_rows<T, I>& rows, i64 first, i64 end, bool conjugate,
                                    T alpha, const T* x, T* y) {
  const row_batches batches(rows, first, end, sizeof(T));
  if (!batches) return scatter_all(rows, first, end, conjugate, alpha, x, y);
  const auto a = rows;
  factor<T> multiples[row_batches::most];
  batches.each(
      a, first, end,
      [&](i64 row, i64 number, std::uint8_t* places) QVX_INLINE {
        multiples[number] = factor<T>(alpha * x[row], conjugate);
        batches.set(places, number);
      },
      [&](i64 k, i64 number) QVX_INLINE {
        batches.fetch_ahead(a, k, [&](i64 column) QVX_INLINE { fetch(y + column, sizeof(T)); });
        add_multiple(multiples[number], a.values[k], y[a.columns[k]]);
      },
      [](i64, i64) {}, [&](i64 row) { scatter_all(a, row, row + 1, conjugate, alpha, x, y); });
}

// y += alpha * transpose(A) * x for the rows from `first` on, `end` excluded. The entries go one
// after the other, because a column may occur twice.
template <diagonals Which, class T, class I>
QVX_INLINE inline void scatter_product(const csr_rows<T, I>& a, i64 first, i64 end, bool conjugate,
                                       bool unit, T alpha, const T* x, T* y) {
  if constexpr (Which.all()) {
    if (end - first > remembered_branches)
      return scatter_many(a, first, end, conjugate, alpha, x, y);
    if constexpr (!is_complex<T>) return scatter_all(a, first, end, conjugate, alpha, x, y);
  }
  scatter_rows<Which>(a, first, end, conjugate, unit, alpha, x, y);
}

}  // namespace qvx::spblas::csr
