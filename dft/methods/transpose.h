// Transposing a matrix where it lies, without work memory.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace qvx::dft {

// A matrix of runs of neighbouring values: run (i, j) goes from i * columns + j to j * rows + i.
// Each cycle of moves is done from its least member.
template <class T>
void transpose_runs(T* x, std::int64_t rows, std::int64_t columns, std::int64_t run) {
  const auto source_of = [&](std::int64_t i) { return i % rows * columns + i / rows; };
  for (std::int64_t first = 1; first < rows * columns - 1; first++) {
    std::int64_t i = source_of(first);
    while (i > first) i = source_of(i);
    if (i < first) continue;
    for (std::int64_t next; (next = source_of(i)) != first; i = next)
      std::swap_ranges(x + i * run, x + (i + 1) * run, x + next * run);
  }
}

template <class T>
void transpose_square(T* x, std::int64_t n, std::int64_t row) {
  constexpr std::int64_t block = 8;  // rows that lie whole pages apart still fit the cache
  for (std::int64_t i = 0; i < n; i += block)
    for (std::int64_t j = i; j < n; j += block)
      for (std::int64_t a = i; a < std::min(i + block, n); a++)
        for (std::int64_t b = std::max(j, a + 1); b < std::min(j + block, n); b++)
          std::swap(x[a * row + b], x[b * row + a]);
}

// Element (i, j) goes from i * columns + j to j * rows + i. Where a matrix consists of squares,
// these are transposed first, and then runs of values find their places.
template <class T>
void transpose(T* x, std::int64_t rows, std::int64_t columns) {
  if (columns % rows) return transpose_runs(x, rows, columns, 1);
  for (std::int64_t j = 0; j < columns; j += rows) transpose_square(x + j, rows, columns);
  transpose_runs(x, rows, columns / rows, rows);
}

}  // namespace qvx::dft
