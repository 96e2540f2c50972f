// Products of a block: one slice of the depth, from packed operands.
#pragma once

#include "blas/level3/gemm/kernel_info.h"
#include "blas/level3/gemm/packing.h"

namespace qvx::gemm {

// A part of C, as large as a block or as small as a tile.
template <class T>
struct target {
  matrix_view<T> c;
  i64 rows, columns;
  shape part = shape::full;
  i64 below = 0;  // row - column of the first element

  target columns_from(i64 j, i64 count) const {
    return {c.sub(0, j), rows, std::min(count, columns - j), part, below - j};
  }
  target rows_from(i64 i, i64 count) const {
    return {c.sub(i, 0), std::min(count, rows - i), columns, part, below + i};
  }

  bool has(i64 i, i64 j) const {
    return part == shape::lower ? i + below >= j : part == shape::upper ? i + below <= j : true;
  }
  // The rows, in whole vectors, that a triangle has something of.
  i64 first_row() const {
    return part == shape::lower ? std::max<i64>(-below, 0) / width<T> * width<T> : 0;
  }
  i64 end_row() const {
    return part == shape::upper ? std::min(round_up(columns - below, width<T>), rows) : rows;
  }
  bool whole() const { return has(0, columns - 1) && has(rows - 1, 0); }
};

// C += A*B for one tile.
template <int Vectors, class A, class B, class T>
QVX_INLINE inline void add_tile(i64 depth, const A& a, const B& b, const target<T>& to) {
  constexpr int height = width<T>, columns = tile<T>::columns;
  const bool whole = to.c.row == 1 && to.rows == Vectors * height && to.whole();
  if (whole)  // C comes while the products are summed.
    for (i64 j = 0; j < to.columns; j++)
      for (const i64 i : {i64(0), to.rows - 1})
        _mm_prefetch(reinterpret_cast<const char*>(to.c.at(i, j)), _MM_HINT_T0);
  pack<T> sums[tile<T>::numbers][Vectors];
  accumulate(depth, a, b, sums);
  if (whole) {
    T* at = to.c.data;
    unroll<columns>([&](auto j) QVX_INLINE {
      if (j >= to.columns) return;
      unroll<Vectors>([&](auto v) QVX_INLINE {
        T* const rows = at + v * height;
        store(rows, load(rows) + A::in_order(column_sum<T>(sums, j, v), true));
      });
      at += to.c.column;
    });
  } else {
    T sum_of[columns][Vectors * height];
    unroll<columns>([&](auto j) QVX_INLINE {
      unroll<Vectors>([&](auto v) QVX_INLINE {
        store(&sum_of[j][v * height],
              A::in_order(column_sum<T>(sums, j, v), (v + 1) * height <= to.rows));
      });
    });
    for (i64 j = 0; j < to.columns; j++)
      for (i64 i = 0; i < to.rows; i++)
        if (to.has(i, j)) *to.c.at(i, j) += sum_of[j][i];
  }
}

// The same for a strip of columns.
template <class A, class B, class T>
[[gnu::noinline]] void add_strip(i64 depth, const A& a, const B& b, const target<T>& to) {
  constexpr i64 height = width<T>, most = tile<T>::vectors;
  for (i64 i = 0; i < to.rows;) {
    // Two and two are faster than three and one.
    const i64 left = (to.rows - i + height - 1) / height;
    const i64 vectors = left == most + 1 ? 2 : std::min(left, most);
    unroll<most>([&](auto v) QVX_INLINE {
      if (vectors == v + 1)
        add_tile<v + 1>(depth, a.rows_from(i), b, to.rows_from(i, vectors * height));
    });
    i += vectors * height;
  }
}

// The same for any number of columns. Tiles begin and end where a triangle does.
template <class A, class T>
void add_strips(i64 depth, const A& a, const operand<T>& b, const target<T>& to) {
  alignas(64) cell packed[deepest * tile<T>::numbers];
  for (i64 j = 0; j < to.columns; j += tile<T>::columns) {
    const target<T> strip = to.columns_from(j, tile<T>::columns);
    pack_strip(b.sub(0, j), depth, strip.columns, packed);
    const i64 first = strip.first_row();
    add_strip(depth, a.rows_from(first), packed_columns<T>{packed},
              strip.rows_from(first, strip.end_row() - first));
  }
}

// Panels that routines keep on the stack: 72 KB of them.
inline constexpr i64 stack_panels = 18;

// Packs alpha*A, the operand of C's rows, in blocks of up to `most_rows` rows and calls
// use(packed rows, their part of C) for each.
template <class T, class Use>
void each_packed_block(const operand<T>& a, i64 depth, const std::type_identity_t<scalar<T>>& alpha,
                       T* panels, i64 most_rows, const target<T>& to, Use&& use) {
  for (i64 i = 0; i < to.rows; i += most_rows) {
    const target<T> rows = to.rows_from(i, most_rows);
    pack_panels(a.sub(i, 0), rows.rows, depth, alpha, panels, depth * width<T>);
    use(packed_rows<T>{reinterpret_cast<const pack<T>*>(panels), depth}, rows);
  }
}

}  // namespace qvx::gemm
