// Elements, which are blocks of order 1, times dense matrices of either layout.
#pragma once

#include "spblas/blocks/tile.h"

namespace qvx::spblas::blocks {

// One column, which is a plain vector. What an entry stands for is added row by row: its product to
// the sum of its own row, its mirror image's at once to the row that is its column.
template <bool Own, bool Mirrored, class T, class I>
[[gnu::noinline]] void add_element_column(block_rows<T, I, constant<1>> a, i64 first, i64 end,
                                          entry_roles roles, T alpha, const T* x, T* y) {
  const multiplier<T> own_alpha(negates(roles.own) ? -alpha : alpha);
  const scalar<T> mirrored_alpha(negates(roles.mirrored) ? -alpha : alpha);
  const T* const at_columns = x - a.base;
  T* const to_columns = y - a.base;
  for (i64 i = first; i < end; i++) {
    if (Mirrored && a.begin(i) >= a.end(i)) continue;
    row_sum<T> sum;
    const factor<T> by_scaled(Mirrored ? mirrored_alpha * x[i] : T(0), conjugates(roles.mirrored));
    const bool any = a.each_block(i, roles.which, [&](i64 p, i64 j) QVX_INLINE {
      if constexpr (Own) sum.add_one(at_columns + j, a.values + p);
      if constexpr (Mirrored)
        if (!Own || j != i + a.base) add_multiple(by_scaled, a.values[p], to_columns[j]);
    });
    if (Own && any)
      store<1>(y + i, load<1>(y + i) + own_alpha * joined_factors(conjugates(roles.own), sum));
  }
}

// A few columns. The sums of a row stay in registers, or those of two rows, unless rows go in
// batches.
template <int Columns, bool RowsContiguous, bool InBatches, class T, class I>
[[gnu::noinline]] void add_element_rows(block_rows<T, I, constant<1>> a, i64 first, i64 end,
                                        diagonals which, bool conjugate, T alpha,
                                        dense_matrix<const T, RowsContiguous> b,
                                        dense_matrix<T, RowsContiguous> c) {
  using packs = column_packs<Columns, T>;
  using sums = row_sum<T>[packs::count];
  const multiplier<T> by_alpha(alpha);
  const auto add = [&](sums& to, i64 p, i64 j) QVX_INLINE {
    const split_factor<T> f = a.values[p];
    unroll<packs::count>([&](auto k) QVX_INLINE {
      to[k].add(b.template load<packs::length(k)>(j, k * packs::size), f);
    });
  };
  const auto finish = [&](i64 i, const sums& of) QVX_INLINE {
    unroll<packs::count>([&](auto k) QVX_INLINE {
      constexpr int length = packs::length(k), column = k * packs::size;
      c.template store<length>(
          i, column,
          c.template load<length>(i, column) + by_alpha * joined_factors(conjugate, of[k]));
    });
  };
  if constexpr (InBatches) {
    const row_batches batches = *a.batches;
    sums rows[row_batches::most];
    return batches.each(
        a, first, end,
        [&](i64, i64 number, std::uint8_t* places) QVX_INLINE {
          unroll<packs::count>([&](auto k) QVX_INLINE { rows[number][k] = {}; });
          row_batches::set(places, number);
        },
        [&](i64 p, i64 number) QVX_INLINE {
          batches.fetch_ahead(a, p, [&](i64 j) QVX_INLINE {
            fetch(b.at(j, 0), Columns * sizeof(T));
            fetch(b.at(j, Columns - 1), sizeof(T));  // a row may end in one more line
          });
          add(rows[number], p, a.columns[p]);
        },
        [&](i64 row, i64 count) QVX_INLINE {
          for (i64 n = 0; n < count; n++)
            if (a.begin(row + n) < a.end(row + n)) finish(row + n, rows[n]);
        },
        [&](i64 row) {
          add_element_rows<Columns, RowsContiguous, false, T, I>(a, row, row + 1, which, conjugate,
                                                                 alpha, b, c);
        });
  }
  i64 i = first;
  if constexpr (packs::count <= 2)
    for (; which.all() && i + 2 <= end; i += 2) {
      sums rows[2];
      const bool both =
          a.each_of_two(i, [&](auto r, i64 p, i64 j) QVX_INLINE { add(rows[r], p, j); });
      unroll<2>([&](auto r) QVX_INLINE {
        if (both || a.has_blocks(i + r, which)) finish(i + r, rows[r]);
      });
    }
  for (; i < end; i++) {
    sums row;
    if (a.each_block(i, which, [&](i64 p, i64 j) QVX_INLINE { add(row, p, j); })) finish(i, row);
  }
}

template <int Columns, bool RowsContiguous, class T, class I>
void add_element_products(const block_rows<T, I, constant<1>>& a, i64 first, i64 end,
                          diagonals which, bool conjugate, T alpha,
                          const dense_matrix<const T, RowsContiguous>& b,
                          const dense_matrix<T, RowsContiguous>& c) {
  // Many sums in memory take longer than a mispredicted branch.
  constexpr bool few = column_packs<Columns, T>::count * sizeof(row_sum<T>) <= 32;
  const bool in_batches = which.all() && a.batches && (few || a.batches->are_scattered());
  (in_batches ? add_element_rows<Columns, RowsContiguous, true, T, I>
              : add_element_rows<Columns, RowsContiguous, false, T, I>)(a, first, end, which,
                                                                        conjugate, alpha, b, c);
}

// The same for the transpose: a row of B adds its multiples to those that its columns name.
template <int Columns, class T, class I>
[[gnu::noinline]] void add_element_multiples(block_rows<T, I, constant<1>> a, i64 first, i64 end,
                                             diagonals which, bool conjugate, T alpha,
                                             dense_matrix<const T, true> b,
                                             dense_matrix<T, true> c) {
  using packs = column_packs<Columns, T>;
  const multiplier<T> by_alpha(alpha);
  for (i64 i = first; i < end; i++) {
    if (a.begin(i) >= a.end(i)) continue;
    pack<T> scaled[packs::count];
    unroll<packs::count>([&](auto k) QVX_INLINE {
      scaled[k] = by_alpha * b.template load<packs::length(k)>(i, k * packs::size);
    });
    a.each_block(i, which, [&](i64 p, i64 j) QVX_INLINE {
      const split_factor<T> f = conjugate ? conj(a.values[p]) : a.values[p];
      unroll<packs::count>([&](auto k) QVX_INLINE {
        constexpr int length = packs::length(k), column = k * packs::size;
        c.template store<length>(j, column, c.template load<length>(j, column) + f * scaled[k]);
      });
    });
  }
}

}  // namespace qvx::spblas::blocks
