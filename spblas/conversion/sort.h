// Sorting the entries of a row by column: stable, in place, no work memory.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "spblas/formats.h"

namespace qvx::spblas::conversion {

template <class T, class I>
void insertion_sort(I* columns, T* values, i64 count) {
  for (i64 k = 1; k < count; k++) {
    const I column = columns[k];
    if (columns[k - 1] <= column) continue;
    const T value = values[k];
    i64 to = k;
    for (; to > 0 && columns[to - 1] > column; to--) {
      columns[to] = columns[to - 1];
      values[to] = values[to - 1];
    }
    columns[to] = column;
    values[to] = value;
  }
}

// The most entries that are sorted outside the matrix, on the stack.
constexpr i64 run = 2048;

// Goes by the bytes of the columns, the lowest first.
template <class T, class I>
void radix_sort(I* columns, T* values, i64 count) {
  struct entry {
    std::make_unsigned_t<I> column;  // less the lowest
    T value;
  };
  entry room[2][run], *from = room[0], *to = room[1];
  const auto [lowest, highest] = std::minmax_element(columns, columns + count);
  const std::make_unsigned_t<I> first = *lowest, range = *highest - first;
  for (i64 k = 0; k < count; k++) from[k] = {columns[k] - first, values[k]};
  for (unsigned shift = 0; shift < 8 * sizeof(I) && range >> shift; shift += 8) {
    std::int32_t next[257] = {};
    const auto byte = [=](const entry& e) { return e.column >> shift & 255; };
    for (i64 k = 0; k < count; k++) next[byte(from[k]) + 1]++;
    for (int i = 0; i < 256; i++) next[i + 1] += next[i];
    for (i64 k = 0; k < count; k++) to[next[byte(from[k])]++] = from[k];
    std::swap(from, to);
  }
  for (i64 k = 0; k < count; k++) {
    columns[k] = I(from[k].column + first);
    values[k] = from[k].value;
  }
}

// Merges the sorted stretches before and from `middle`. The middle entry of the second stretch, and
// what stands before it there, change places with the greater ones of the first; that leaves two
// smaller merges.
template <class T, class I>
void merge(I* columns, T* values, i64 middle, i64 count) {
  if (middle == 0 || middle == count || columns[middle - 1] <= columns[middle]) return;
  const i64 key = middle + (count - middle - 1) / 2;
  const i64 greater = std::upper_bound(columns, columns + middle, columns[key]) - columns;
  std::rotate(columns + greater, columns + middle, columns + key + 1);
  std::rotate(values + greater, values + middle, values + key + 1);
  const i64 split = greater + key + 1 - middle;
  merge(columns, values, greater, split);
  merge(columns + split, values + split, key + 1 - split, count - split);
}

template <class T, class I>
void sort_row(I* columns, T* values, i64 count) {
  if (count <= 32) return insertion_sort(columns, values, count);
  if (std::is_sorted(columns, columns + count)) return;
  for (i64 k = 0; k < count; k += run)
    radix_sort(columns + k, values + k, std::min(run, count - k));
  for (i64 width = run; width < count; width *= 2)
    for (i64 k = 0; k + width < count; k += 2 * width)
      merge(columns + k, values + k, width, std::min(2 * width, count - k));
}

template <class T, class I>
void sort_line(compressed<T, I> of, i64 line) {
  const i64 begin = of.begin(line);
  sort_row(of.indices + begin, of.values + begin, of.begin(line + 1) - begin);
}

// Rows count from 1. Only a call that begins with the first row can tell arrays that count from 0.
template <class T, class I>
void sort_rows(const I* first, const I* last, const I* row_pointers, I* columns, T* values) {
  const I base = *first == 1 && row_pointers[0] == 0 ? 0 : 1;
  for (i64 row = *first; row <= *last; row++) {
    const i64 begin = row_pointers[row - 1] - base;
    sort_row(columns + begin, values + begin, row_pointers[row] - base - begin);
  }
}

}  // namespace qvx::spblas::conversion
