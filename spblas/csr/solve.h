// Triangular systems. The solutions replace the right-hand sides, which are the columns of a dense
// matrix.
#pragma once

#include <algorithm>
#include <bit>

#include "common/pivot.h"
#include "common/unroll.h"
#include "spblas/csr/pace.h"
#include "spblas/csr/solve_batches.h"
#include "spblas/dense_matrix.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// The row's first entry at or right of the diagonal.
template <class T, class I>
i64 find_diagonal(csr_rows<T, I> a, i64 row) {
  i64 k = a.begin(row);
  while (k < a.end(row) && a.columns[k] < row) k++;
  return k;
}

// The row of A that is at work, and what it leaves to the next.
template <class T, class I>
struct working_row {
  csr_rows<T, I> a;
  bool unit, conjugate;
  i64 row = 0, begin = 0, end = 0;
  pivot<T> divisor{T(1)};
  // The row of X that was written last, if it is kept. The next one needs it at once, sooner than
  // memory could give it back.
  i64 latest_row = a.base - 1;
  pack<T> latest[2] = {};

  void move_to(i64 next) { row = next, begin = a.begin(next), end = a.end(next); }
  bool has(i64 k) const { return begin <= k && k < end; }
  // Whether the entry found beside a unit diagonal is one to use.
  bool uses(i64 k) const { return unit && has(k) && a.columns[k] != row; }
  // A row without any has the divisor zero.
  void set_divisor(i64 diagonal) {
    const T d = has(diagonal) ? a.values[diagonal] : T(0);
    divisor = pivot<T>(conjugate ? conj(d) : d);
  }
};

// A row of X for a few right-hand sides, in registers, and the four ways to solve for it. In a row
// of A, entries left of the diagonal stand before it, and those right of it behind. The one nearest
// to the diagonal takes its place if it isn't stored. `Keeps` tells whether the row of X that is
// written last stays in registers for the next one.
template <triangle t, int Columns, bool Keeps, bool RowsContiguous, class T, class I>
class solving {
 public:
  // The first of several blocks of columns sets the divisor for all.
  QVX_INLINE solving(working_row<T, I>& at, dense_matrix<T, RowsContiguous> b, bool sets_divisor)
      : at_(at), b_(b), sets_divisor_(sets_divisor) {
    if (Keeps && t.transposed && at.latest_row == at.row)
      each([&](auto i) QVX_INLINE { x_.values[i] = at.latest[i]; });
    // A single one, loaded as a float, would go into the register of the last row's quotient and
    // wait for it.
    else if constexpr (Columns == 1 && sizeof(T) == 4)
      x_.values[0] = pack<T>(_mm_loadu_si32(b.at(at.row, 0)));
    else
      x_.load(b, at.row);
  }

  QVX_INLINE void lower() {
    i64 k = at_.begin;
    if constexpr (Keeps && Columns == 1) {
      // One column has no time to look at each entry, only at the last.
      if (k < at_.end && at_.a.columns[k] < at_.row) {
        while (++k < at_.end && at_.a.columns[k] < at_.row) subtract(k - 1);
        subtract_nearest(k - 1);
      }
    } else {
      const auto subtract_next = [&]() QVX_INLINE {
        if (k >= at_.end || at_.a.columns[k] >= at_.row) return false;
        subtract_nearest(k);
        k++;
        return true;
      };
      // Two to a turn, so that the speed doesn't depend on the loop's place in the cache's lines.
      while (subtract_next() && subtract_next()) continue;
    }
    finish(k);
  }
  QVX_INLINE void upper() {
    const i64 diagonal = find_diagonal(at_.a, at_.row), nearest = diagonal + !at_.uses(diagonal);
    i64 k = at_.end - 1;
    for (; k > nearest; k--) subtract(k);
    if (k == nearest) subtract_nearest(k);
    finish(diagonal);
  }
  // For a diagonal entry behind another triangle: so the processor must guess the length of one
  // loop, not of two. If the entry before the diagonal lies left of it, so do all others in a row
  // that has a meaning; a look at each would cost up to a quarter of the speed.
  QVX_INLINE void upper_from_end() {
    if (at_.has(at_.begin) && at_.a.columns[at_.begin] < at_.row) {
      i64 k = at_.end - 1;
      for (; at_.a.columns[k] > at_.row; k--) subtract(k);
      if (at_.a.columns[k] == at_.row && at_.a.columns[k - 1] < at_.row) return finish(k);
      x_.load(b_, at_.row);  // the row has another order
    }
    upper();
  }
  QVX_INLINE void lower_transposed() {
    i64 diagonal = at_.end - 1;
    while (diagonal >= at_.begin && at_.a.columns[diagonal] > at_.row) diagonal--;
    finish(diagonal);
    const i64 nearest = diagonal - !at_.uses(diagonal);
    // The nearest entry leaves what will be the next row. It comes last if that is kept, else
    // first, so that memory has time to give it back.
    if constexpr (Keeps) {
      for (i64 k = at_.begin; k <= nearest; k++) subtract_from(k);
    } else {
#pragma GCC unroll 4  // as in mirror.h
      for (i64 k = nearest; k >= at_.begin; k--) subtract_from(k);
    }
  }
  QVX_INLINE void upper_transposed() {
    const i64 diagonal = find_diagonal(at_.a, at_.row);
    finish(diagonal);
    const i64 nearest = diagonal + !at_.uses(diagonal);
    if constexpr (Keeps) {
      for (i64 k = at_.end - 1; k >= nearest; k--) subtract_from(k);
    } else {
#pragma GCC unroll 4
      for (i64 k = nearest; k < at_.end; k++) subtract_from(k);
    }
  }

