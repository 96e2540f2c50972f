// Triangular systems, row by row.
#pragma once

#include <type_traits>

#include "spblas/rows.h"

namespace qvx::spblas {

struct triangle {
  bool lower, transposed, unit, conjugate;

  static constexpr triangle named(letters name) {
    return {name.lower(), name.transposes(), name.unit(), name.conjugates()};
  }
};

// The first entry at or right of a column.
template <class T, class I>
std::int64_t find_from(I column, csr_rows<T, I> a, std::int64_t begin, std::int64_t end) {
  using lane = std::conditional_t<sizeof(I) == 8, double, float>;
  std::int64_t k = begin;
  while (k + width<lane> <= end &&
         _mm_test_all_ones((mask_of<part::before, lane>(a.columns + k, column))))
    k += width<lane>;
  while (k < end && a.columns[k] < column) k++;
  return k;
}

// The same in a row that is expected to end there, as in a matrix that stores one triangle only.
// The entries at the row's ends tell.
template <class T, class I>
std::int64_t find_last(I column, csr_rows<T, I> a, std::int64_t begin, std::int64_t end) {
  if (end - begin > 1 && a.columns[end - 1] <= column && a.columns[end - 2] < column &&
      a.columns[begin] < column)
    return end - (a.columns[end - 1] == column);
  return find_from(column, a, begin, end);
}

// Calls solve(row, begin, end, divisor) for every row, in the order in which the system can be
// solved. The entries from begin to end lie in the triangle beside the diagonal.
//
// In a row, entries left of the diagonal stand before it, and those right of it behind. The one
// nearest to the diagonal takes its place if it isn't stored; a row without any has the divisor
// zero.
template <class T, class I, class Solve>
void sweep(csr_rows<T, I> a, std::int64_t rows, triangle t, Solve solve) {
  const bool forwards = t.lower != t.transposed;
  for (std::int64_t i = 0; i < rows; i++) {
    const std::int64_t r = forwards ? i : rows - 1 - i;
    const I own = I(r + a.base);
    std::int64_t begin = a.begin(r), end = a.end(r), diagonal;
    if (t.lower && t.transposed) {
      diagonal = end - 1;
      while (begin <= diagonal && a.columns[diagonal] > own) diagonal--;
    } else {
      diagonal = t.lower ? find_last(own, a, begin, end) : find_from(own, a, begin, end);
    }
    const bool found = begin <= diagonal && diagonal < end;
    const bool beside = t.unit && found && a.columns[diagonal] != own;
    if (t.lower)
      end = diagonal + (beside && t.transposed);
    else
      begin = diagonal + !beside;
    solve(r, begin, end, found ? a.values[diagonal] : T(0));
  }
}

}  // namespace qvx::spblas
