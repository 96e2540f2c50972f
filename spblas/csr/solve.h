// Triangular systems. The solutions replace the right-hand sides, which are the columns of a dense
// matrix.
#pragma once

#include <algorithm>
#include <bit>

#include "common/pivot.h"
#include "common/unroll.h"
#include "spblas/dense_matrix.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

struct triangle {
  bool lower, transposed;
};

// The row's first entry at or right of the diagonal.
template <class T, class I>
std::int64_t find_diagonal(csr_rows<T, I> a, std::int64_t row) {
  std::int64_t k = a.begin(row);
  while (k < a.end(row) && a.columns[k] < row) k++;
  return k;
}

// op(A)*X = B for `count` columns: a single block of `Size`, or blocks of up to `Size` that each
// row goes through before the next one.
//
// In a row, entries left of the diagonal stand before it, and those right of it behind. The one
// nearest to the diagonal takes its place if it isn't stored; a row without any has the divisor
// zero.
template <triangle t, int Size, bool SingleBlock, bool RowsContiguous, class T, class I>
void solve_columns(csr_rows<T, I> a, std::int64_t rows, bool unit, bool conjugate,
                   std::int64_t count, dense_matrix<T, RowsContiguous> b) {
  // Few columns keep the row solved before. It is needed last and at once, sooner than memory could
  // give it back. Where many columns are at work, the wait doesn't show.
  constexpr bool few = SingleBlock && Size <= 2 * width<T>;
  pack<T> latest[2] = {};
  std::int64_t solved = a.base - 1;
  // A stored value as a factor, conjugated or not.
  [[maybe_unused]] const pack<T> signs = conjugate ? repeated<T>(1, -1) : repeated<T>(-1, 1);
  pivot<T> by_d(T(1));  // the row's first block sets it

  constexpr bool forwards = t.lower != t.transposed;
  for (std::int64_t i = 0; i < rows; i++) {
    const std::int64_t r = a.base + (forwards ? i : rows - 1 - i);
    const std::int64_t begin = a.begin(r), end = a.end(r);
    const auto in_row = [&](std::int64_t k) { return begin <= k && k < end; };
    // Whether the entry found beside a unit diagonal is one to use.
    const auto beside = [&](std::int64_t k) { return unit && in_row(k) && a.columns[k] != r; };

    const auto solve_block = [&]<int Columns>(constant<Columns>, std::int64_t column) QVX_INLINE {
      // Three columns take a pack of two and one of one.
      constexpr int in_pack = std::min(Columns == 3 ? 2 : Columns, width<T>);
      constexpr int packs = (Columns + in_pack - 1) / in_pack;
      pack<T> x[packs];
      // Memory is fast in one direction: from the last row on, the last columns come first.
      const auto block = b.from(SingleBlock || forwards ? column : count - Columns - column);

      const auto get = [&]<int i>(std::int64_t row, constant<i>) QVX_INLINE {
        return block.template load<std::min(in_pack, Columns - i * in_pack)>(row, i * in_pack);
      };
      const auto set = [&]<int i>(std::int64_t row, constant<i>, pack<T> v) QVX_INLINE {
        block.template store<std::min(in_pack, Columns - i * in_pack)>(row, i * in_pack, v);
      };
      const auto entry = [&](std::int64_t k) QVX_INLINE {
        if constexpr (is_complex<T>)
          return factor<T>(repeated<T>(a.values[k].re), repeated<T>(a.values[k].im) * signs);
        else if constexpr (Columns == 1)
          return load<1>(a.values + k);
        else
          return factor<T>(a.values[k]);
      };
      const auto subtract = [&](std::int64_t k) QVX_INLINE {
        const auto v = entry(k);
        const std::int64_t other = a.columns[k];
        if (few && other == solved) [[unlikely]]
          unroll<packs>([&](auto i) QVX_INLINE { x[i] -= v * latest[i]; });
        else
          unroll<packs>([&](auto i) QVX_INLINE { x[i] -= v * get(other, i); });
      };
      const auto subtract_from_other = [&](std::int64_t k) QVX_INLINE {
        const auto v = entry(k);
        const std::int64_t other = a.columns[k];
        unroll<packs>([&](auto i) QVX_INLINE { set(other, i, get(other, i) - v * x[i]); });
      };
      const auto finish = [&](std::int64_t diagonal) QVX_INLINE {
        if (!unit) {
          if (SingleBlock || column == 0) {
            const T d = in_row(diagonal) ? a.values[diagonal] : T(0);
            by_d = pivot<T>(conjugate ? conj(d) : d);
          }
          unroll<packs>([&](auto i) QVX_INLINE { x[i] = by_d.divide(x[i], in_pack); });
        }
        unroll<packs>([&](auto i) QVX_INLINE { set(r, i, x[i]); });
        if constexpr (few) unroll<packs>([&](auto i) QVX_INLINE { latest[i] = x[i]; });
      };

      unroll<packs>([&](auto i) QVX_INLINE { x[i] = get(r, i); });
      if constexpr (t.lower && !t.transposed) {
        std::int64_t k = begin;
        for (; k < end && a.columns[k] < r; k++) subtract(k);
        finish(k);
      } else if constexpr (!t.transposed) {
        const std::int64_t diagonal = find_diagonal(a, r), last = diagonal + !beside(diagonal);
        for (std::int64_t k = end - 1; k >= last; k--) subtract(k);
        finish(diagonal);
      } else if constexpr (t.lower) {
        std::int64_t diagonal = end - 1;
        while (diagonal >= begin && a.columns[diagonal] > r) diagonal--;
        finish(diagonal);
        for (std::int64_t k = diagonal - !beside(diagonal); k >= begin; k--) subtract_from_other(k);
      } else {
        const std::int64_t diagonal = find_diagonal(a, r);
        finish(diagonal);
        for (std::int64_t k = diagonal + !beside(diagonal); k < end; k++) subtract_from_other(k);
      }
    };
    if constexpr (SingleBlock)
      solve_block(constant<Size>{}, 0);
    else
      in_blocks<Size>(count, solve_block);
    solved = r;
  }
}

