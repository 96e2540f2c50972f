// C += alpha*A*B for small C and depths of 1 to 10.
//
// Each element takes its products one after the other. Where alpha is one they are added to C
// itself, else their sum is multiplied by alpha first; with a depth of 1, alpha goes into B. In the
// rows that floats leave over after the last whole vector the sum begins with (p0 + p1) + (p2 + p3)
// from a depth of 4 on, unless alpha is one or only B is transposed. Callers rely on these bits.
#pragma once

#include "block.h"

namespace qvx::gemm {

inline constexpr std::int64_t most_small = 10;  // rows, columns and depth

// A few columns of the product.
template <class T, class Row>
struct small_strip {
  static constexpr int height = tile<T>::height, together = tile<T>::columns;
  using R = real_of<T>;

  std::int64_t depth;
  T alpha;
  const T* a;
  Row row;
  std::ptrdiff_t column;
  sign_change<T> signs;
  columns_in_place<T> b;
  T* c;
  std::int64_t ldc, columns;

  // Adds to `Vectors` vectors from row i on. Of the last one, the first `repeated` rows are done.
  template <int Vectors>
  QVX_INLINE void add(std::int64_t i, std::int64_t repeated, bool in_pairs) const {
    const bool unit = alpha == T(1);
    const vector<T> zero = repeat(R(-0.0));  // x + -0 is x, for zeros too
    vector<T> sums[together][Vectors];
    const auto all = [&](auto&& use) __attribute__((always_inline)) {
      unroll<together>([&](auto j) __attribute__((always_inline)) {
        unroll<Vectors>([&](auto v) __attribute__((always_inline)) { use(j, v); });
      });
    };
    const auto in_c = [&](auto&& use) __attribute__((always_inline)) {
      all([&](auto j, auto v) __attribute__((always_inline)) {
        if (j < columns) use(sums[j][v], reinterpret_cast<R*>(c + i + v * height + j * ldc), v);
      });
    };
    const auto add_step = [&](std::int64_t l) __attribute__((always_inline)) {
      vector<T> x[Vectors];
      unroll<Vectors>([&](auto v) __attribute__((always_inline)) {
        x[v] = signs(gather(a + (i + v * height) * row + l * column, row));
      });
      unroll<together>([&](auto j) __attribute__((always_inline)) {
        const scaling<T> times(b.at[j][l * b.row], false);
        unroll<Vectors>([&](auto v) __attribute__((always_inline)) { sums[j][v] += times(x[v]); });
      });
    };
    all([&](auto j, auto v) __attribute__((always_inline)) { sums[j][v] = zero; });
    std::int64_t l = 0;
    if (unit) {
      in_c([](auto& sum, const R* at, auto) __attribute__((always_inline)) { sum = load(at); });
    } else if (in_pairs) {
      vector<T> later[together][Vectors];
      add_step(2), add_step(3);
      all([&](auto j, auto v) __attribute__((always_inline)) {
        later[j][v] = sums[j][v];
        sums[j][v] = zero;
      });
      add_step(0), add_step(1);
      all([&](auto j, auto v) __attribute__((always_inline)) { sums[j][v] += later[j][v]; });
      l = 4;
    }
    for (; l < depth; l++) add_step(l);
    const scaling<T> by_alpha(alpha, false);
    const vector<T> fresh = lanes_from<T>(repeated);
    in_c([&](auto& sum, R* at, auto v) __attribute__((always_inline)) {
      const vector<T> old = load(at);
      if (!unit) sum = old + (depth == 1 ? sum : by_alpha(sum));
      store(at, v == Vectors - 1 ? choose(fresh, sum, old) : sum);
    });
  }
};

template <class T, class Row>
void add_small_columns(std::int64_t m, std::int64_t columns, std::int64_t depth, T alpha,
                       const T* a, Row row, std::ptrdiff_t column, matrix_view<const T> b, T* c,
                       std::int64_t ldc, bool in_pairs, bool conjugate_a) {
  using strip = small_strip<T, Row>;
  constexpr int height = strip::height, together = strip::together;
  const bool folded = depth == 1 && alpha != T(1);
  T copies[together * most_small];
  if (b.conjugate || folded) {
    for (std::int64_t l = 0; l < depth; l++)
      for (std::int64_t j = 0; j < columns; j++)
        copies[l * together + j] = folded ? alpha * b(l, j) : b(l, j);
    b = {copies, together, 1};
  }
  const strip product{depth,
                      alpha,
                      a,
                      row,
                      column,
                      sign_change<T>(conjugate_a),
                      columns_in_place<T>(b, columns),
                      c,
                      ldc,
                      columns};
  std::int64_t i = 0;
  for (; i + 2 * height <= m; i += 2 * height) product.template add<2>(i, 0, false);
  if (i + height <= m) product.template add<1>(i, 0, false), i += height;
  // The last vector ends with the last row.
  if (i < m) product.template add<1>(m - height, i + height - m, in_pairs && depth >= 4);
}

template <class T>
void multiply_small(std::int64_t m, std::int64_t n, std::int64_t depth, T alpha,
                    matrix_view<const T> a, matrix_view<const T> b, T* c, std::int64_t ldc,
                    bool in_pairs) {
  constexpr std::int64_t height = tile<T>::height, together = tile<T>::columns;
  if (alpha == T(0)) return;
  if (m < height) {  // Less than a vector: work on copies with room in front.
    T rows[height * most_small] = {}, result[height * most_small] = {};
    const std::int64_t room = height - m;
    const auto copy = [&](auto&& one) {
      for (std::int64_t j = 0; j < most_small; j++)
        for (std::int64_t i = 0; i < m; i++) one(i, j, room + i + j * height);
    };
    copy([&](auto i, auto l, auto to) {
      if (l < depth) rows[to] = a(i, l);
    });
    copy([&](auto i, auto j, auto to) {
      if (j < n) result[to] = c[i + j * ldc];
    });
    for (std::int64_t j = 0; j < n; j += together)
      add_small_columns(m, std::min(together, n - j), depth, alpha, rows + room, unit_stride{},
                        height, b.sub(0, j), result + room + j * height, height, in_pairs, false);
    copy([&](auto i, auto j, auto from) {
      if (j < n) c[i + j * ldc] = result[from];
    });
    return;
  }
  with_strides(a, [&](auto row, auto column) {
    for (std::int64_t j = 0; j < n; j += together)
      add_small_columns(m, std::min(together, n - j), depth, alpha, a.data, row, column,
                        b.sub(0, j), c + j * ldc, ldc, in_pairs, a.conjugate);
  });
}

}  // namespace qvx::gemm
