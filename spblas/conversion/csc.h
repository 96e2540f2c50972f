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
  // One loop counts all entries, since the processor can't foresee where short lines end.
  const bool adjoin = !has_reversed_line(from.pointers, from_lines);
  const i64 step = adjoin ? from_lines : 1;
  count_lines(to, to_lines, [=](auto&& visit) {
    for (i64 line = 0; line < from_lines; line += step) {
#pragma GCC unroll 4
      for (i64 k = from.begin(line), end = from.begin(line + step); k < end; k++) {
        const I index = I(from.indices[k] - from.base);
        if (index < to_lines) visit(index, I(0), k);
      }
    }
  });
  // Without lines there may be no pointers.
  place_entries(to, to_lines, with_values ? from.values : nullptr, each_entry,
                adjoin && from_lines > 0 ? from.indices + from.begin(0) : nullptr);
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
