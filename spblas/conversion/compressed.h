// The counting sort that brings entries into lines.
#pragma once

#include <algorithm>

#include "common/cache.h"
#include "common/memory.h"
#include "spblas/formats.h"

namespace qvx::spblas::conversion {

// Sizes below zero count as zero.
template <class I>
I size(const I* n) {
  return std::max(*n, I(0));
}

// Sets the pointers for the entries that each_entry(visit) gives, as visit(line, index, position).
template <class T, class I, class EachEntry>
void count_lines(compressed<T, I> to, I lines, EachEntry each_entry) {
  I* counts = to.pointers + 1;
  std::fill_n(counts, lines, I(0));
  each_entry([&](I line, I, i64) { counts[line]++; });
  I end = to.pointers[0] = to.base;
  for (I line = 0; line < lines; line++) counts[line] = end += counts[line];
}

// Pointers that have moved on to where the next line begins go back to their own.
template <class T, class I>
void move_pointers_back(compressed<T, I> to, I lines) {
  for (I line = lines; line > 0; line--) to.pointers[line] = to.pointers[line - 1];
  to.pointers[0] = to.base;
}

// Puts entries into their lines. Each pointer moves on with its line's entries.
//
// The entries of a large matrix come in no order, and nearly each would wait for memory on its way.
// So they go to blocks of neighbouring lines first, side by side, and into the lines of a block
// while it is in the cache. False when there is no memory for that.
template <class T, class I, class EachEntry>
bool place_by_blocks(compressed<T, I> to, I lines, const T* values, EachEntry each_entry) {
  constexpr int blocks = 241;  // odd, or all blocks might want the same places in the cache
  const double per_line = blocks / double(lines);
  const auto block_of = [=](I line) { return int(double(line) * per_line); };
  i64 begins[blocks + 1], ends[blocks];
  begins[blocks] = to.begin(lines);
  for (I line = lines; line-- > 0;) begins[block_of(line)] = to.begin(line);
  std::copy_n(begins, blocks, ends);
  i64 largest = 0;
  for (int b = 0; b < blocks; b++) largest = std::max(largest, begins[b + 1] - begins[b]);

  const buffer<I> line_of(begins[blocks]), block_indices(largest);
  const buffer<T> block_values(largest);
  if (!line_of || !block_indices || !block_values) return false;
  each_entry([&](I line, I index, i64 k) {
    const i64 place = ends[block_of(line)]++;
    line_of[place] = line;
    to.indices[place] = index + to.base;
    if (values) to.values[place] = values[k];
  });
  for (int b = 0; b < blocks; b++) {
    const i64 begin = begins[b], count = begins[b + 1] - begin;
    std::copy_n(to.indices + begin, count, block_indices.get());
    if (values) std::copy_n(to.values + begin, count, block_values.get());
    for (i64 k = 0; k < count; k++) {
      const i64 place = i64(to.pointers[line_of[begin + k]]++) - to.base;
      to.indices[place] = block_indices[k];
      if (values) to.values[place] = block_values[k];
    }
  }
  return true;
}

// Whether entries come in no order, by a sample of neighbours: `line_of` has the line of each. In a
// band they lie close together.
template <class I>
bool scattered(const I* line_of, i64 count, I lines) {
  constexpr int samples = 1000;
  int far = 0;
  for (i64 k = 1; k < count; k += 1 + count / samples)
    far += std::abs(i64(line_of[k]) - line_of[k - 1]) > lines / 64;
  return far > samples / 4;
}

// Puts entries into lines whose pointers are set; those of a line keep their order. Without
// `values` only indices are written. `line_of` has the entries' lines, if an array does.
template <class T, class I, class EachEntry>
void place_entries(compressed<T, I> to, I lines, const T* values, EachEntry each_entry,
                   const std::type_identity_t<I>* line_of = nullptr) {
  // The ends of a few lines stay in the cache, however long the lines are, and so do those of the
  // lines that a band is filling.
  const i64 count = to.begin(lines);
  const bool beyond_cache = lines >= 10000 && count * i64(sizeof(T) + sizeof(I)) > last_cache / 2 &&
                            (!line_of || scattered(line_of, count, lines));
  if (!beyond_cache || !place_by_blocks(to, lines, values, each_entry))
    each_entry([&](I line, I index, i64 k) {
      const i64 place = i64(to.pointers[line]++) - to.base;
      to.indices[place] = index + to.base;
      if (values) to.values[place] = values[k];
    });
  move_pointers_back(to, lines);
}

}  // namespace qvx::spblas::conversion
