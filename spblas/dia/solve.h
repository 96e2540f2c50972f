// Triangular systems of diagonals. The solutions replace the right-hand sides.
#pragma once

#include <span>

#include "common/pivot.h"
#include "spblas/dense_matrix.h"
#include "spblas/dia/terms.h"

namespace qvx::spblas::dia {

// What the diagonals beside the main one take away from a row: op(A) without its diagonal, times
// -1. They stand at the places `begin` to `end` - 1.
template <class T, class I>
struct triangle_terms {
  using term_type = term<T, pack<T>>;  // parts are multiplied by 1 or -1 each

  kernel_name name;
  diagonal_matrix<const T, const I> a;
  i64 begin, end, n;
  i64 least = 1, most = n;  // distance of the terms that are visited

  // Visits the farthest first: what it refers to has been solved for longest.
  template <class Visit>
  void each(Visit&& visit) const {
    pack<T> minus = repeated<T>(-1);
    if constexpr (is_complex<T>) minus = repeated<T>(-1, name.operation == 'c' ? 1 : -1);
    for (i64 k = begin; k < end; k++) {
      const i64 d = name.lower() ? k : begin + end - 1 - k, s = a.offsets[d];
      const i64 distance = name.transposes() ? -s : s;
      if (s == 0 || (s < 0) != name.lower() || std::abs(s) < least || std::abs(s) >= most) continue;
      const T* const values = &a.at(0, d) + (name.transposes() ? distance : 0);
      visit(term_type{minus, values, distance, std::max<i64>(0, -distance),
                      std::min(n, n - distance)});
    }
  }
};

// Divides each row by its diagonal value.
template <class T>
void divide_rows(const T* diagonal, bool conjugate, i64 first, i64 end, i64 columns, T* x,
                 i64 ldx) {
  for (i64 i = first; i < end; i++) {
    const pivot<T> by_d(conjugate ? conj(diagonal[i]) : diagonal[i]);
    for (i64 j = 0; j < columns; j++)
      store<1>(x + i + j * ldx, by_d.divide(load<1>(x + i + j * ldx), 1));
  }
}
template <class R>
void divide_rows(const R* diagonal, bool, i64 first, i64 end, i64 columns, R* x,
                 i64 ldx) requires(!is_complex<R>) {
  for (i64 j = 0; j < columns; j++, x += ldx) {
    i64 i = first;
    for (; i + width<R> <= end; i += width<R>) store(x + i, load(x + i) / load(diagonal + i));
    for (; i < end; i++) x[i] /= diagonal[i];
  }
}

// A few rows that depend on each other, one after the other. `diagonal` is null for a unit
// diagonal. In a `Chain` the last of the near terms refers to the row solved just before. That
// stays in registers: it is needed at once, and would be back later from memory.
template <int Columns, bool Chain, class T>
void solve_rows(std::span<const term<T, pack<T>>> near, bool all_have_rows, const T* diagonal,
                bool conjugate, bool downwards, i64 first, i64 end, T* x, i64 ldx) {
  const sign_change<T> conjugated(conjugate);
  const i64 step = downwards ? 1 : -1;
  const i64 start = downwards ? first : end - 1, stop = downwards ? end : first - 1;
  pack<T> row[Columns] = {};
  const auto load_row = [&](i64 i) QVX_INLINE {
    unroll<Columns>([&](auto c) QVX_INLINE { row[c] = load<1>(x + i + c * ldx); });
  };
  if (Chain && all_have_rows) load_row(start - step);
  for (i64 i = start; i != stop; i += step) {
    pack<T> solved[Columns];
    unroll<Columns>([&](auto c) QVX_INLINE { solved[c] = row[c]; });
    load_row(i);
    const auto subtract = [&](const auto& t, const auto& partner) QVX_INLINE {
      if (!all_have_rows && (i < t.first || i >= t.end)) return;
      pack<T> a = load<1>(t.values + i);
      if constexpr (is_complex<T>) a = conjugated(a);
      unroll<Columns>([&](auto c) QVX_INLINE { row[c] -= each_product<T>(a, partner(c)); });
    };
#pragma GCC unroll 2
    for (const auto& t : near.first(near.size() - Chain))
      subtract(t, [&](auto c) QVX_INLINE { return load<1>(x + i + t.distance + c * ldx); });
    if (Chain) subtract(near.back(), [&](auto c) QVX_INLINE { return solved[c]; });
    if (diagonal) {
      const pivot<T> by_d(conjugate ? conj(diagonal[i]) : diagonal[i]);
      unroll<Columns>([&](auto c) QVX_INLINE { row[c] = by_d.divide(row[c], 1); });
    }
    unroll<Columns>([&](auto c) QVX_INLINE { store<1>(x + i + c * ldx, row[c]); });
  }
}

template <class T, class I>
void solve(triangle_terms<T, I> terms, const T* diagonal, i64 columns, T* x, i64 ldx) {
  using term_type = typename triangle_terms<T, I>::term_type;
  const i64 n = terms.n;
  const bool conjugate = terms.name.operation == 'c';
  const bool downwards = terms.name.lower() != terms.name.transposes();

  // Blocks of rows get what distant diagonals contribute all at once. As many rows as the nearest
  // diagonal is away don't depend on each other. If these are few, a block goes as far as the next
  // distant one, and its rows get the rest one by one.
  i64 nearest = 512, distant = 512, all = 0;
  terms.each([&](const term_type& t) {
    const i64 away = std::abs(t.distance);
    nearest = std::min(nearest, away);
    if (away >= 32) distant = std::min(distant, away);
    all++;
  });
  term_type near[32];
  std::size_t count = 0;
  const auto find_near = [&](i64 least, i64 most) {
    terms.least = least, terms.most = std::min(most, n);
    terms.each([&](const term_type& t) {
      if (count++ < std::size(near)) near[count - 1] = t;
    });
  };
  i64 together = distant;
  // The rows of a single column wait for each other, the longer the nearer the diagonals: meanwhile
  // a few more products take no time.
  if (columns == 1 && nearest < distant && (all <= 2 || all * nearest <= 16))
    find_near(distant, together = n);
  find_near(1, distant);
  if (count > std::size(near)) {
    count = 0;
    find_near(1, together = nearest);  // diagonals that are stored repeatedly
  }
  terms.least = together, terms.most = n;

  for (i64 done = 0; done < n; done += together) {
    const i64 first = downwards ? done : std::max<i64>(0, n - done - together);
    const i64 end = downwards ? std::min(n, done + together) : n - done;
    add_terms(terms, first, end, columns, x, ldx, x, ldx);
    // From the second block on, every near diagonal has all rows.
    if (count > 0)
      in_blocks<8>(columns, [&]<int Columns>(constant<Columns>, i64 j) {
        const bool chain = std::abs(near[count - 1].distance) == 1;
        const auto solve = chain ? solve_rows<Columns, true, T> : solve_rows<Columns, false, T>;
        solve({near, count}, done > 0, diagonal, conjugate, downwards, first, end, x + j * ldx,
              ldx);
      });
    else if (diagonal)
      divide_rows(diagonal, conjugate, first, end, columns, x, ldx);
  }
}

}  // namespace qvx::spblas::dia
