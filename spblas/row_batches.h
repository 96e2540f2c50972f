// Short rows in batches, with one loop over the entries of several. Row by row, the processor would
// mispredict the end of each if lengths vary, and wait for each element of a vector that no cache
// holds if columns lie anywhere.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "common/cache.h"
#include "common/unroll.h"

namespace qvx::spblas {

// The processor remembers from call to call how so many branches went. What varies more often it
// mispredicts, each time for as long as a dozen products.
inline constexpr i64 remembered_branches = 20'000;

class row_batches {
 public:
  static constexpr int most = 64, longest = 32;  // rows in a batch, and entries of each

  row_batches() = default;
  // For the rows of a matrix from `first` on, `end` excluded, and a vector with elements of `size`
  // bytes for its columns.
  template <class Rows>
  row_batches(const Rows& a, i64 first, i64 end, i64 size) {
    if (end - first > remembered_branches && a.rows_adjoin()) ask(a, first, end, size);
  }

  // Whether batches are faster than one row after the other.
  explicit operator bool() const { return lengths_vary_ || are_scattered(); }
  // Whether columns lie anywhere in more than a cache holds.
  bool are_scattered() const { return scattered_end_ > no_end; }

  // Calls fetch(column) for the entry some way behind this one, if columns lie anywhere.
  template <class Rows, class Fetch>
  QVX_INLINE void fetch_ahead(const Rows& a, i64 position, const Fetch& fetch) const {
    if (position + ahead < scattered_end_) fetch(i64(a.columns[position + ahead]));
  }

  // Each entry has a place, a number of its row's own: where its product goes, for example.
  // start(row, number, places) sets those of a row. Then add(position, place) is called for each
  // entry of the batch, and finish(row, count) once, with its first row. A long row is left to
  // alone(row).
  template <class Rows, class Start, class Add, class Finish, class Alone>
  QVX_INLINE static void each(const Rows& a, i64 first, i64 end, const Start& start, const Add& add,
                              const Finish& finish, const Alone& alone) {
    std::uint8_t places[(most + 1) * longest];
    for (i64 row = first; row < end;) {
      const i64 begin = a.begin(row), rows = std::min<i64>(end - row, most);
      i64 count = 0, entries = 0;
      for (; count < rows; count++) {
        const i64 length = a.end(row + count) - a.begin(row + count);
        if (std::uint64_t(length) > longest) break;
        start(row + count, count, places + entries);
        entries += length;
      }
#pragma GCC unroll 2
      for (i64 k = 0; k < entries; k++) add(begin + k, i64(places[k]));
      finish(row, count);
      row += count;
      if (count < rows) alone(row++);
    }
  }

  // Sets always as many places, so that nothing depends on a row's length. The next row replaces
  // the excess.
  static void set(std::uint8_t* places, i64 place) {
    std::memset(places, int(place), longest);
  }

 private:
  static constexpr i64 ahead = 64, no_end = std::numeric_limits<i64>::min();

  // For how many of these rows holds(row) is true, by a sample. The last one isn't asked, so that
  // each may be compared with the next.
  template <class Holds>
  static i64 count_rows(i64 first, i64 end, const Holds& holds) {
    const i64 step = (end - first) / 64 | 1;  // odd, to meet both of two kinds that take turns
    i64 count = 0;
    for (i64 row = first; row + 1 < end; row += step) count += holds(row) ? step : 0;
    return count;
  }

  template <class Rows>
  [[gnu::noinline]] void ask(const Rows& a, i64 first, i64 end, i64 size) {
    const i64 rows = end - first, entries = a.end(end - 1) - a.begin(first);
    if (entries <= 0) return;
    const auto length = [&](i64 row) { return a.end(row) - a.begin(row); };
    const auto middle = [&](i64 row) { return i64(a.columns[a.begin(row) + length(row) / 2]); };
    const i64 changes =
        count_rows(first, end, [&](i64 row) { return length(row) != length(row + 1); });
    const i64 leaps = count_rows(first, end, [&](i64 row) {
      return length(row) > 0 && length(row + 1) > 0 &&
             std::abs(middle(row) - middle(row + 1)) * size > last_cache / 12;
    });
    // A mispredicted branch takes as long as a dozen entries.
    lengths_vary_ = changes > remembered_branches && entries < 12 * changes;
    if (leaps > rows / 2) scattered_end_ = a.end(end - 1);
  }

  bool lengths_vary_ = false;
  i64 scattered_end_ = no_end;
};

}  // namespace qvx::spblas
