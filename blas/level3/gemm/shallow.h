// Products of a depth from 2 to 10, straight from the operands: C := alpha*A*B + beta*C.
//
// With p_l = a(i, l)*b(l, j), an element becomes, rounded in this order,
//   ((c + p_0) + p_1) + ...         for an alpha of one,
//   c + alpha*((p_0 + p_1) + ...)   for any other.
#pragma once

#include <array>

#include "kernel_info.h"
#include "pack.h"
#include "scale.h"

namespace qvx::gemm {

inline constexpr int deepest_shallow = 10;

enum class summation {
  onto_c,  // the products are added to C
  apart,   // alpha multiplies their sum
};

// Rows of A that are contiguous, and B.
template <class T>
struct shallow_operands {
  std::int64_t k;
  T alpha;
  const T* a;
  std::ptrdiff_t lda;
  matrix_view<const T> b;
  pack<T> kept;  // No bits are set if C counts as zero, whatever it holds.

  shallow_operands from(std::int64_t i, std::int64_t j) const {
    return {k, alpha, a + i, lda, b.sub(0, j), kept};
  }
  pack<T> old(pack<T> c) const { return pack<T>(__m128i(c) & __m128i(kept)); }
};

// An element of B, ready to multiply packs.
template <class T>
struct element {
  pack<T> value;

  element() = default;
  explicit element(T x) : value(repeated<T>(x)) {}
  pack<T> operator*(pack<T> v) const { return value * v; }
};
template <class R>
struct element<complex<R>> {
  pack<R> re, im;

  element() = default;
  explicit element(const complex<R>& x) : re(repeated<R>(x.re)), im(repeated<R>(x.im)) {}
  pack<R> operator*(pack<R> v) const { return subtract_add<R>(re * v, im * exchanged(v)); }
};

// The elements for a few columns, a step after the other: where they are, or made ready before.
template <class T>
struct elements_in_place {
  const T* next;
  std::ptrdiff_t row, column;

  explicit elements_in_place(const matrix_view<const T>& b)
      : next(b.data), row(b.row), column(b.column) {}
  element<T> operator()(int j) const { return element<T>(next[j * column]); }
  void advance() { next += row; }
};
template <class T, int Columns>
struct prepared_elements {
  const element<T>* next;

  const element<T>& operator()(int j) const { return next[j]; }
  void advance() { next += Columns; }
};

// A block of C.
template <class T, summation Order, int Rows, int Columns, class B>
QVX_INLINE inline void add_shallow_block(const shallow_operands<T>& x, B b, T* c,
                                         std::ptrdiff_t ldc) {
  constexpr int packs = (Rows + width<T> - 1) / width<T>;
  const auto each_pack = [&](auto&& use) QVX_INLINE {
    unroll<packs>([&](auto v) QVX_INLINE {
      constexpr int first = v * width<T>;
      use(v, constant<first>{}, constant<std::min(width<T>, Rows - first)>{});
    });
  };
  pack<T> sums[Columns][packs];
  const T* a = x.a;
  const auto step = [&](auto is_first) QVX_INLINE {
    pack<T> rows[packs];
    each_pack([&](auto v, auto i, auto count) QVX_INLINE { rows[v] = load<count>(a + i); });
    unroll<Columns>([&](auto j) QVX_INLINE {
      const auto& y = b(j);
      unroll<packs>([&](auto v) QVX_INLINE {
        const pack<T> product = y * rows[v];
        sums[j][v] = is_first ? product : sums[j][v] + product;
      });
    });
    a += x.lda, b.advance();
  };

  if constexpr (Order == summation::onto_c) {
    unroll<Columns>([&](auto j) QVX_INLINE {
      each_pack([&](auto v, auto i, auto count)
                    QVX_INLINE { sums[j][v] = x.old(load<count>(c + i + j * ldc)); });
    });
    step(std::false_type{});
  } else {
    step(std::true_type{});
  }
  for (std::int64_t l = 1; l < x.k; l++) step(std::false_type{});
  const factor<T> alpha(x.alpha);
  unroll<Columns>([&](auto j) QVX_INLINE {
    each_pack([&](auto v, auto i, auto count) QVX_INLINE {
      T* to = c + i + j * ldc;
      pack<T> sum = sums[j][v];
      if constexpr (Order == summation::apart) sum = x.old(load<count>(to)) + alpha * sum;
      store<count>(to, sum);
    });
  });
}

// Few rows and any number of columns.
template <class T, summation Order, int Rows>
void add_flat(std::int64_t n, const shallow_operands<T>& x, T* c, std::ptrdiff_t ldc) {
  constexpr int together = Rows <= 5 * width<T> ? 2 : 1;
  elements_in_place<T> b(x.b);
  const auto add = [&](auto columns) QVX_INLINE {
    add_shallow_block<T, Order, Rows, columns>(x, b, c, ldc);
    b.next += columns * b.column, c += columns * ldc;
  };
  for (; n >= together; n -= together) add(constant<together>{});
  if (n > 0) add(constant<1>{});
}
inline constexpr int most_flat_rows = 12;
template <class T, summation Order>
constexpr std::array add_flat_of = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{&add_flat<T, Order, I + 1>...};
}
(std::make_integer_sequence<int, most_flat_rows>{});

