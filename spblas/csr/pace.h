// Which way to solve a triangular system with one right-hand side is the fastest, as a few rows
// tell. Each has matrices where the others take up to twice the time.
#pragma once

#include "spblas/row_batches.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

struct triangle {
  bool lower, transposed;
  bool behind = false;  // another triangle in the same rows
};

enum class pace {
  steady,    // row by row
  from_end,  // the same for a diagonal behind another triangle, looked for from the row's end
  chained,   // the same for rows that wait for the one before: its solution stays in a register
  batches,   // several rows at once
};

template <triangle t, class T, class I>
pace find_pace(const csr_rows<T, I>& a, i64 rows, bool unit, bool has_batches) {
  constexpr bool upper = !t.lower && !t.transposed;
  if (rows >> 31) return pace::steady;  // find_sides compares in 32 bits
  // How many branches the processor would have to remember: the end of each row, and one for every
  // third entry.
  const i64 branches = rows + (a.end(a.base + rows - 1) - a.begin(a.base)) / 3;
  const bool all_remembered = 4 * branches <= 3 * remembered_branches;  // other kernels need some
  // An upper solve knows its nearest entry beforehand.
  if (upper && all_remembered) return pace::chained;

  // Entries beside the diagonal.
  const auto each_entry = [&](i64 row, auto&& body) {
    for (i64 k = a.begin(row); k < a.end(row); k++) {
      const i64 distance = t.lower ? row - a.columns[k] : a.columns[k] - row;
      if (t.lower && distance <= 0) break;  // what stands behind may be another triangle
      if (distance > 0) body(distance);
    }
  };
  // Up to four kinds of rows may take turns, which the processor foresees, so a row is compared
  // with the next of its kind. The step is odd, to meet all kinds. Small triangles aren't asked.
  constexpr i64 turn = 12;
  const i64 step = std::max(rows / 32, i64(128)) | 1;
  int asked = 0, waiting = 0, varying = 0, behind = 0, near = 0;
  i64 entries = 0;
  for (i64 row = a.base + step / 2; row + turn < a.base + rows; row += step, asked++) {
    i64 count = 0, next_count = 0, nearest = rows, farthest = 0;
    each_entry(row, [&](i64 distance) {
      count++, nearest = std::min(nearest, distance), farthest = std::max(farthest, distance);
    });
    each_entry(row + turn, [&](i64) { next_count++; });
    entries += count;
    // While more than a few entries are summed, the row before gets ready.
    waiting += nearest == 1 && count <= (unit ? 4 : 8);
    varying += count != next_count;
    behind += upper && a.begin(row) < a.end(row) && a.columns[a.begin(row)] < row;
    near += farthest * i64(sizeof(T)) <= own_cache;
  }
  if (waiting > (all_remembered ? 2 : 6) * (asked - waiting)) return pace::chained;
  const pace one_by_one = 2 * behind > asked && !unit ? pace::from_end : pace::steady;
  if (branches <= remembered_branches)
    return upper && (2 * behind <= asked || 3 * varying <= asked) ? pace::chained : one_by_one;
  // A mispredicted branch takes as long as five entries in a batch.
  if (has_batches && a.rows_adjoin() && 2 * near > asked && entries < 5 * varying)
    return pace::batches;
  return one_by_one;
}

}  // namespace qvx::spblas::csr
