// CSR to CSC and back: the same transposition.
#pragma once

#include "spblas/conversion/compressed.h"

namespace qvx::spblas::conversion {

// Entries beyond the last line of the result are left out.
template <class T, class I>
void transpose(std::type_identity_t<compressed<const T, const I>> from, I from_lines,
               compressed<T, I> to, I to_lines, bool with_values) {
  const auto each_entry = [=](auto&& visit) {
    from.each_entry(from_lines, [&](I line, I index, i64 k) {
      if (index < to_lines) visit(index, line, k);
    });
  };
  // Without lines there may be no pointers.
  const i64 begin = from_lines > 0 ? from.begin(0) : 0;
  const i64 end = from_lines > 0 ? from.begin(from_lines) : 0;
  // One loop counts all entries, since the processor can't foresee where short lines end.
  count_lines(to, to_lines, [=](auto&& visit) {
#pragma GCC unroll 4
    for (i64 k = begin; k < end; k++) {
      const I index = I(from.indices[k] - from.base);
      if (index < to_lines) visit(index, I(0), k);
    }
  });
  place_entries(to, to_lines, with_values ? from.values : nullptr, each_entry,
                from.indices + begin);
}

// job: [0] 0 = to CSC; [1], [2] bases of CSR and CSC; [5] 0 = without values.
template <class T, class I>
void csr_csc(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
             T* csc_values, I* csc_rows, I* csc_pointers, I* info) {
  const compressed<T, I> csr{csr_values, csr_columns, csr_pointers, job[1]};
  const compressed<T, I> csc{csc_values, csc_rows, csc_pointers, job[2]};
  *info = 0;
  if (job[0] == 0)
    transpose(csr, size(n), csc, size(n), job[5] != 0);
  else
    transpose(csc, size(n), csr, size(n), job[5] != 0);
}

}  // namespace qvx::spblas::conversion
