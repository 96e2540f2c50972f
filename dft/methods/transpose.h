// Transposing a matrix where it lies, without work memory.
#pragma once

#include <algorithm>

#include "trans/in_place.h"

namespace qvx::dft {

// A matrix of runs of neighbouring values: run (i, j) goes from i * columns + j to j * rows + i.
// Each cycle of moves is done from its least member.
template <class T>
void transpose_runs(T* x, i64 rows, i64 columns, i64 run) {
  const auto source_of = [&](i64 i) { return i % rows * columns + i / rows; };
  for (i64 first = 1; first < rows * columns - 1; first++) {
    i64 i = source_of(first);
    while (i > first) i = source_of(i);
    if (i < first) continue;
    for (i64 next; (next = source_of(i)) != first; i = next)
      std::swap_ranges(x + i * run, x + (i + 1) * run, x + next * run);
  }
}

// Element (i, j) goes from i * columns + j to j * rows + i. Where a matrix consists of squares,
// these are transposed first, and then runs of values find their places.
template <class T>
void transpose(T* x, i64 rows, i64 columns) {
  if (columns % rows) return transpose_runs(x, rows, columns, 1);
  for (i64 j = 0; j < columns; j += rows)
    trans::transpose_square(rows, x + j, columns, sign_change<T>(false));
  transpose_runs(x, rows, columns / rows, rows);
}

}  // namespace qvx::dft
