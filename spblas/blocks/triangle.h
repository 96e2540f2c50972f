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

template <int Columns, class T>
[[gnu::noinline]] void solve_triangle_rows(matrix_view<const T> a, i64 order, bool lower, bool unit,
                                           T* x, i64 ldx) {
  using packs = column_packs<Columns, T>;
  for (i64 k = 0; k < order; k++) {
    const i64 i = lower ? k : order - 1 - k, known = lower ? 0 : i + 1;
    tile<1, Columns, T> sums;
    sums.add(a.sub(i, known), k, x + known * ldx, ldx);
    const pivot<T> by_diagonal(unit ? T(1) : *a.at(i, i));
    unroll<packs::count>([&](auto c) QVX_INLINE {
      constexpr int length = packs::length(c);
      T* const to = x + i * ldx + c * packs::size;
      const pack<T> rest = load<length>(to) - sums.sum(0, c, false);
      store<length>(to, unit ? rest : by_diagonal.divide(rest, length));
    });
  }
}

}  // namespace qvx::spblas::blocks
