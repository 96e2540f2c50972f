// Tridiagonal systems without pivoting, eliminated from both ends at once: rows from the first one
// down, columns from the last one up, until they meet in the middle (a twisted factorisation).
//
// A factorised matrix has the reciprocal pivots in d, the multipliers of both halves in dl, and its
// old du.
#pragma once

#include "common/letters.h"
#include "lapack/recurrence.h"

namespace qvx::lapack {

// Factorises A. With `Solve` the column b goes along, as in `solve_inwards`. Returns the one-based
// place of the first pivot found to be zero or NaN, or 0.
template <bool Solve, class T>
i64 eliminate_from_both_ends(i64 n, T* dl, T* d, const T* du, T* b) {
  const auto invert = [&](i64 i) {
    if (d[i] != d[i] || d[i] == T(0)) return false;
    d[i] = divide(T(1), d[i]);
    return true;
  };
  i64 top = 0, bottom = n - 1;
  while (top < bottom) {
    if (!invert(top)) return top + 1;
    dl[top] = dl[top] * d[top];
    d[top + 1] -= dl[top] * du[top];
    if constexpr (Solve) b[top + 1] -= b[top] * dl[top];
    if (++top == bottom) break;

    if (!invert(bottom)) return bottom + 1;
    dl[bottom - 1] = dl[bottom - 1] * d[bottom];
    d[bottom - 1] -= dl[bottom - 1] * du[bottom - 1];
    if constexpr (Solve) {
      b[bottom] = b[bottom] * d[bottom];
      b[bottom - 1] -= b[bottom] * du[bottom - 1];
    }
    bottom--;
  }
  if (!invert(top)) return top + 1;
  if constexpr (Solve) b[top] = b[top] * d[top];
  return 0;
}

// A factorised matrix as the solves see it. Its transpose is the same turned by half a circle: the
// diagonals run backwards, and so do the rows of B.
template <int Direction, class T>
struct both_ends {
  i64 n;
  diagonal<Direction, T> dl, d, du;
  i64 above = Direction > 0 ? n / 2 : (n - 1) / 2;  // rows before the one in the middle
  i64 below = n - 1 - above;

  both_ends(i64 n, const T* dl, const T* d, const T* du, bool conjugate = false)
      : n(n), dl{dl, n - 1, conjugate}, d{d, n, conjugate}, du{du, n - 1, conjugate} {}
};

// From both ends to the middle. `b` is the first row in the matrix's direction.
template <int Packs, int Direction, class T>
QVX_INLINE inline void solve_inwards(const both_ends<Direction, T>& a, T* b, i64 ld, i64 columns) {
  const auto first = rows_from<Direction, Packs>(b, ld, columns);
  const auto last = rows_from<-Direction, Packs>(b + (a.n - 1) * Direction, ld, columns);
  row<Packs, T> above, below;  // the latest results
  const auto down = make_recurrence(
      first, [&](i64 i, row<Packs, T>& x) QVX_INLINE { x = above = x - a.dl(i - 1) * above; });
  const auto up = make_recurrence(last, [&](i64 k, row<Packs, T>& x) QVX_INLINE {
    const i64 i = a.n - 1 - k;
    x = below = a.d(i) * (x - a.du(i) * below);
  });
  const i64 both = std::min(a.above, a.below);
  run(0, both, down, up);
  if (both < a.above) down.template take<1>(both);
  if (both < a.below) up.template take<1>(both);

  const i64 middle = a.above;
  const auto from_above = a.dl(middle - 1) * above, from_below = a.du(middle) * below;
  const auto x = read_row(first, middle);
  // The end that had fewer rows to go arrived first, the upper one when both had the same number.
  write_row(first, middle,
            a.d(middle) *
                (a.above > a.below ? x - from_below - from_above : x - from_above - from_below));
}

// And from the middle back to both ends.
template <int Packs, int Direction, class T>
QVX_INLINE inline void solve_outwards(const both_ends<Direction, T>& a, T* b, i64 ld, i64 columns) {
  const i64 middle = a.above;
  T* const x = b + middle * Direction;
  row<Packs, T> above = read_row(rows_from<Direction, Packs>(x, ld, columns), 0), below = above;
  const auto up = make_recurrence(rows_from<-Direction, Packs>(x, ld, columns),
                                  [&](i64 k, row<Packs, T>& x) QVX_INLINE {
                                    const i64 i = middle - k;
                                    x = above = a.d(i) * (x - a.du(i) * above);
                                  });
  const auto down = make_recurrence(
      rows_from<Direction, Packs>(x, ld, columns),
      [&](i64 k, row<Packs, T>& x) QVX_INLINE { x = below = x - a.dl(middle + k - 1) * below; });
  const i64 both = std::min(a.above, a.below);
  run(1, both + 1, up, down);
  if (both < a.above) up.template take<1>(both + 1);
  if (both < a.below) down.template take<1>(both + 1);
}

template <int Direction, class T>
void solve_both_ends(const both_ends<Direction, T>& a, T* b, i64 ld, i64 columns) {
  each_columns<2>(b, ld, columns, [&](auto packs, T* b, i64 left) QVX_INLINE {
    solve_inwards<packs>(a, b, ld, left);
    solve_outwards<packs>(a, b, ld, left);
  });
}

template <class T>
void dttrfb(i64 n, T* dl, T* d, const T* du, i64* info) {
  *info = n < 1 ? 0 : eliminate_from_both_ends<false, T>(n, dl, d, du, nullptr);
}

template <class T>
void dttrsb(const char* trans, i64 n, i64 columns, const T* dl, const T* d, const T* du, T* b,
            i64 ld, i64* info) {
  *info = 0;
  if (n < 1 || columns < 1) return;
  if (is_letter(trans, 'N'))
    solve_both_ends(both_ends<1, T>(n, dl, d, du), b, ld, columns);
  else
    solve_both_ends(both_ends<-1, T>(n, dl, d, du, is_letter(trans, 'C')), b + n - 1, ld, columns);
}

// Factorises and solves.
template <class T>
void dtsvb(i64 n, i64 columns, T* dl, T* d, const T* du, T* b, const i64* ld, i64* info) {
  *info = 0;
  if (n < 1 || columns == 0) return;
  if (columns == 1) {
    *info = eliminate_from_both_ends<true>(n, dl, d, du, b);
    if (*info == 0) solve_outwards<alone>(both_ends<1, T>(n, dl, d, du), b, n, 1);
  } else {
    *info = eliminate_from_both_ends<false, T>(n, dl, d, du, nullptr);
    if (*info == 0) solve_both_ends(both_ends<1, T>(n, dl, d, du), b, *ld, columns);
  }
}

}  // namespace qvx::lapack
