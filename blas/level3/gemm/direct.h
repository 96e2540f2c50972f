// Blocks of C whose operands are read where they are: C += alpha*A*B, in registers.
#pragma once

#include <array>

#include "blas/level3/gemm/kernel_info.h"
#include "blas/level3/gemm/packing.h"

namespace qvx::gemm {

enum class summation {
  onto_c,    // the products are added to C
  apart,     // alpha multiplies their sum
  as_tiles,  // the order of the register tile: alpha is in A already
};

// The elements of B for a few columns, a step after the other: where they are, or made ready
// before.
template <class T>
struct elements_in_place {
  const T* next;
  std::ptrdiff_t row, column;

  explicit elements_in_place(const matrix_view<const T>& b)
      : next(b.data), row(b.row), column(b.column) {}
  split_factor<T> operator()(int j) const { return split_factor<T>(next[j * column]); }
  void advance() { next += row; }
};
template <class T, int Columns>
struct prepared_elements {
  const split_factor<T>* next;

  const split_factor<T>& operator()(int j) const { return next[j]; }
  void advance() { next += Columns; }
};

// The running sum of products of a pack. Tiles sum the products with real and with imaginary parts
// apart.
template <class T, summation Order>
struct running_sum {
  pack<T> sum;

  void add(pack<T> a, const split_factor<T>& b) { sum += b * a; }
};
template <class R>
struct running_sum<complex<R>, summation::as_tiles> {
  pack<R> with_re, with_im;

  void add(pack<R> a, const split_factor<complex<R>>& b) {
    with_re += a * b.re, with_im += a * b.im;
  }
};

// Conjugated operands and an alpha of -1 change no more than the signs of these sums.
template <class T>
class signs {
 public:
  signs(bool conjugate_a, bool conjugate_b, bool negative)
      : straight_(conjugate_a, negative), crossed_(conjugate_a, negative != conjugate_b) {}
  pack<T> total(const running_sum<T, summation::as_tiles>& x) const {
    if constexpr (is_complex<T>)
      return subtract_add<real_of<T>>(straight_(x.with_re), exchanged(crossed_(x.with_im)));
    else
      return straight_(x.sum);
  }

 private:
  sign_change<T> straight_, crossed_;
};

// Rows of A that are contiguous, and B.
template <class T>
struct direct_operands {
  i64 k;
  scalar<T> alpha;
  const T* a;
  std::ptrdiff_t lda;
  matrix_view<const T> b;
  signs<T> ending{false, false, false};        // for summation::as_tiles
  pack<T> kept = pack<T>(_mm_set1_epi32(-1));  // No bits if C counts as zero, whatever it holds.

