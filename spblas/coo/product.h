// Products with a matrix of loose entries: C += alpha*op(A)*B. A vector is a matrix of one column.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "spblas/dense_matrix.h"
#include "spblas/entries.h"
#include "spblas/formats.h"

namespace qvx::spblas::coo {

// A role's sign goes to alpha, once for all entries, its conjugation to each value.
template <class T>
T with_sign(role r, T alpha) {
  return negates(r) ? -alpha : alpha;
}
template <class T>
T conjugated(role r, T value) {
  return conjugates(r) ? conj(value) : value;
}

// Whether an entry's products with some columns take so little that what is beside them counts.
template <int Columns, bool RowsContiguous, class T>
constexpr bool are_few = (RowsContiguous ? column_packs<Columns, T>::count : Columns) <= 4;

// For a block of neighbouring columns and the entries from `begin` on. The row of C that they go to
// stays in registers for as long as it is the same. `Mirrors` says whether they count twice: the
// code for that would keep the others from their registers.
template <int Columns, bool Mirrors, class T, class I, bool RowsContiguous, class C>
QVX_INLINE inline void add_entries(entry_roles roles, coordinates<const T, const I> a, i64 begin,
                                   i64 end, T alpha, const dense_matrix<const T, RowsContiguous>& b,
                                   const C& c) {
  const T by_own = with_sign(roles.own, alpha), by_mirrored = with_sign(roles.mirrored, alpha);
  for (i64 e = begin; e < end;) {
    const I row = a.rows[e];
    if (!roles.which.has(i64(a.columns[e]) - row)) {
      e++;
      continue;
    }
    row_tile<Columns, T> sums;
    sums.load(c, row);
    // Whether the next entry is of the same row.
    const auto add_one = [&]() QVX_INLINE {
      const I column = a.columns[e];
      if (roles.which.has(i64(column) - row)) {
        const T value = a.values[e];
        sums.add_multiple(factor<T>(by_own * conjugated(roles.own, value)), b, column);
        if (Mirrors && row != column) {
          row_tile<Columns, T> other;
          other.load(c, column);
          other.add_multiple(factor<T>(by_mirrored * conjugated(roles.mirrored, value)), b, row);
          other.store(c, column);
        }
      }
      return ++e < end && a.rows[e] == row;
    };
    // With four entries to a turn, a short loop is fast wherever it lies in the cache's lines.
    if constexpr (are_few<Columns, RowsContiguous, T>)
      while (add_one() && add_one() && add_one() && add_one()) continue;
    else
      while (add_one()) continue;
    sums.store(c, row);
  }
}

// For a vector. Inlined below, the loop would run out of registers.
template <entry_roles roles, class T, class I>
[[gnu::noinline]] void add_rows(const coordinates<const T, const I>& a, i64 begin, i64 end, T alpha,
                                const T* x, T* y) {
  add_entries<1, roles.mirrored != role::nothing, T, I>(roles, a, begin, end, alpha,
                                                        dense_matrix<const T, false>(x, 0, 0),
                                                        dense_matrix<T, false>(y, 0, 0));
}

// The same in any order. Where the row changes, and where one entry counts and the next doesn't,
// the processor may mispredict a branch, which takes as long as a dozen entries. It remembers some
// ten thousand of these changes from the last call. So a sample tells how many there are.
template <entry_roles roles, class T, class I>
[[gnu::noinline]] void add_to_vector(const coordinates<const T, const I>& entries, i64 begin,
                                     i64 end, T alpha, const T* x, T* y) {
  const auto a = entries;
  const auto counts = [&](i64 e) QVX_INLINE {
    return roles.which.has(i64(a.columns[e]) - i64(a.rows[e]));
  };
  const i64 count = end - begin, step = std::max<i64>(16, count / 64);
  i64 row_changes = 0, count_changes = 0;
  for (i64 e = begin; e + 1 < end; e += step) {
    row_changes += a.rows[e] != a.rows[e + 1] ? step : 0;
    count_changes += counts(e) != counts(e + 1) ? step : 0;
  }
  const bool remembered = row_changes + count_changes < 10000;
  constexpr bool is_diagonal = roles.which.first == roles.which.last;  // one entry in a row

  const T by_own = with_sign(roles.own, alpha), by_mirrored = with_sign(roles.mirrored, alpha);
  const auto add = [&](i64 e) QVX_INLINE {
    const I row = a.rows[e], column = a.columns[e];
    const T value = a.values[e];
    add_multiple(factor<T>(by_own * conjugated(roles.own, value)), x[column], y[row]);
    if (roles.mirrored != role::nothing && row != column)
      add_multiple(factor<T>(by_mirrored * conjugated(roles.mirrored, value)), x[row], y[column]);
  };
  const bool in_turns = !remembered && 12 * count_changes > count;
  if (in_turns)
    for (; begin + 64 <= end; begin += 64) {
      std::uint64_t counting = 0;  // a bit for each entry
      // The processor fetches ahead what is read forwards, but bits are gathered faster from the
      // last one on: so it is eight entries forwards, and backwards among these.
      for (int k = 0; k < 64; k += 8) {
        std::uint64_t eight = 0;
        for (int j = 8; j-- > 0;) eight = 2 * eight + counts(begin + k + j);
        counting |= eight << k;
      }
      for (; counting != 0; counting &= counting - 1) add(begin + std::countr_zero(counting));
    }
  // Also the last ones in turns, which are fewer than 64.
  if (in_turns || is_diagonal || (remembered ? 2 : 12) * row_changes > count) {
#pragma GCC unroll 4
    for (i64 e = begin; e < end; e++)
      if (counts(e)) add(e);
  } else {
    add_rows<roles, T, I>(entries, begin, end, alpha, x, y);
  }
}

}  // namespace qvx::spblas::coo
