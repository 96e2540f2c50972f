// Dense matrices to CSR and back.
#pragma once

#include <algorithm>
#include <limits>
#include <utility>

#include "spblas/conversion/compressed.h"
#include "spblas/conversion/nonzeros.h"
#include "spblas/conversion/values.h"

namespace qvx::spblas::conversion {

// What a conversion takes of a matrix; both triangles hold the diagonal.
enum region { lower, upper, whole, nothing };

// A dense matrix as lines (rows or columns) whose values lie side by side. The region is that of
// the lines, so a lower triangle by columns is an upper one here.
template <class T>
struct dense_lines {
  T* values;
  i64 ld, count, length;
  region taken;

  T* line(i64 i) const { return values + i * ld; }
  span places(i64 i) const {
    if (taken == nothing) return {0, 0};
    return {taken == upper ? std::min(i, length) : 0,
            taken == lower ? std::min(i + 1, length) : length};
  }
};

// To CSR: gives the row, counted from 1, whose entries no longer fit, else 0. Without `storing`
// only the pointers are written.
template <class T, class I>
I rows_to_csr(dense_lines<const T> rows, compressed<T, I> csr, bool storing, i64 capacity) {
  i64 found = 0;
  for (i64 i = 0; i < rows.count; i++) {
    const T* row = rows.line(i);
    each_nonzero(row, rows.places(i), [&](i64 j) {
      if (storing && found < capacity) csr.put(found, I(j), row[j]);
      found++;
    });
    if (found > capacity) return I(i + 1);
    csr.pointers[i + 1] = I(found + csr.base);
  }
  return 0;
}

// Goes down the columns twice, first to count. Strips of rows bound the counters' room; they are
// tall, because a jump to the next column costs a wait for memory.
template <class T, class I>
I columns_to_csr(dense_lines<const T> columns, compressed<T, I> csr, bool storing, i64 capacity) {
  constexpr i64 height = 8192;
  I overfull = 0;
  i64 found = 0;
  for (i64 top = 0; top < columns.length && !overfull; top += height) {
    const i64 bottom = std::min(top + height, columns.length);
    const auto places = [&](i64 j) {
      const span s = columns.places(j);
      return span{std::max(s.first, top), std::min(s.end, bottom)};
    };
    // Each row's number of entries, then the place of its next one.
    i64 next[height];
    std::fill_n(next, bottom - top, 0);
    for (i64 j = 0; j < columns.count; j++)
      each_nonzero(columns.line(j), places(j), [&](i64 i) { next[i - top]++; });
    for (i64 i = top; i < bottom; i++) {
      found += std::exchange(next[i - top], found);
      if (found <= capacity)
        csr.pointers[i + 1] = I(found + csr.base);
      else if (!overfull)
        overfull = I(i + 1);
    }
    for (i64 j = 0; storing && j < columns.count; j++)
      each_nonzero(columns.line(j), places(j), [&](i64 i) {
        const i64 place = next[i - top]++;
        if (place < capacity) csr.put(place, I(j), columns.line(j)[i]);
      });
  }
  return overfull;
}

// Gives the first row, counted from 1, with a column outside the matrix, else 0.
template <class T, class I>
I csr_to_dense(compressed<T, I> csr, dense_lines<T> dense, bool by_rows) {
  for (i64 i = 0; i < dense.count; i++) {
    const span places = dense.places(i);
    clear_short(dense.line(i) + places.first, places.end - places.first);
  }
  const i64 rows = by_rows ? dense.count : dense.length;
  const i64 columns = by_rows ? dense.length : dense.count;
  const i64 down = by_rows ? dense.ld : 1, right = by_rows ? 1 : dense.ld;
  for (i64 i = 0; i < rows; i++)
    for (i64 k = csr.begin(i), end = csr.begin(i + 1); k < end; k++) {
      const i64 j = i64(csr.indices[k]) - csr.base;
      if (j < 0 || j >= columns) return I(i + 1);
      dense.values[i * down + j * right] = csr.values[k];
    }
  return 0;
}

// job: [0] 0 = to CSR, 1 = to dense; [1] 0 = dense by rows; [2] base of CSR; [3] region; [4] how
// many entries CSR can take; [5] 0 = only the pointers of CSR.
template <class T, class I>
void dense_csr(const I* job, const I* m, const I* n, T* values, const I* ld, T* csr_values,
               I* csr_columns, I* csr_pointers, I* info) {
  const compressed<T, I> csr{csr_values, csr_columns, csr_pointers, job[2] != 0};
  const bool by_rows = job[1] == 0;
  region taken = job[3] >= lower && job[3] <= whole ? region(job[3]) : nothing;
  if (!by_rows && taken <= upper) taken = taken == lower ? upper : lower;
  const i64 count = by_rows ? *m : *n, length = by_rows ? *n : *m;
  *info = 0;
  if (job[0] == 0) {
    csr_pointers[0] = job[2];
    if (taken == nothing) return;
    const dense_lines<const T> dense{values, *ld, count, length, taken};
    const bool storing = job[5] != 0;
    // Only storing has a limit, and a negative one is none.
    const i64 capacity = storing && job[4] >= 0 ? job[4] : std::numeric_limits<i64>::max();
    *info = by_rows ? rows_to_csr(dense, csr, storing, capacity)
                    : columns_to_csr(dense, csr, storing, capacity);
  } else if (job[0] == 1) {
    *info = csr_to_dense(csr, dense_lines<T>{values, *ld, count, length, taken}, by_rows);
  }
}

}  // namespace qvx::spblas::conversion
