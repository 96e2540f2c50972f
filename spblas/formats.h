// Sparse matrices as they are stored, one view for each format. Kernels that read rows through two
// arrays of pointers have csr_rows (rows.h).
#pragma once

#include <type_traits>

#include "common/integers.h"

namespace qvx::spblas {

// Whether a line ends before it begins, which makes it empty. If none does, the entries of all
// lines are one stretch.
template <class I>
bool has_reversed_line(const I* pointers, i64 lines) {
  I lengths = 0;  // the bits of all
#pragma GCC unroll 4
  for (i64 line = 0; line < lines; line++) lengths |= pointers[line + 1] - pointers[line];
  return lengths < 0;
}

// Line i (a row of CSR, a column of CSC) holds the entries begin(i) to begin(i + 1) - 1. Pointers
// and indices count from `base`.
template <class T, class I>
struct compressed {
  T* values;
  I* indices;
  I* pointers;
  I base;

  // The same, only to be read.
  operator compressed<const T, const I>() const requires(!std::is_const_v<T>) {
    return {values, indices, pointers, base};
  }

  i64 begin(i64 line) const { return i64(pointers[line]) - base; }

  void put(i64 place, I index, const T& value) const {
    values[place] = value;
    indices[place] = index + base;
  }

  // visit(line, index, position) for every entry in order, all counted from 0. With four entries to
  // a turn, the loop is fast wherever it lies in the cache's lines.
  template <class Visit>
  void each_entry(I lines, Visit&& visit) const {
    for (i64 line = 0; line < lines; line++) {
#pragma GCC unroll 4
      for (i64 k = begin(line), end = begin(line + 1); k < end; k++)
        visit(I(line), I(indices[k] - base), k);
    }
  }
};

// Entries in any order.
template <class T, class I>
struct coordinates {
  T* values;
  I* rows;
  I* columns;
  I base;
};

// Diagonal d holds the places whose column less row is offsets[d]; that of row i is at(i, d).
template <class T, class I>
struct diagonal_matrix {
  T* values;
  i64 ld;
  I* offsets;

  T& at(i64 i, i64 d) const { return values[i + d * ld]; }
};

// Square blocks in compressed storage.
template <class T, class I>
struct block_matrix : compressed<T, I> {
  i64 size, ld;  // ld: from one block to the next
  bool by_rows;  // a block's values

  T* block(i64 b) const { return this->values + b * ld; }
  i64 down() const { return by_rows ? size : 1; }
  i64 right() const { return by_rows ? 1 : size; }
};

// One triangle. Each line (a row of a lower triangle, a column of an upper one) is stored from its
// first entry to the diagonal, zeros included.
template <class T, class I>
struct skyline_matrix {
  T* values;
  I* pointers;
  std::remove_const_t<I> base = 0;  // for conversions: begin() counts from the first pointer
  bool upper = false;

  i64 begin(i64 line) const { return i64(pointers[line]) - pointers[0]; }
  i64 length(i64 line) const { return begin(line + 1) - begin(line); }
  T* stretch(i64 line) const { return values + begin(line); }
};

}  // namespace qvx::spblas