 private:
  using packs = column_packs<Columns, T>;

  template <class Body>
  QVX_INLINE static void each(const Body& body) {
    unroll<packs::count>(body);
  }
  QVX_INLINE auto entry(i64 k) const {
    const T* const v = at_.a.values + k;
    if constexpr (is_complex<T> && sizeof(T) == 8) {
      const __m128 both = __m128(_mm_loaddup_pd(reinterpret_cast<const double*>(v)));
      return factor<T>(_mm_moveldup_ps(both), _mm_movehdup_ps(both) * signs_);
    } else if constexpr (is_complex<T>) {
      return factor<T>(repeated<T>(v->re), repeated<T>(v->im) * signs_);
    } else if constexpr (Columns == 1) {
      return load<1>(v);
    } else {
      return factor<T>(*v);
    }
  }
  QVX_INLINE void subtract(i64 k) {
    const auto v = entry(k);
    row_tile<Columns, T> other;
    other.load(b_, at_.a.columns[k]);
    each([&](auto i) QVX_INLINE { x_.values[i] -= v * other.values[i]; });
  }
  // The same where the column may be that of the row written last.
  QVX_INLINE void subtract_nearest(i64 k) {
    if (!Keeps || at_.a.columns[k] != at_.latest_row) return subtract(k);
    const auto v = entry(k);
    each([&](auto i) QVX_INLINE { x_.values[i] -= v * at_.latest[i]; });
  }
  QVX_INLINE void subtract_from(i64 k) {
    const auto v = entry(k);
    row_tile<Columns, T> other;
    other.load(b_, at_.a.columns[k]);
    each([&](auto i) QVX_INLINE { other.values[i] -= v * x_.values[i]; });
    write(other, at_.a.columns[k]);
  }
  QVX_INLINE void finish(i64 diagonal) {
    if (!at_.unit) {
      if (sets_divisor_) at_.set_divisor(diagonal);
      each([&](auto i)
               QVX_INLINE { x_.values[i] = at_.divisor.divide(x_.values[i], packs::size); });
    }
    write(x_, at_.row);
  }
  QVX_INLINE void write(const row_tile<Columns, T>& x, i64 row) {
    x.store(b_, row);
    if constexpr (Keeps) {
      at_.latest_row = row;
      each([&](auto i) QVX_INLINE { at_.latest[i] = x.values[i]; });
    }
  }

  working_row<T, I>& at_;
  dense_matrix<T, RowsContiguous> b_;
  bool sets_divisor_;
  // A stored value as a factor, conjugated or not.
  pack<T> signs_ = at_.conjugate ? repeated<T>(1, -1) : repeated<T>(-1, 1);
  row_tile<Columns, T> x_;
};