  direct_operands from(i64 i, i64 j) const {
    return {k, alpha, a + i, lda, b.sub(0, j), ending, kept};
  }
  pack<T> old(pack<T> c) const { return pack<T>(__m128i(c) & __m128i(kept)); }
};

// A block of C.
template <class T, summation Order, int Rows, int Columns, class B>
QVX_INLINE inline void add_block_in_place(const direct_operands<T>& x, B b, T* c,
                                          std::ptrdiff_t ldc) {
  constexpr int packs = (Rows + width<T> - 1) / width<T>;
  const auto each_pack = [&](auto&& use) QVX_INLINE {
    unroll<packs>([&](auto v) QVX_INLINE {
      constexpr int first = v * width<T>;
      use(v, constant<first>{}, constant<std::min(width<T>, Rows - first)>{});
    });
  };
  running_sum<T, Order> sums[Columns][packs] = {};
  // The registers that the sums leave are for the last packs of a step's rows, since a part of a
  // pack takes several loads. Each column loads the first ones again: a compiler may rather keep
  // them all, and a sum in memory.
  constexpr int registers = is_complex<T> && Order == summation::as_tiles ? 12 : 14;
  constexpr int again = std::max(0, packs + int(sizeof(sums) / 16) - registers);
  const T* a = x.a;
  const auto step = [&](auto is_first) QVX_INLINE {
    pack<T> rows[packs];
    each_pack([&](auto v, auto i, auto count) QVX_INLINE {
      if constexpr (v >= again) rows[v] = load<count>(a + i);
    });
    unroll<Columns>([&](auto j) QVX_INLINE {
      const auto& y = b(j);
      if constexpr (again > 0 && Columns > 1) asm("" : "+r"(a));  // forgets what is loaded
      each_pack([&](auto v, auto i, auto count) QVX_INLINE {
        if constexpr (v < again) rows[v] = load<count>(a + i);
        if constexpr (is_first)
          sums[j][v].sum = y * rows[v];
        else
          sums[j][v].add(rows[v], y);
      });
    });
    a += x.lda, b.advance();
  };

  if constexpr (Order == summation::onto_c) {
    unroll<Columns>([&](auto j) QVX_INLINE {
      each_pack([&](auto v, auto i, auto count)
                    QVX_INLINE { sums[j][v].sum = x.old(load<count>(c + i + j * ldc)); });
    });
  }
  if constexpr (Order == summation::apart) step(std::true_type{});
  for (i64 l = Order == summation::apart; l < x.k; l++) step(std::false_type{});
  const auto finish = [&](const auto& multiply) QVX_INLINE {
    unroll<Columns>([&](auto j) QVX_INLINE {
      each_pack([&](auto v, auto i, auto count) QVX_INLINE {
        T* to = c + i + j * ldc;
        pack<T> sum;
        if constexpr (Order == summation::as_tiles)
          sum = x.ending.total(sums[j][v]);
        else
          sum = multiply(sums[j][v].sum);
        if constexpr (Order != summation::onto_c) sum = x.old(load<count>(to)) + sum;
        store<count>(to, sum);
      });
    });
  };
  if constexpr (Order == summation::apart)
    x.alpha.with_packs(false, finish);
  else
    finish([](pack<T> sum) QVX_INLINE { return sum; });
}

// A few rows and any number of columns.
template <class T, summation Order, int Rows>
void add_few_rows(i64 n, const direct_operands<T>& x, T* c, std::ptrdiff_t ldc) {
  // As many columns as the registers have room for the sums of. Elements with their parts apart
  // need some more.
  constexpr int apart = is_complex<T> && Order == summation::as_tiles;
  constexpr int sums = sizeof(running_sum<T, Order>[(Rows + width<T> - 1) / width<T>]) / 16,
                together = sums <= 2           ? 4
                           : sums <= 4 - apart ? 3
                           : sums <= 6 - apart ? 2
                                               : 1;
  elements_in_place<T> b(x.b);
  const auto add = [&](auto columns) QVX_INLINE {
    add_block_in_place<T, Order, Rows, columns>(x, b, c, ldc);
    b.next += columns * b.column, c += columns * ldc, n -= columns;
  };
  while (n >= together) add(constant<together>{});
  if constexpr (together > 2)
    if (n >= 2) add(constant<2>{});
  if (n >= 1) add(constant<1>{});
}

// How many rows still gain from that.
template <class T, summation Order = summation::as_tiles>
inline constexpr int most_together = 12;
template <summation Order>
inline constexpr int most_together<float, Order> = 16;
template <>
inline constexpr int most_together<cdouble, summation::as_tiles> = 6;

template <class T, summation Order>
constexpr std::array add_rows = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{&add_few_rows<T, Order, I + 1>...};
}
(std::make_integer_sequence<int, most_together<T, Order>>{});

// Calls f(first row, rows) for parts of about the same size that `add_rows` can take.
template <class T, summation Order = summation::as_tiles, class F>
void each_part(i64 m, F&& f) {
  constexpr i64 most = most_together<T, Order>;
  if (m <= most) return f(i64(0), m);
  const i64 parts = (m + most - 1) / most, together = round_up((m + parts - 1) / parts, width<T>);
  for (i64 i = 0; i < m; i += together) f(i, std::min(together, m - i));
}

// A copy with contiguous columns, of which the last pack may be filled up.
template <class T, class Prepare>
void make_columns(const matrix_view<const T>& a, i64 m, i64 n, T* to, std::ptrdiff_t ld,
                  const Prepare& prepare) {
  with_strides(a, [&](auto row, auto column) {
    for (i64 i = 0; i < m; i += width<T>)
      each_vector(a.at(i, 0), row, column, m - i, n,
                  [&](i64 j, pack<T> x) QVX_INLINE { store(to + i + j * ld, prepare(x)); });
  });
}

}  // namespace qvx::gemm