// op(A)*X = B for the columns from first on, `last` excluded, up to `Size` at once.
template <triangle t, int Size, bool RowsContiguous, class T, class I>
void solve(csr_rows<T, I> a, std::int64_t rows, bool unit, bool conjugate, std::int64_t first,
           std::int64_t last, dense_matrix<T, RowsContiguous> b) {
  const std::int64_t count = last - first;
  // Several blocks go through the rows together: alone, a small one would wait for every row. Not
  // so if columns are contiguous, because then a row lies all over the memory.
  if constexpr (RowsContiguous)
    if (count > Size || (count > 4 && !std::has_single_bit(std::uint64_t(count))))
      return solve_columns<t, Size, false>(a, rows, unit, conjugate, count, b.from(first));
  in_blocks<Size>(count, [&]<int Columns>(constant<Columns>, std::int64_t column) {
    solve_columns<t, Columns, true>(a, rows, unit, conjugate, Columns, b.from(first + column));
  });
}

// The same for a diagonal matrix: B is multiplied by alpha/op(d), formed once in a row.
template <bool RowsContiguous, class T, class I>
void solve_diagonal(csr_rows<T, I> a, std::int64_t rows, bool conjugate, T alpha,
                    std::int64_t first, std::int64_t last, dense_matrix<T, RowsContiguous> b) {
  for (std::int64_t r = a.base; r < a.base + rows; r++) {
    const std::int64_t diagonal = find_diagonal(a, r);
    const T d = diagonal < a.end(r) ? a.values[diagonal] : T(0);
    T quotient;
    store<1>(&quotient, pivot<T>(conjugate ? conj(d) : d).divide(load<1>(&alpha), 1));
    const factor<T> f(quotient);
    const auto scale = [&]<int Count>(std::int64_t column) QVX_INLINE {
      b.template store<Count>(r, column, f * b.template load<Count>(r, column));
    };
    std::int64_t column = first;
    for (; column + width<T> <= last; column += width<T>)
      scale.template operator()<width<T>>(column);
    for (; column < last; column++) scale.template operator()<1>(column);
  }
}

}  // namespace qvx::spblas::csr