// op(A)*X = B for `count` columns: a single block of `Size`, or blocks of up to `Size` that each
// row goes through before the next one. The loop has its own copy of `a`, which stays in registers.
template <triangle t, int Size, bool SingleBlock, bool Keeps, bool RowsContiguous, class T, class I>
void solve_columns(const csr_rows<T, I>& a, i64 rows, bool unit, bool conjugate, i64 count,
                   dense_matrix<T, RowsContiguous> b) {
  constexpr bool forwards = t.lower != t.transposed;
  working_row<T, I> at{a, unit, conjugate};
  for (i64 i = 0; i < rows; i++) {
    at.move_to(at.a.base + (forwards ? i : rows - 1 - i));
    const auto solve_block = [&]<int Columns>(constant<Columns>, i64 column) QVX_INLINE {
      // Memory is fast in one direction: from the last row on, the last columns come first.
      const auto block = b.from(SingleBlock || forwards ? column : count - Columns - column);
      solving<t, Columns, Keeps, RowsContiguous, T, I> x(at, block, SingleBlock || column == 0);
      if constexpr (t.transposed)
        t.lower ? x.lower_transposed() : x.upper_transposed();
      else if constexpr (t.behind)
        x.upper_from_end();
      else
        t.lower ? x.lower() : x.upper();
    };
    if constexpr (SingleBlock)
      solve_block(constant<Size>{}, 0);
    else
      in_blocks<Size>(count, solve_block);
  }
}

// op(A)*X = B for the columns from `first` on, `end` excluded, up to `Size` at once.
template <triangle t, int Size, bool RowsContiguous, class T, class I>
void solve(const csr_rows<T, I>& a, i64 rows, bool unit, bool conjugate, i64 first, i64 end,
           dense_matrix<T, RowsContiguous> b) {
  const i64 count = end - first;
  // Several blocks go through the rows together: alone, a small one would wait for every row. Not
  // so if columns are contiguous, because then a row lies all over the memory.
  if constexpr (RowsContiguous)
    if (count > Size || (count > 4 && !std::has_single_bit(std::uint64_t(count))))
      return solve_columns<t, Size, false, false>(a, rows, unit, conjugate, count, b.from(first));
  // More columns than the first cache has places for would push each other out of it.
  if constexpr (!RowsContiguous && Size > 8)
    if (cached_at(b.ld * i64(sizeof(T))) < Size)
      return solve<t, Size / 2>(a, rows, unit, conjugate, first, end, b);
  in_blocks<Size>(count, [&]<int Columns>(constant<Columns>, i64 column) {
    const auto block = b.from(first + column);
    if constexpr (Columns == 1) {
      constexpr bool has_batches = !t.transposed && !RowsContiguous && !is_complex<T>;
      const pace fastest = find_pace<t>(a, rows, unit, has_batches);
      if (fastest == pace::chained)
        return solve_columns<t, 1, true, true>(a, rows, unit, conjugate, 1, block);
      if constexpr (!t.lower && !t.transposed)
        if (fastest == pace::from_end)
          return solve_columns<triangle{false, false, true}, 1, true, false>(a, rows, unit,
                                                                             conjugate, 1, block);
      if constexpr (has_batches)
        if (fastest == pace::batches)
          return solve_batches<t.lower>(a, rows, unit, block.cells, [&](i64 row) {
            auto rest = a;
            rest.base = row;
            solve_columns<t, 1, true, false>(rest, 1, unit, false, 1, block);
          });
    }
    // Where many columns are at work, the wait for the row before doesn't show.
    constexpr bool few = !t.transposed && Columns > 1 && Columns <= 2 * width<T>;
    solve_columns<t, Columns, true, few>(a, rows, unit, conjugate, Columns, block);
  });
}

// The same for a diagonal matrix: B is multiplied by alpha/op(d), formed once in a row.
template <bool RowsContiguous, class T, class I>
void solve_diagonal(csr_rows<T, I> a, i64 rows, bool conjugate, T alpha, i64 first, i64 end,
                    dense_matrix<T, RowsContiguous> b) {
  for (i64 r = a.base; r < a.base + rows; r++) {
    const i64 diagonal = find_diagonal(a, r);
    const T d = diagonal < a.end(r) ? a.values[diagonal] : T(0);
    T quotient;
    store<1>(&quotient, pivot<T>(conjugate ? conj(d) : d).divide(load<1>(&alpha), 1));
    const factor<T> f(quotient);
    const auto scale = [&]<int Count>(i64 column) QVX_INLINE {
      b.template store<Count>(r, column, f * b.template load<Count>(r, column));
    };
    i64 column = first;
    for (; column + width<T> <= end; column += width<T>)
      scale.template operator()<width<T>>(column);
    for (; column < end; column++) scale.template operator()<1>(column);
  }
}

}  // namespace qvx::spblas::csr
