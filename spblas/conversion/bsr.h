// CSR to square blocks and back.
#pragma once

#include <algorithm>
#include <cstdint>

#include "common/memory.h"
#include "spblas/conversion/compressed.h"
#include "spblas/conversion/values.h"

namespace qvx::spblas::conversion {

enum class wanted { count, structure, all };

// Of a place that is stored twice the later value counts, or with `Adds` the sum. Inlined, this
// loop and the next would run out of registers.
template <bool Adds = false, class T, class I>
[[gnu::noinline]] I csr_to_bsr(compressed<T, I> csr, i64 rows, block_matrix<T, I> bsr,
                               wanted what) {
  const i64 size = bsr.size;
  if (size < 1) return 1;
  // All columns' bits together are no less than the largest column, and take less time to find.
  I columns = 0;
  const i64 step = has_reversed_line(csr.pointers, rows) ? 1 : rows;
  for (i64 row = 0; row < rows; row += step)
    for (i64 k = csr.begin(row), end = csr.begin(row + step); k < end; k++)
      columns |= csr.indices[k];
  // For each block column its latest block, counted from 1.
  const i64 block_columns = columns / size + 1;
  const buffer<I> latest(block_columns);
  if (!latest) return -1;
  if (bsr.ld / size < size) return 2;  // the square may leave the range
  std::fill_n(latest.get(), block_columns, I(0));

  // (j + 1) * inverse / 2^64 is the block column of j, several times faster than by a division. For
  // unsigned numbers it takes a single multiplication.
  const std::uint64_t inverse = ~std::uint64_t(0) / std::uint64_t(size);
  I blocks = 0;
  if (what != wanted::count) bsr.pointers[0] = bsr.base;
  for (i64 top = 0; top < rows; top += size) {
    const I before = blocks;
    for (i64 i = top; i < std::min(top + size, rows); i++) {
      const i64 row = (i - top) * bsr.down() - bsr.ld;  // blocks count from 1 here
      for (i64 k = csr.begin(i), end = csr.begin(i + 1); k < end; k++) {
        const i64 j = csr.indices[k] - csr.base;
        const auto column = i64((unsigned __int128)std::uint64_t(j + 1) * inverse >> 64);
        I& block = latest[column];
        if (block <= before) {
          if (what != wanted::count) bsr.indices[blocks] = I(column + bsr.base);
          if (what == wanted::all) clear_short(bsr.block(blocks), size * size);
          block = ++blocks;
        }
        if (what == wanted::all) {
          T& value = bsr.values[row + block * bsr.ld + (j - column * size) * bsr.right()];
          value = Adds ? value + csr.values[k] : csr.values[k];
        }
      }
    }
    if (what != wanted::count) bsr.pointers[top / size + 1] = blocks + bsr.base;
  }
  if (what == wanted::count) bsr.pointers[0] = blocks;
  return 0;
}

template <class T, class I>
[[gnu::noinline]] void bsr_to_csr(block_matrix<T, I> bsr, i64 block_rows, compressed<T, I> csr,
                                  bool with_values, bool with_zeros) {
  i64 found = 0;
  csr.pointers[0] = csr.base;
  for (i64 row = 0; row < block_rows; row++)
    for (i64 r = 0; r < bsr.size; r++) {
      for (i64 b = bsr.begin(row); b < bsr.begin(row + 1); b++) {
        const i64 first = (bsr.indices[b] - bsr.base) * bsr.size + csr.base;
        const i64 values = b * bsr.ld + r * bsr.down();
        for (i64 q = 0; q < bsr.size; q++) {
          const i64 at = values + q * bsr.right();
          if (with_zeros || !is_zero(bsr.values[at])) {
            if (with_values) csr.values[found] = bsr.values[at];
            csr.indices[found++] = I(first + q);
          }
        }
      }
      csr.pointers[row * bsr.size + r + 1] = I(found + csr.base);
    }
}

// job: [0] 0 = to blocks; [1], [2] bases of CSR and blocks; [3] to CSR: 1 = without zeros; [5] to
// blocks: positive = all, -1 = only their number, into the first pointer, else all but the values;
// to CSR: 0 = without values. `m` counts the rows of the matrix that is given.
template <class T, class I>
void csr_bsr(const I* job, const I* m, const I* block_size, const I* block_ld, T* csr_values,
             I* csr_columns, I* csr_pointers, T* bsr_values, I* bsr_columns, I* bsr_pointers,
             I* info) {
  const compressed<T, I> csr{csr_values, csr_columns, csr_pointers, job[1]};
  // Blocks that count from 0 are stored by rows, others by columns.
  const block_matrix<T, I> bsr{
      {bsr_values, bsr_columns, bsr_pointers, job[2]}, *block_size, *block_ld, job[2] == 0};
  *info = 0;
  if (job[0] == 0)
    *info = csr_to_bsr(csr, size(m), bsr,
                       job[5] > 0     ? wanted::all
                       : job[5] == -1 ? wanted::count
                                      : wanted::structure);
  else
    bsr_to_csr(bsr, size(m), csr, job[5] != 0, job[3] != 1);
}

}  // namespace qvx::spblas::conversion