// Any number of rows and a few columns.
template <class T, summation Order, int Columns>
void add_tall(std::int64_t m, shallow_operands<T> x, T* c, std::ptrdiff_t ldc) {
  constexpr int together = 2 * width<T>;
  element<T> elements[deepest_shallow * Columns];
  for (std::int64_t l = 0; l < x.k; l++)
    for (int j = 0; j < Columns; j++) elements[l * Columns + j] = element<T>(*x.b.at(l, j));
  std::int64_t i = 0;
  for (; i + together <= m; i += together)
    add_shallow_block<T, Order, together, Columns>(
        x.from(i, 0), prepared_elements<T, Columns>{elements}, c + i, ldc);
  unroll<together - 1>([&](auto rest) {
    if (m - i == rest + 1)
      add_shallow_block<T, Order, rest + 1, Columns>(
          x.from(i, 0), prepared_elements<T, Columns>{elements}, c + i, ldc);
  });
}

template <class T, summation Order>
void add_shallow(std::int64_t m, std::int64_t n, const shallow_operands<T>& x, T beta, T* c,
                 std::ptrdiff_t ldc) {
  const auto scale_columns = [&](std::int64_t columns) {
    if (beta != T(0)) scale(shape::full, m, columns, beta, matrix_view<T>{c, 1, ldc});
  };
  if (m <= 2 * most_flat_rows) {  // Making B's elements ready would take too long.
    scale_columns(n);
    const std::int64_t some = m <= most_flat_rows ? m : round_up((m + 1) / 2, width<T>);
    add_flat_of<T, Order>[std::size_t(some - 1)](n, x, c, ldc);
    if (some < m)
      add_flat_of<T, Order>[std::size_t(m - some - 1)](n, x.from(some, 0), c + some, ldc);
    return;
  }
  constexpr int together = 4;
  shallow_operands<T> next = x;
  const auto add = [&](auto columns) {
    scale_columns(columns);  // Just before they are needed again.
    add_tall<T, Order, columns>(m, next, c, ldc);
    next = next.from(0, columns), c += columns * ldc, n -= columns;
  };
  while (n >= together) add(constant<together>{});
  while (n > 0) add(constant<1>{});
}

// A copy with contiguous columns, of which the last pack may be filled up.
template <class T>
void make_columns(const matrix_view<const T>& a, std::int64_t m, std::int64_t n, T* to,
                  std::ptrdiff_t ld) {
  with_strides(a, [&](auto row, auto column) {
    const sign_change<T> signs(a.conjugate);
    for (std::int64_t i = 0; i < m; i += width<T>)
      each_vector(a.at(i, 0), row, column, m - i, n,
                  [&](std::int64_t j, pack<T> x) QVX_INLINE { store(to + i + j * ld, signs(x)); });
  });
}

// Copies those operands that can't be used as they are to the stack, in blocks.
template <class T, std::int64_t MostRows>
void multiply_shallow(std::int64_t m, std::int64_t n, std::int64_t k, T alpha,
                      const matrix_view<const T>& a, const matrix_view<const T>& b, T beta,
                      const matrix_view<T>& c) {
  constexpr std::int64_t most_columns = 32;
  const bool a_copied = a.row != 1 || a.conjugate;
  T rows[deepest_shallow * MostRows], columns[deepest_shallow * most_columns];
  shallow_operands<T> x{k,        alpha, rows,
                        MostRows, b,     pack<T>(_mm_set1_epi32(beta == T(0) ? 0 : -1))};
  const auto add =
      alpha == T(1) ? &add_shallow<T, summation::onto_c> : &add_shallow<T, summation::apart>;

  const std::int64_t rows_together = a_copied ? MostRows : m,
                     columns_together = b.conjugate ? most_columns : n;
  for (std::int64_t i = 0; i < m; i += rows_together) {
    const std::int64_t some_rows = std::min(rows_together, m - i);
    if (a_copied)
      make_columns(a.sub(i, 0), some_rows, k, rows, MostRows);
    else
      x.a = a.at(i, 0), x.lda = a.column;
    for (std::int64_t j = 0; j < n; j += columns_together) {
      const std::int64_t some_columns = std::min(columns_together, n - j);
      if (b.conjugate) {
        for (std::int64_t q = 0; q < some_columns; q++)
          for (std::int64_t l = 0; l < k; l++) columns[q * deepest_shallow + l] = b(l, j + q);
        x.b = {columns, 1, deepest_shallow};
      }
      add(some_rows, some_columns, x, beta, c.at(i, j), c.column);
    }
  }
}

}  // namespace qvx::gemm
