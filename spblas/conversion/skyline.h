// One triangle of a CSR matrix to skyline storage and back.
#pragma once

#include <algorithm>

#include "spblas/conversion/compressed.h"
#include "spblas/conversion/nonzeros.h"
#include "spblas/conversion/values.h"

namespace qvx::spblas::conversion {

template <class T, class I>
void csr_to_skyline(compressed<T, I> csr, skyline_matrix<T, I> sky, I n, bool with_values,
                    i64 capacity, I* info) {
  // visit(line, distance from the diagonal, position) for the triangle's entries.
  const auto each_entry = [=](auto&& visit) {
    csr.each_entry(n, [&](I i, I j, i64 k) {
      const I distance = sky.upper ? j - i : i - j;
      if (distance >= 0) visit(sky.upper ? j : i, distance, k);
    });
  };
  // The lengths of the lines first, then where they end.
  I* ends = sky.pointers + 1;
  std::fill_n(ends, n, I(1));
  each_entry([&](I line, I distance, i64) {
    if (ends[line] <= distance) ends[line] = distance + 1;
  });
  i64 total = 0;
  sky.pointers[0] = sky.base;
  for (I line = 0; line < n; line++) ends[line] = I((total += ends[line]) + sky.base);
  if (!with_values) return;

  *info = total > capacity;
  if (*info) {
    // Callers get the pointers of a lower triangle that doesn't fit counted from 1.
    for (I i = 0; !sky.upper && i <= n; i++) sky.pointers[i] += 1 - sky.base;
    return;
  }
  clear(sky.values, total);
  each_entry([&](I line, I distance, i64 k) {
    sky.values[sky.begin(line + 1) - 1 - distance] = csr.values[k];
  });
}

template <class T, class I>
void skyline_to_csr(skyline_matrix<T, I> sky, compressed<T, I> csr, I n) {
  // visit(distance from the diagonal, position) for the line's values but zeros.
  const auto each_in_line = [=](I line, auto&& visit) {
    const i64 begin = i64(sky.pointers[line]) - sky.base, end = begin + sky.length(line);
    each_nonzero(sky.values, {begin, end}, [&](i64 k) { visit(I(end - 1 - k), k); });
  };
  if (sky.upper) {
    const auto each_entry = [=](auto&& visit) {
      for (I line = 0; line < n; line++)
        each_in_line(line, [&](I distance, i64 k) { visit(I(line - distance), line, k); });
    };
    count_lines(csr, n, each_entry);
    place_entries(csr, n, sky.values, each_entry);
  } else {
    i64 found = 0;
    csr.pointers[0] = csr.base;
    for (I line = 0; line < n; line++) {
      each_in_line(line,
                   [&](I distance, i64 k) { csr.put(found++, line - distance, sky.values[k]); });
      csr.pointers[line + 1] = I(found + csr.base);
    }
  }
}

// job: [0] 0 = to skyline; [1], [2] bases of CSR and skyline; [3] 0 = lower triangle; [4] how many
// values the skyline can take; [5] 0 = with values. The information is written only with them.
template <class T, class I>
void csr_sky(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
             T* sky_values, I* sky_pointers, I* info) {
  const compressed<T, I> csr{csr_values, csr_columns, csr_pointers, job[1]};
  const skyline_matrix<T, I> sky{sky_values, sky_pointers, job[2], job[3] != 0};
  if (job[0] == 0)
    csr_to_skyline(csr, sky, size(n), job[5] == 0, job[4], info);
  else
    skyline_to_csr(sky, csr, size(n));
}

}  // namespace qvx::spblas::conversion
