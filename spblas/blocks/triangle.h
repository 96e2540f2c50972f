// One triangle of a block: products and solves.
#pragma once

#include "common/pivot.h"
#include "spblas/blocks/tile.h"

namespace qvx::spblas::blocks {

// A row of the block consists of what stands before the diagonal, on it and behind it.
template <int Columns, class T>
[[gnu::noinline]] void add_triangle_rows(matrix_view<const T> a, i64 order, entry_roles roles,
                                         T alpha, const T* b, i64 ldb, T* c, i64 ldc) {
  using packs = column_packs<Columns, T>;
  const multiplier<T> by_alpha(alpha);
  // Read as rows: the triangle's own, and those of its mirror image.
  const matrix_view<const T> before = roles.lower() ? a : a.transposed(),
                             after = before.transposed();
  const role first = roles.lower() ? roles.own : roles.mirrored,
             last = roles.lower() ? roles.mirrored : roles.own;
  for (i64 i = 0; i < order; i++) {
    pack<T> row[packs::count] = {};
    const auto add = [&](role r, auto rows, i64 from, i64 to) QVX_INLINE {
      if (r == role::nothing) return;
      tile<1, Columns, T> sums;
      sums.add(rows.sub(i, from), to - from, b + from * ldb, ldb);
      unroll<packs::count>([&](auto k) QVX_INLINE {
        const pack<T> sum = sums.sum(0, k, conjugates(r));
        row[k] += negates(r) ? -sum : sum;
      });
    };
    add(first, before, 0, i);
    if (roles.diagonal == role::one)
      unroll<packs::count>([&](auto k) QVX_INLINE {
        row[k] += load<packs::length(k)>(b + i * ldb + k * packs::size);
      });
    else
      add(roles.diagonal, a, i, i + 1);
    add(last, after, i + 1, order);
    unroll<packs::count>([&](auto k) QVX_INLINE {
      constexpr int length = packs::length(k);
      T* const to = c + i * ldc + k * packs::size;
      store<length>(to, load<length>(to) + by_alpha * row[k]);
    });
  }
}

// An upper triangle is a lower one seen from the last row.
template <int Columns, class T, class Order>
QVX_INLINE inline void solve_triangle_rows(matrix_view<const T> a, Order order, bool lower,
                                           bool unit, T* x, i64 ldx) {
  using packs = column_packs<Columns, T>;
  if (!lower) {
    a = {a.at(order - 1, order - 1), -a.row, -a.column};
    x += (order - 1) * ldx, ldx = -ldx;
  }
  for (i64 i = 0; i < order; i++) {
    const pivot<T> by_diagonal(unit ? T(1) : *a.at(i, i));
    pack<T> rest[packs::count];
    unroll<packs::count>([&](auto c) QVX_INLINE {
      rest[c] = load<packs::length(c)>(x + i * ldx + c * packs::size);
    });
    // The row just solved comes last, since it is what this one waits for.
    for (i64 k = 0; k < i; k++) {
      const split_factor<T> f(*a.at(i, k));
      unroll<packs::count>([&](auto c) QVX_INLINE {
        rest[c] -= f * load<packs::length(c)>(x + k * ldx + c * packs::size);
      });
    }
    unroll<packs::count>([&](auto c) QVX_INLINE {
      constexpr int length = packs::length(c);
      store<length>(x + i * ldx + c * packs::size,
                    unit ? rest[c] : by_diagonal.divide(rest[c], length));
    });
  }
}

// The same for one right-hand side and an order that the compiler knows: the rows stay in
// registers.
template <bool Lower, int Order, class T>
QVX_INLINE inline void solve_in_registers(matrix_view<const T> a, bool unit,
                                          pack<T> (&rows)[Order]) {
  constexpr auto place = [](int step) { return Lower ? step : Order - 1 - step; };
  unroll<Order>([&](auto step) QVX_INLINE {
    constexpr int i = place(step);
    const pivot<T> by_diagonal(unit ? T(1) : *a.at(i, i));
    unroll<step>([&](auto known) QVX_INLINE {
      constexpr int k = place(known);
      rows[i] -= split_factor<T>(*a.at(i, k)) * rows[k];
    });
    if (!unit) rows[i] = by_diagonal.divide(rows[i], 1);
  });
}

}  // namespace qvx::spblas::blocks
