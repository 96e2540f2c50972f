// Products with a few columns and many rows. They go down A from end to end, a few steps of the
// depth at a time, and keep the sums in memory: a matrix comes faster that way than tile by tile.
#pragma once

#include "blas/level3/gemm/direct.h"
#include "common/cache.h"

namespace qvx::gemm {

// Asks for an element that may lie outside of the matrix.
template <class T>
QVX_INLINE inline void prefetch(const T* x, std::ptrdiff_t offset) {
  const auto place = std::uintptr_t(x) + std::uintptr_t(offset) * sizeof(T);
  _mm_prefetch(reinterpret_cast<const char*>(place), _MM_HINT_T0);
}

// sums += A*B for the next steps of the depth, A's packs after `prepare`. There is at least one;
// the last one begins `back` rows earlier. Contiguous columns ask for those that come next,
// contiguous rows for what they have two lines on.
template <int Steps, int Columns, class T, class Row, class Column, class Prepare, class Sum>
QVX_INLINE inline void add_steps(i64 packs, i64 back, const T* a, Row row, Column column,
                                 const Prepare& prepare, const matrix_view<const T>& b,
                                 Sum (*sums)[Columns]) {
  constexpr int line = 64, packs_in_line = 4;
  split_factor<T> elements[Steps][Columns];
  for (int u = 0; u < Steps; u++)
    for (int j = 0; j < Columns; j++) elements[u][j] = split_factor<T>(*b.at(u, j));
  const auto add_pack = [&](i64 v) QVX_INLINE {
    if constexpr (Steps > 1 && std::is_same_v<Row, unit_stride>) {
      if (v % packs_in_line == 0)
        unroll<Steps>([&](auto u) QVX_INLINE { prefetch(a, (Steps + u) * column); });
    } else if constexpr (Steps > 1 && std::is_same_v<Column, unit_stride>) {
      if (std::uintptr_t(a) % line < Steps * sizeof(T))
        unroll<width<T>>([&](auto i) QVX_INLINE { prefetch(a, i * row + 2 * line / sizeof(T)); });
    }
    pack<T> x[Steps];
    load_steps(a, row, column, x);
    unroll<Steps>([&](auto u) QVX_INLINE {
      const pack<T> prepared = prepare(x[u]);
      unroll<Columns>([&](auto j) QVX_INLINE { sums[v][j].add(prepared, elements[u][j]); });
    });
  };
  for (i64 v = 0; v < packs - 1; v++, a += width<T> * row) add_pack(v);
  a -= back * row;
  add_pack(packs - 1);
}

// Contiguous rows go along together as long as their lines stay in the cache.
template <class T>
i64 rows_together(std::ptrdiff_t stride) {
  return std::min<i64>(16 * width<T>, cached_at(stride * i64(sizeof(T))));
}

// The rows fill at least a pack. The last one also holds rows before it, if they don't fill it.
template <int Columns, class T, class Row, class Column, class Prepare>
void add_thin(i64 m, i64 depth, const T* a, Row row, Column column, const Prepare& prepare,
              const matrix_view<const T>& b, const signs<T>& ending, const matrix_view<T>& c) {
  using sum = running_sum<T, summation::as_tiles>;
  constexpr bool by_columns = std::is_same_v<Row, unit_stride>;
  constexpr int together = 4, most_packs = by_columns ? 16384 / (Columns * sizeof(sum)) : 16;
  sum sums[most_packs][Columns];
  const i64 at_once = by_columns ? most_packs : rows_together<T>(row) / width<T>;
  for (i64 i = 0; i < m; i += at_once * width<T>) {
    const i64 packs = std::min(at_once, (m - i + width<T> - 1) / width<T>),
              back = std::max<i64>(0, i + packs * width<T> - m);
    std::fill_n(sums[0], packs * Columns, sum{});
    const T* next = a + i * row;
    i64 l = 0;
    for (; l + together <= depth; l += together, next += together * column)
      add_steps<together>(packs, back, next, row, column, prepare, b.sub(l, 0), sums);
    unroll<together - 1>([&](auto left) {
      if (depth - l == left + 1)
        add_steps<left + 1>(packs, back, next, row, column, prepare, b.sub(l, 0), sums);
    });
    for (i64 v = 0; v < packs; v++) {
      const i64 known = v == packs - 1 ? back : 0;
      pack<T> totals[Columns];
      for (int j = 0; j < Columns; j++) totals[j] = ending.total(sums[v][j]);
      if (c.row == 1 && known == 0)
        for (int j = 0; j < Columns; j++) {
          T* const to = c.at(i + v * width<T>, j);
          store(to, load(to) + totals[j]);
        }
      else  // A row at a time, since its elements may be neighbours.
        for (i64 q = known; q < width<T>; q++)
          for (int j = 0; j < Columns; j++)
            *c.at(i + v * width<T> - known + q, j) += reinterpret_cast<const T*>(&totals[j])[q];
    }
  }
}

// C += alpha*A*B for rows that fill at least a pack.
template <class T>
void add_thin(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const matrix_view<const T>& a,
              const matrix_view<const T>& b, const matrix_view<T>& c) {
  constexpr int together = 4;
  const auto add = [&](const auto& prepare, const signs<T>& ending) {
    with_strides(a, [&](auto row, auto column) {
      for (i64 j = 0; j < n; j += together)
        unroll<together>([&](auto last) {
          if (std::min<i64>(n - j, together) == last + 1)
            add_thin<last + 1>(m, depth, a.data, row, column, prepare, b.sub(0, j), ending,
                               c.sub(0, j));
        });
    });
  };
  if (alpha.is_unit())
    add([](pack<T> x) QVX_INLINE { return x; }, {a.conjugate, b.conjugate, alpha == T(-1)});
  else
    alpha.with_packs(a.conjugate, [&](const auto& multiply) {
      add(multiply, {false, b.conjugate, false});
    });
}

}  // namespace qvx::gemm
