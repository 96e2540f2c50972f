// CSR to diagonals and back.
#pragma once

#include <algorithm>

#include "common/memory.h"
#include "spblas/conversion/compressed.h"
#include "spblas/conversion/values.h"

namespace qvx::spblas::conversion {

// The offsets of all diagonals with entries, the fullest first, of equal ones the lowest. `counts`
// has a place for each offset from -(n - 1) to n - 1. Gives their number.
template <class T, class I>
I choose_diagonals(compressed<T, I> csr, I n, I* counts, I* offsets) {
  I* of_main = counts + n - 1;
  std::fill_n(counts, 2 * i64(n) - 1, I(0));
  csr.each_entry(n, [&](I i, I j, i64) { of_main[j - i]++; });
  I found = 0;
  for (I offset = 1 - n; offset < n; offset++)
    if (of_main[offset]) offsets[found++] = offset;
  std::sort(offsets, offsets + found,
            [&](I a, I b) { return of_main[a] != of_main[b] ? of_main[a] > of_main[b] : a < b; });
  return found;
}

// Entries that lie on none of the diagonals go into `rest`, if there is one. False when memory is
// refused.
template <class T, class I>
bool csr_to_dia(compressed<T, I> csr, I n, diagonal_matrix<T, I> dia, I* count, bool choose,
                const compressed<T, I>* rest) {
  const buffer<I> work(std::max<i64>(2 * i64(n) - 1, 1));
  if (!work) return false;
  if (choose) *count = choose_diagonals(csr, n, work.get(), dia.offsets);

  // Which diagonal has an offset, counted from 1; the first of equal ones.
  I* of_main = work.get() + n - 1;
  std::fill_n(work.get(), 2 * i64(n) - 1, I(0));
  for (I d = *count; d > 0; d--)
    if (dia.offsets[d - 1] > -n && dia.offsets[d - 1] < n) of_main[dia.offsets[d - 1]] = d;

  for (I d = 0; d < *count; d++) clear_short(&dia.at(0, d), dia.ld);
  i64 left = 0;
  if (rest) rest->pointers[0] = rest->base;
  for (i64 i = 0; i < n; i++) {
    for (i64 k = csr.begin(i), end = csr.begin(i + 1); k < end; k++) {
      const I j = csr.indices[k] - csr.base;
      if (const I d = of_main[j - i])
        dia.at(i, d - 1) = csr.values[k];
      else if (rest)
        rest->put(left++, j, csr.values[k]);
    }
    if (rest) rest->pointers[i + 1] = I(left + rest->base);
  }
  return true;
}

template <class T, class I>
void dia_to_csr(diagonal_matrix<T, I> dia, I count, compressed<T, I> csr, I n, bool with_zeros) {
  i64 found = 0;
  csr.pointers[0] = csr.base;
  for (i64 i = 0; i < n; i++) {
    for (i64 d = 0; d < count; d++) {
      const i64 j = i + dia.offsets[d];
      if (j < 0 || j >= n) continue;
      // More streams than the processor fetches ahead by itself.
      __builtin_prefetch(&dia.at(i + 16, d));
      const T value = dia.at(i, d);
      if (with_zeros || !is_zero(value)) csr.put(found++, I(j), value);
    }
    csr.pointers[i + 1] = I(found + csr.base);
  }
}

// job: [0] 0 = to diagonals; [1], [2] bases of CSR and of the rest; [5] to diagonals: the tens say
// whether the diagonals are chosen here, the units whether there is a rest; to CSR: 0 = without
// zeros. The information is written only when memory is refused.
template <class T, class I>
void csr_dia(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
             T* dia_values, const I* dia_ld, I* offsets, I* count, T* rest_values, I* rest_columns,
             I* rest_pointers, I* info) {
  const compressed<T, I> csr{csr_values, csr_columns, csr_pointers, job[1]};
  const compressed<T, I> rest{rest_values, rest_columns, rest_pointers, job[2]};
  const diagonal_matrix<T, I> dia{dia_values, *dia_ld, offsets};
  if (job[0] != 0)
    dia_to_csr(dia, *count, csr, size(n), job[5] != 0);
  else if (!csr_to_dia(csr, size(n), dia, count, job[5] / 10 != 0,
                       job[5] % 10 != 0 ? &rest : nullptr))
    *info = -1;
}

}  // namespace qvx::spblas::conversion
