// Compressed storage, as CSR rows or CSC columns, and the counting sort that produces it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace qvx::spblas::conversion {

// Line i (a row of CSR, a column of CSC) holds the entries begin(i) to begin(i + 1) - 1. Pointers
// and indices count from `base`.
template <class T, class I>
struct compressed {
  T* values;
  I* indices;
  I* pointers;
  I base;

  std::int64_t begin(std::int64_t line) const { return std::int64_t(pointers[line]) - base; }

  void put(std::int64_t place, I index, const T& value) const {
    values[place] = value;
    indices[place] = index + base;
  }

  // visit(line, index, position) for every entry in order, all counted from 0.
  template <class Visit>
  void each_entry(I lines, Visit&& visit) const {
    for (I line = 0; line < lines; line++)
      for (std::int64_t k = begin(line), end = begin(line + 1); k < end; k++)
        visit(line, I(indices[k] - base), k);
  }
};

// Counts the entries of each line; then pointers[i + 1] is the place of line i's first entry.
// each_entry(visit) calls visit(line, index, position) for the entries.
template <class T, class I, class EachEntry>
void place_lines(const compressed<T, I>& to, I lines, EachEntry&& each_entry) {
  I* ends = to.pointers + 1;
  std::fill_n(to.pointers, std::int64_t(lines) + 1, I(0));
  each_entry([&](I line, I, std::int64_t) { ends[line]++; });
  I next = to.pointers[0] = to.base;
  for (I line = 0; line < lines; line++) next += std::exchange(ends[line], next);
}

// A stable counting sort into lines. The pointers are the only work memory: each moves on with its
// line's entries and ends where the next line begins. Without `values` only indices are written.
template <class T, class I, class EachEntry>
void sort_into_lines(const compressed<T, I>& to, I lines, const T* values, EachEntry&& each_entry) {
  place_lines(to, lines, each_entry);
  I* ends = to.pointers + 1;
  each_entry([&](I line, I index, std::int64_t k) {
    const std::int64_t place = std::int64_t(ends[line]++) - to.base;
    to.indices[place] = index + to.base;
    if (values) to.values[place] = values[k];
  });
}

}  // namespace qvx::spblas::conversion
