// CSR to coordinates and back.
#pragma once

#include <algorithm>

#include "spblas/conversion/compressed.h"
#include "spblas/conversion/sort.h"

namespace qvx::spblas::conversion {

template <class I>
void copy_shifted(const I* from, i64 count, I* to, I shift) {
  for (i64 k = 0; k < count; k++) to[k] = from[k] + shift;
}

template <class T, class I>
I csr_to_coo(compressed<T, I> csr, coordinates<T, I> coo, I n, I* count, I capacity, I fill) {
  const I entries = csr.pointers[n] - csr.pointers[0];
  if (entries > capacity) return 1;
  if (fill < 1 || fill > 3) return 2;
  if (fill == 3) std::copy_n(csr.values, entries, coo.values);
  if (fill >= 2) copy_shifted(csr.indices, entries, coo.columns, I(coo.base - csr.base));
  for (I i = 0; i < n; i++)
    std::fill(coo.rows + csr.begin(i), coo.rows + csr.begin(i + 1), I(i + coo.base));
  *count = entries;
  return 0;
}

template <class T, class I>
I coo_to_csr(coordinates<T, I> coo, compressed<T, I> csr, I n, I count, I capacity, I fill,
             bool sorted) {
  if (fill == 0 && count > std::max(capacity, I(0))) return 1;
  if (fill != 2)
    count_lines(csr, n, [=](auto&& visit) {
      for (i64 k = 0; k < count; k++) visit(I(coo.rows[k] - coo.base), I(0), k);
    });
  if (fill == 1) return 0;
  if (fill == 2 || std::is_sorted(coo.rows, coo.rows + count)) {
    std::copy_n(coo.values, count, csr.values);
    copy_shifted(coo.columns, count, csr.indices, I(csr.base - coo.base));
  } else {
    const auto each_entry = [=](auto&& visit) {
      for (i64 k = 0; k < count; k++)
        visit(I(coo.rows[k] - coo.base), I(coo.columns[k] - coo.base), k);
    };
    place_entries(csr, n, coo.values, each_entry, coo.rows);
  }
  for (I i = 0; sorted && fill != 2 && i < n; i++) sort_line(csr, i);
  return 0;
}

// job: [0] 0 = to coordinates, 2 = to CSR with sorted rows, else to CSR; [1], [2] bases of CSR and
// coordinates; [4] how many entries the result can take; [5] what is filled. To coordinates: 1
// rows, 2 columns too, 3 values too. To CSR: 0 all, 1 pointers, 2 all but the pointers, else all
// without a look at the capacity.
template <class T, class I>
void csr_coo(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers, I* count,
             T* coo_values, I* coo_rows, I* coo_columns, I* info) {
  const compressed<T, I> csr{csr_values, csr_columns, csr_pointers, job[1]};
  const coordinates<T, I> coo{coo_values, coo_rows, coo_columns, job[2]};
  *info = job[0] == 0 ? csr_to_coo(csr, coo, size(n), count, job[4], job[5])
                      : coo_to_csr(coo, csr, size(n), size(count), job[4], job[5], job[0] == 2);
}

}  // namespace qvx::spblas::conversion
