// Products of a block: one slice of the depth, from operands that are packed or read in place.
#pragma once

#include "pack.h"

namespace qvx::gemm {

// A part of C, as large as a block or as small as a tile.
template <class T>
struct target {
  matrix_view<T> c;
  std::int64_t rows, columns;
  shape part = shape::full;
  std::int64_t below = 0;     // row - column of the first element
  std::int64_t repeated = 0;  // see rows_in_place

  target columns_from(std::int64_t j, std::int64_t count) const {
    return {c.sub(0, j), rows, std::min(count, columns - j), part, below - j, repeated};
  }
  target rows_from(std::int64_t i, std::int64_t count) const {
    const bool last = i + count >= rows;
    return {c.sub(i, 0), last ? rows - i : count, columns, part, below + i, last ? repeated : 0};
  }

  bool has(std::int64_t i, std::int64_t j) const {
    return part == shape::lower ? i + below >= j : part == shape::upper ? i + below <= j : true;
  }
  bool empty() const {
    return !has(part == shape::lower ? rows - 1 : 0, part == shape::upper ? columns - 1 : 0);
  }
  bool whole() const { return has(0, columns - 1) && has(rows - 1, 0); }
};

// All bits set in the lanes from `first` on.
template <class T>
pack<T> lanes_from(std::int64_t first) {
  alignas(16) static constexpr std::int64_t lanes[4] = {0, 0, -1, -1};
  return load(reinterpret_cast<const real_of<T>*>(reinterpret_cast<const char*>(lanes + 2) -
                                                  first * std::int64_t(sizeof(T))));
}
QVX_INLINE inline __m128 choose(__m128 lanes, __m128 x, __m128 y) {
  return _mm_blendv_ps(y, x, lanes);
}
QVX_INLINE inline __m128d choose(__m128d lanes, __m128d x, __m128d y) {
  return _mm_blendv_pd(y, x, lanes);
}

// C += A*B for one tile.
template <int Vectors, class A, class B, class T>
QVX_INLINE inline void add_tile(std::int64_t depth, const A& a, const B& b, const target<T>& to) {
  using V = pack<T>;
  constexpr int height = tile<T>::height, columns = B::columns, last = Vectors - 1;
  V sums[is_complex<T> ? 2 * columns : columns][Vectors];
  accumulate(depth, a, b, sums);
  if (to.c.row == 1 && to.rows + to.repeated == Vectors * height && to.whole()) {
    const V fresh = lanes_from<T>(to.repeated);
    unroll<columns>([&](auto j) __attribute__((always_inline)) {
      if (j >= to.columns) return;
      const auto add = [&](int v, std::int64_t row) __attribute__((always_inline)) {
        auto* at = reinterpret_cast<real_of<T>*>(to.c.at(row, j));
        const V old = load(at), sum = old + A::in_order(column_sum<T>(sums, j, v), true);
        store(at, v == last ? choose(fresh, sum, old) : sum);
      };
      unroll<last>([&](auto v) __attribute__((always_inline)) { add(v, v * height); });
      add(last, last * height - to.repeated);
    });
  } else {
    T sum_of[columns][Vectors * height];
    unroll<columns>([&](auto j) __attribute__((always_inline)) {
      unroll<Vectors>([&](auto v) __attribute__((always_inline)) {
        store(reinterpret_cast<real_of<T>*>(&sum_of[j][v * height]),
              A::in_order(column_sum<T>(sums, j, v), (v + 1) * height <= to.rows));
      });
    });
    for (std::int64_t j = 0; j < to.columns; j++)
      for (std::int64_t i = 0; i < to.rows; i++)
        if (to.has(i, j)) *to.c.at(i, j) += sum_of[j][i < last * height ? i : i + to.repeated];
  }
}

// The same for a strip of columns. A single column leaves room for more rows at a time.
template <class A, class B, class T>
__attribute__((noinline)) void add_strip(std::int64_t depth, const A& a, const B& b,
                                         const target<T>& to) {
  constexpr std::int64_t height = tile<T>::height, most = B::columns == 1 ? 4 : A::most_vectors;
  for (std::int64_t i = 0; i < to.rows;) {
    // Two and two are faster than three and one.
    const std::int64_t left = (to.rows - i + height - 1) / height;
    const std::int64_t vectors = left == most + 1 ? (left + 1) / 2 : std::min(left, most);
    const target<T> some = to.rows_from(i, vectors * height);
    if (!some.empty())
      unroll<most>([&](auto v) __attribute__((always_inline)) {
        if (vectors == v + 1)
          add_tile<v + 1>(depth, a.template tile_at<v + 1>(i, some.repeated), b, some);
      });
    i += vectors * height;
  }
}

// The same for any number of columns.
template <class A, class T>
void add_product_in_place(std::int64_t depth, const A& a, matrix_view<const T> b,
                          const target<T>& to) {
  if (to.columns == 1) return add_strip(depth, a, columns_in_place<T, 1>(b, 1), to);
  for (std::int64_t j = 0; j < to.columns; j += tile<T>::columns) {
    const target<T> strip = to.columns_from(j, tile<T>::columns);
    add_strip(depth, a, columns_in_place<T>(b.sub(0, j), strip.columns), strip);
  }
}
template <class A, class T>
void add_product(std::int64_t depth, const A& a, const operand<T>& b, const target<T>& to) {
  alignas(64) cell packed[deepest * tile<T>::numbers];
  for (std::int64_t j = 0; j < to.columns; j += tile<T>::columns) {
    const target<T> strip = to.columns_from(j, tile<T>::columns);
    pack_strip(b.sub(0, j), depth, strip.columns, packed);
    add_strip(depth, a, packed_columns<T>{packed}, strip);
  }
}

// Packs alpha*A, the operand of C's rows, in blocks of up to `most_rows` rows and calls
// use(packed rows, their part of C) for each.
inline constexpr std::int64_t stack_panels = 18;

template <class T, class Use>
void each_packed_block(const operand<T>& a, std::int64_t depth, T alpha, T* panels,
                       std::int64_t most_rows, const target<T>& to, Use&& use) {
  for (std::int64_t i = 0; i < to.rows; i += most_rows) {
    const target<T> rows = to.rows_from(i, most_rows);
    pack_panels(a.sub(i, 0), rows.rows, depth, alpha, panels, depth * tile<T>::height);
    use(packed_rows<T>{reinterpret_cast<const pack<T>*>(panels), depth}, rows);
  }
}

}  // namespace qvx::gemm
