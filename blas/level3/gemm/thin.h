// Products with a few columns and many rows. They go down A from end to end, a few steps of the
// depth at a time, and keep the sums in memory: a matrix comes faster that way than tile by tile.
#pragma once

#include "blas/level3/gemm/direct.h"

namespace qvx::gemm {

// sums += A*B for the next steps of the depth, A's packs after `prepare`. Contiguous columns ask
// for those that come next.
template <int Steps, int Columns, class T, class Row, class Column, class Prepare, class Sum>
QVX_INLINE inline void add_steps(i64 packs, const T* a, Row row, Column column,
                                 const Prepare& prepare, const matrix_view<const T>& b,
                                 Sum (*sums)[Columns]) {
  constexpr int packs_in_line = 4;
  split_factor<T> elements[Steps][Columns];
  for (int u = 0; u < Steps; u++)
    for (int j = 0; j < Columns; j++) elements[u][j] = split_factor<T>(*b.at(u, j));
  for (i64 v = 0; v < packs; v++, a += width<T> * row) {
    if constexpr (Steps > 1 && std::is_same_v<Row, unit_stride>)
      if (v % packs_in_line == 0)
        unroll<Steps>([&](auto u) QVX_INLINE {
          const auto next = std::uintptr_t(a) + std::uintptr_t((Steps + u) * column) * sizeof(T);
          _mm_prefetch(reinterpret_cast<const char*>(next), _MM_HINT_T0);
        });
    pack<T> x[Steps];
    load_steps(a, row, column, x);
    unroll<Steps>([&](auto u) QVX_INLINE {
      const pack<T> prepared = prepare(x[u]);
      unroll<Columns>([&](auto j) QVX_INLINE { sums[v][j].add(prepared, elements[u][j]); });
    });
  }
}

// The rows come in whole packs.
template <int Columns, class T, class Row, class Column, class Prepare>
void add_thin(i64 m, i64 depth, const T* a, Row row, Column column, const Prepare& prepare,
              const matrix_view<const T>& b, const signs<T>& ending, const matrix_view<T>& c) {
  using sum = running_sum<T, summation::as_tiles>;
  constexpr bool by_columns = std::is_same_v<Row, unit_stride>;
  constexpr int together = 4, most_packs = by_columns ? 16384 / (Columns * sizeof(sum)) : 16;
  sum sums[most_packs][Columns];
  for (i64 i = 0; i < m; i += most_packs * width<T>) {
    const i64 packs = std::min<i64>(most_packs, (m - i) / width<T>);
    std::fill_n(sums[0], packs * Columns, sum{});
    const T* next = a + i * row;
    i64 l = 0;
    for (; l + together <= depth; l += together, next += together * column)
      add_steps<together>(packs, next, row, column, prepare, b.sub(l, 0), sums);
    for (; l < depth; l++, next += column)
      add_steps<1>(packs, next, row, column, prepare, b.sub(l, 0), sums);
    for (i64 v = 0; v < packs; v++)
      for (int j = 0; j < Columns; j++) {
        T* const to = c.at(i + v * width<T>, j);
        const pack<T> total = ending.total(sums[v][j]);
        if (c.row == 1)
          store(to, load(to) + total);
        else
          unroll<width<T>>(
              [&](auto q) QVX_INLINE { to[q * c.row] += reinterpret_cast<const T*>(&total)[q]; });
      }
  }
}

// C += alpha*A*B for rows in whole packs.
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
