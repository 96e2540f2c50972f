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

// The same for all steps of a run.
template <int Columns, class T, class Row, class Column, class Prepare, class Sum>
void add_run(i64 packs, i64 back, i64 steps, const T* a, Row row, Column column,
             const Prepare& prepare, const matrix_view<const T>& b, Sum (*sums)[Columns]) {
  constexpr int together = 4;
  i64 l = 0;
  for (; l + together <= steps; l += together, a += together * column)
    add_steps<together>(packs, back, a, row, column, prepare, b.sub(l, 0), sums);
  unroll<together - 1>([&](auto left) {
    if (steps - l == left + 1)
      add_steps<left + 1>(packs, back, a, row, column, prepare, b.sub(l, 0), sums);
  });
}

// Elements from a row of A to the next. A triangle stands for contiguous rows as well as columns.
template <class T>
std::ptrdiff_t row_distance(const operand<T>& a) {
  return a.is_whole() ? a.view.row : a.view.row * a.view.column;
}

template <class T>
inline constexpr int most_rows_together = 16 * width<T>;

// Contiguous rows go along together as long as their lines stay in the cache.
template <class T>
i64 rows_together(std::ptrdiff_t stride) {
  return std::min<i64>(most_rows_together<T>, cached_at(stride * i64(sizeof(T))));
}

// Columns of C that go together.
inline constexpr int thin_columns = 4;

// The rows fill at least a pack. The last one also holds rows before it, if they don't fill it.
template <int Columns, class T>
void add_columns(i64 m, i64 depth, const scalar<T>& alpha, const operand<T>& a,
                 const matrix_view<const T>& b, const matrix_view<T>& c) {
  using sum = running_sum<T, summation::as_tiles>;
  constexpr int most_packs = 16384 / (Columns * sizeof(sum));
  sum sums[most_packs + 1][Columns];
  const std::ptrdiff_t distance = row_distance(a);
  const i64 at_once = distance == 1 ? most_packs : rows_together<T>(distance) / width<T>;
  // Then the signs can wait for the end.
  const bool as_stored = alpha.is_unit() && !a.hermitian;
  const signs<T> ending(as_stored && a.view.conjugate, b.conjugate, as_stored && alpha == T(-1));
  for (i64 i = 0, packs; i < m; i += packs * width<T>) {
    packs = (m - i + width<T> - 1) / width<T>;
    if (packs > at_once + 1) packs = at_once;  // The last pack has company.
    const i64 back = std::max<i64>(0, i + packs * width<T> - m);
    std::fill_n(sums[0], packs * Columns, sum{});
    for_runs<most_rows_together<T> + width<T>>(
        a.sub(i, 0).transposed(), depth, packs * width<T> - back,
        [&](const matrix_view<const T>& run, i64 first, i64 steps) {
          with_strides(run.transposed(), [&](auto row, auto column) {
            const auto add = [&](const auto& prepare) {
              add_run(packs, back, steps, run.data, row, column, prepare, b.sub(first, 0), sums);
            };
            if (as_stored)
              add([](pack<T> x) QVX_INLINE { return x; });
            else
              alpha.with_packs(run.conjugate, add);
          });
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
void add_thin(i64 m, i64 n, i64 depth, const scalar<T>& alpha, const operand<T>& a,
              const matrix_view<const T>& b, const matrix_view<T>& c) {
  for (i64 j = 0; j < n; j += thin_columns)
    unroll<thin_columns>([&](auto last) {
      if (std::min<i64>(n - j, thin_columns) == last + 1)
        add_columns<last + 1>(m, depth, alpha, a, b.sub(0, j), c.sub(0, j));
    });
}

}  // namespace qvx::gemm
