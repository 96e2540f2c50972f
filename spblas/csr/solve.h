// Triangular systems. The solutions replace the right-hand sides, which are the columns of a dense
// matrix.
#pragma once

#include <algorithm>
#include <bit>

#include "common/pivot.h"
#include "common/unroll.h"
#include "spblas/dense_matrix.h"
#include "spblas/row_batches.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

struct triangle {
  bool lower, transposed;
};

// The row's first entry at or right of the diagonal.
template <class T, class I>
i64 find_diagonal(csr_rows<T, I> a, i64 row) {
  i64 k = a.begin(row);
  while (k < a.end(row) && a.columns[k] < row) k++;
  return k;
}

// Whether most rows wait for the one solved just before, as on grids and in narrow bands. A few
// rows tell. While more than a few entries are summed, the row before gets ready.
template <triangle t, class T, class I>
bool is_chained(const csr_rows<T, I>& a, i64 rows, bool unit) {
  // An upper solve knows its nearest entry beforehand, and the processor a small triangle by heart.
  if (!t.lower && !t.transposed && rows <= remembered_branches) return true;
  // Odd, so that it meets both of two kinds that take turns. Small triangles aren't asked.
  const i64 step = std::max(rows / 8, i64(64)) | 1;
  int waiting = 0, others = 0;
  for (i64 row = a.base + step / 2; row < a.base + rows; row += step) {
    i64 entries = 0;
    bool has_neighbour = false;
    for (i64 k = a.begin(row); k < a.end(row); k++) {
      const i64 distance = t.lower ? row - a.columns[k] : a.columns[k] - row;
      if (t.lower && distance <= 0) break;  // what stands behind may be another triangle
      entries += distance > 0;
      has_neighbour |= distance == 1;
    }
    (has_neighbour && entries <= (unit ? 4 : 8) ? waiting : others)++;
  }
  return waiting > 3 * others;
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
      else
        t.lower ? x.lower() : x.upper();
    };
    if constexpr (SingleBlock)
      solve_block(constant<Size>{}, 0);
    else
      in_blocks<Size>(count, solve_block);
  }
}

// Whether a triangle's rows are solved faster in batches. Most must end with the diagonal, with no
// other triangle behind it, and reach over no more of x than the second cache holds.
template <bool Lower, class T, class I>
bool suits_batches(const csr_rows<T, I>& a, i64 rows) {
  const i64 first = a.base, end = first + rows;
  const auto suits = [&](i64 row) {
    const i64 begin = a.begin(row), last = a.end(row) - 1;
    return begin <= last && a.columns[Lower ? last : begin] == row &&
           std::abs(a.columns[Lower ? begin : last] - row) * i64(sizeof(T)) <= own_cache;
  };
  return row_batches(a, first, end, sizeof(T), 6) && count_rows(first, end, suits) > rows / 2;
}

// Rows and entries from the last one on, with negative numbers: this way an upper triangle is a
// lower one.
template <class T, class I>
struct backwards {
  csr_rows<T, I> a;

  i64 begin(i64 row) const { return 1 - a.end(-row); }
  i64 end(i64 row) const { return 1 - a.begin(-row); }
};

// A*x = b for short rows, in batches. What is left of a row's right-hand side is divided after each
// entry, since none tells that it is the last: that costs less than a mispredicted branch.
template <bool Lower, class T, class I>
[[gnu::noinline]] void solve_batches(const csr_rows<T, I>& given, i64 rows, bool unit, T* x) {
  const auto a = given;
  const auto in_order = [&] {
    if constexpr (Lower)
      return a;
    else
      return backwards<T, I>{a};
  }();
  constexpr int sign = Lower ? 1 : -1;
  const i64 first = Lower ? a.base : 1 - a.base - rows;
  // The diagonal entry goes to a place that no row has.
  constexpr i64 nowhere = row_batches::most;
  T left[nowhere + 1] = {}, divisors[nowhere + 1], unused;
  T* solutions[nowhere + 1];
  divisors[nowhere] = 1, solutions[nowhere] = &unused;
  row_batches::each(
      in_order, first, first + rows,
      [&](i64 row, i64 number, std::uint8_t* places) QVX_INLINE {
        // The diagonal must end the row, and be there only once. A row of one entry has none before
        // it, which mustn't take a branch.
        const i64 begin = in_order.begin(row), last = in_order.end(row) - 1, more = last > begin;
        if (last < begin || a.columns[sign * last] != sign * row ||
            a.columns[sign * (last - more)] + !more == sign * row)
          return false;
        row_batches::set(places, number);
        places[last - begin] = nowhere;
        T* const solution = x + sign * row;
        left[number] = *solution;
        divisors[number] = unit ? T(1) : a.values[sign * last];
        solutions[number] = solution;
        *solution /= divisors[number];
        return true;
      },
      [&](i64, i64 k, i64 number) QVX_INLINE {
        left[number] -= a.values[sign * k] * x[a.columns[sign * k]];
        *solutions[number] = left[number] / divisors[number];
      },
      [](i64, i64) {},
      [&](i64 row) QVX_INLINE {
        working_row<T, I> at{a, unit, false};
        at.move_to(sign * row);
        solving<triangle{Lower, false}, 1, false, false, T, I> x_row(at, {x, 0, 0}, true);
        Lower ? x_row.lower() : x_row.upper();
      });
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
      if (is_chained<t>(a, rows, unit))
        return solve_columns<t, 1, true, true>(a, rows, unit, conjugate, 1, block);
      if constexpr (!t.transposed && !RowsContiguous && !is_complex<T>)
        if (suits_batches<t.lower>(a, rows))
          return solve_batches<t.lower>(a, rows, unit, block.cells);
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
