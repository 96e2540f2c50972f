// Products of a depth from 2 to 10, straight from the operands: C := alpha*A*B + beta*C.
//
// With p_l = a(i, l)*b(l, j), an element becomes, rounded in this order,
//   ((c + p_0) + p_1) + ...         or
//   c + alpha*((p_0 + p_1) + ...)   with the sum apart.
#pragma once

#include "blas/level3/gemm/direct.h"
#include "blas/level3/gemm/scale.h"

namespace qvx::gemm {

inline constexpr int deepest_shallow = 10;

// Any number of rows and a few columns.
template <class T, summation Order, int Columns>
void add_tall(i64 m, direct_operands<T> x, T* c, std::ptrdiff_t ldc) {
  constexpr int together = 2 * width<T>;
  split_factor<T> elements[deepest_shallow * Columns];
  for (i64 l = 0; l < x.k; l++)
    for (int j = 0; j < Columns; j++) elements[l * Columns + j] = split_factor<T>(*x.b.at(l, j));
  i64 i = 0;
  for (; i + together <= m; i += together)
    add_block_in_place<T, Order, together, Columns>(
        x.from(i, 0), prepared_elements<T, Columns>{elements}, c + i, ldc);
  unroll<together - 1>([&](auto rest) {
    if (m - i == rest + 1)
      add_block_in_place<T, Order, rest + 1, Columns>(
          x.from(i, 0), prepared_elements<T, Columns>{elements}, c + i, ldc);
  });
}

template <class T, summation Order>
void add_shallow(i64 m, i64 n, const direct_operands<T>& x, T beta, T* c, std::ptrdiff_t ldc) {
  const auto scale_columns = [&](i64 columns) {
    if (beta != T(0)) scale(shape::full, m, columns, beta, matrix_view<T>{c, 1, ldc});
  };
  if (m <= 2 * most_together<T, Order>) {  // Making B's elements ready would take too long.
    scale_columns(n);
    return each_part<T, Order>(m, [&](i64 i, i64 rows) {
      add_rows<T, Order>[std::size_t(rows - 1)](n, x.from(i, 0), c + i, ldc);
    });
  }
  constexpr int together = 4;
  direct_operands<T> next = x;
  const auto add = [&](auto columns) {
    scale_columns(columns);  // Just before they are needed again.
    add_tall<T, Order, columns>(m, next, c, ldc);
    next = next.from(0, columns), c += columns * ldc, n -= columns;
  };
  while (n >= together) add(constant<together>{});
  while (n > 0) add(constant<1>{});
}

// Copies those operands that can't be used as they are to the stack, in blocks.
template <class T, i64 MostRows>
void multiply_shallow(i64 m, i64 n, i64 k, const scalar<T>& alpha, const matrix_view<const T>& a,
                      const matrix_view<const T>& b, T beta, const matrix_view<T>& c, bool apart) {
  constexpr i64 most_columns = 32;
  const bool a_copied = (a.row != 1 && m > 1) || a.conjugate;
  const bool b_copied = is_complex<T> && b.conjugate;
  T rows[deepest_shallow * MostRows], columns[deepest_shallow * most_columns];
  direct_operands<T> x{k, alpha, rows, MostRows, b};
  if (beta == T(0)) x.kept = pack<T>{};
  const auto add = apart ? &add_shallow<T, summation::apart> : &add_shallow<T, summation::onto_c>;

  const i64 rows_together = a_copied ? MostRows : m, columns_together = b_copied ? most_columns : n;
  for (i64 i = 0; i < m; i += rows_together) {
    const i64 some_rows = std::min(rows_together, m - i);
    if (a_copied)
      make_columns(a.sub(i, 0), some_rows, k, rows, MostRows, sign_change<T>(a.conjugate));
    else
      x.a = a.at(i, 0), x.lda = a.column;
    for (i64 j = 0; j < n; j += columns_together) {
      const i64 some_columns = std::min(columns_together, n - j);
      if (b_copied) {
        make_columns(b.sub(0, j).transposed(), some_columns, k, columns, most_columns,
                     sign_change<T>(true));
        x.b = {columns, most_columns, 1};
      }
      add(some_rows, some_columns, x, beta, c.at(i, j), c.column);
    }
  }
}

}  // namespace qvx::gemm
