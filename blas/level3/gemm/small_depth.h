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

// A few columns. The last vector of each ends with the last row and leaves alone what the vector
// before it has done.
template <class T, class Row>
void add_small_columns(std::int64_t m, std::int64_t columns, std::int64_t depth, T alpha,
                       const T* a, Row row, std::ptrdiff_t column, matrix_view<const T> b, T* c,
                       std::int64_t ldc, bool in_pairs, bool conjugate_a) {
  constexpr int height = tile<T>::height, together = 4;
  const bool unit = alpha == T(1), folded = !unit && depth == 1;
  const sign_change<T> signs(conjugate_a);
  const auto each = [&](auto&& use) __attribute__((always_inline)) {
    unroll<together>([&](auto j) __attribute__((always_inline)) {
      if (j < columns) use(j, reinterpret_cast<real_of<T>*>(c + j * ldc));
    });
  };
  for (std::int64_t i = 0; i < m; i += height) {
    const std::int64_t repeated = std::max<std::int64_t>(i + height - m, 0);
    const T* from = a + (i - repeated) * row;
    const std::int64_t first = (i - repeated) * std::int64_t(sizeof(T) / sizeof(real_of<T>));
    const vector<T> zero = repeat(real_of<T>(-0.0));  // x + -0 is x, for zeros too
    vector<T> sums[together] = {zero, zero, zero, zero};
    const auto add = [&](std::int64_t l) __attribute__((always_inline)) {
      const vector<T> x = signs(gather(from + l * column, row));
      each([&](auto j, auto) __attribute__((always_inline)) {
        sums[j] += scaling<T>(folded ? alpha * b(l, j) : b(l, j), false)(x);
      });
    };
    std::int64_t l = 0;
    if (unit) {
      each([&](auto j, auto* at) __attribute__((always_inline)) { sums[j] = load(at + first); });
    } else if (in_pairs && repeated > 0 && depth >= 4) {
      add(2), add(3);
      const vector<T> later[together] = {sums[0], sums[1], sums[2], sums[3]};
      unroll<together>([&](auto j) __attribute__((always_inline)) { sums[j] = zero; });
      add(0), add(1);
      unroll<together>([&](auto j) __attribute__((always_inline)) { sums[j] += later[j]; });
      l = 4;
    }
    for (; l < depth; l++) add(l);
    each([&](auto j, auto* at) __attribute__((always_inline)) {
      const vector<T> old = load(at + first);
      const vector<T> sum = unit     ? sums[j]
                            : folded ? old + sums[j]
                                     : old + scaling<T>(alpha, false)(sums[j]);
      store(at + first, choose(lanes_from<T>(repeated), sum, old));
    });
  }
}

template <class T>
void multiply_small(std::int64_t m, std::int64_t n, std::int64_t depth, T alpha,
                    matrix_view<const T> a, matrix_view<const T> b, T* c, std::int64_t ldc,
                    bool in_pairs) {
  constexpr std::int64_t height = tile<T>::height, together = 4;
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
