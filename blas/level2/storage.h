// How matrices are stored, and the column kernels on a group of neighbouring columns.
//
// column(j) is the address of element (0, j): element (i, j) lies i places behind it if it is
// stored. distance(j) leads from there to column j + 1. `size` counts the elements in use.
#pragma once

#include <algorithm>

#include "blas/level2/columns.h"

namespace qvx::level2 {

template <class T>
struct full {
  T* a;
  i64 ld, n;

  T* column(i64 j) const { return a + j * ld; }
  i64 distance(i64) const { return ld; }
  i64 size() const { return ld * n; }
};

template <class T>
struct triangle : full<T> {
  i64 size() const { return full<T>::size() / 2; }
};

// One triangle of order n, its columns one after the other.
template <class T>
struct packed {
  T* a;
  i64 n;
  bool upper;

  T* column(i64 j) const { return a + (upper ? j * (j + 1) / 2 : j * (2 * n - j - 1) / 2); }
  i64 distance(i64 j) const { return upper ? j + 1 : n - j - 1; }
  i64 size() const { return n * (n + 1) / 2; }
};

// The diagonals from `above` over the main one to `below` under it.
template <class T>
struct band {
  T* a;
  i64 ld, n, below, above;

  T* column(i64 j) const { return a + above + j * (ld - 1); }
  i64 distance(i64) const { return ld - 1; }
  i64 size() const { return ld * n; }
};

template <class Matrix>
inline constexpr bool is_band = false;
template <class T>
inline constexpr bool is_band<band<T>> = true;

// Whether a group of N columns has rows in common and its triangle on the diagonal is whole.
template <int N, class Matrix>
bool has_groups(const Matrix& a) {
  if constexpr (is_band<Matrix>)
    return a.below + a.above >= N - 1;
  else
    return true;
}

// The columns j..j+N from a row on.
template <int N, class Matrix>
QVX_INLINE inline auto group(const Matrix& a, i64 j, i64 row, bool ascending = true) {
  auto start = a.column(j) + row;
  columns<N, contiguous<std::remove_pointer_t<decltype(start)>>> result;
  // What a last cache keeps that others use as well. Asking ahead costs a little where it isn't
  // needed and saves up to half the time where it is.
  constexpr i64 cached = (10 << 20) / sizeof(*start);
  if (a.size() > cached) result.next = (ascending ? N : -N) * a.distance(j);
  for (int c = 0; c < N; c++) {
    result.column[c].start = start;
    start += a.distance(j + c);
  }
  return result;
}

// Splits the rows from..to of the columns j..j+N: whole(first, last) for those that all columns
// have, single(c, i) for the others of a band. No row gets its columns out of order.
template <int N, class Matrix, class Whole, class Single>
QVX_INLINE inline void for_row_range(const Matrix& a, i64 j, i64 from, i64 to, Whole&& whole,
                                     Single&& single) {
  if constexpr (is_band<Matrix>) {
    const i64 first = std::clamp(j + N - 1 - a.above, from, to);
    const i64 last = std::clamp(j + a.below + 1, first, to);
    for (int c = 0; c < N - 1; c++)
      for (i64 i = std::max(from, j + c - a.above); i < first; i++) single(c, i);
    if (N == 1 && last - first <= 3)
      for (i64 i = first; i < last; i++) single(0, i);
    else if (first < last)
      whole(first, last);
    for (int c = 1; c < N; c++)
      for (i64 i = last; i < std::min(to, j + c + a.below + 1); i++) single(c, i);
  } else {
    if (from < to) whole(from, to);
  }
}

// y += A(from..to, j..j+N) * t
template <int N, class T, class Matrix, class Target>
QVX_INLINE inline void add_group(const Matrix& a, i64 j, i64 from, i64 to, const T (&t)[N],
                                 Target y, bool ascending = true) {
  for_row_range<N>(
      a, j, from, to,
      [&](i64 first, i64 last) QVX_INLINE {
        add_columns(last - first, group<N>(a, j, first, ascending), t, y.from(first));
      },
      [&](int c, i64 i) { y[i] += a.column(j + c)[i] * t[c]; });
}

// s = A(from..to, j..j+N)' * x, conjugated or not
template <int N, class T, class Matrix, class Source>
QVX_INLINE inline void dot_group(const Matrix& a, i64 j, i64 from, i64 to, Source x, bool conjugate,
                                 T (&s)[N], bool ascending = true) {
  for (T& sum : s) sum = T(0);
  for_row_range<N>(
      a, j, from, to,
      [&](i64 first, i64 last) QVX_INLINE {
        T sums[N];
        dot_columns(last - first, group<N>(a, j, first, ascending), x.from(first), conjugate, sums);
        for (int c = 0; c < N; c++) s[c] = is_band<Matrix> ? s[c] + sums[c] : sums[c];
      },
      [&](int c, i64 i) {
        const T value = a.column(j + c)[i];
        s[c] += (conjugate ? conj(value) : value) * x[i];
      });
}

// Both of these.
template <int N, class T, class Matrix, class Target, class Source>
QVX_INLINE inline void add_dot_group(const Matrix& a, i64 j, i64 from, i64 to, const T (&t)[N],
                                     Target y, Source x, bool conjugate, T (&s)[N]) {
  for (T& sum : s) sum = T(0);
  for_row_range<N>(
      a, j, from, to,
      [&](i64 first, i64 last) QVX_INLINE {
        T sums[N];
        add_dot_columns(last - first, group<N>(a, j, first), t, y.from(first), x.from(first),
                        conjugate, sums);
        for (int c = 0; c < N; c++) s[c] = is_band<Matrix> ? s[c] + sums[c] : sums[c];
      },
      [&](int c, i64 i) {
        const T value = a.column(j + c)[i];
        y[i] += value * t[c];
        s[c] += (conjugate ? conj(value) : value) * x[i];
      });
}

// A panel: the k columns of a triangle that reach all rows, the last of an upper or the first of a
// lower one.
struct panel {
  i64 first, last;

  panel(bool upper, i64 n, i64 k) : first(upper ? n - k : 0), last(upper ? n : k) {}
};

// Calls work<N>(j) for the columns first..last of a triangle, in groups of four; what is left over
// are the shortest columns, one at a time.
template <class Matrix, class Work>
QVX_INLINE inline void for_groups(const Matrix& a, bool upper, bool ascending, i64 first, i64 last,
                                  Work&& work) {
  const i64 singles = has_groups<4>(a) ? (last - first) % 4 : last - first;
  const i64 begin = upper ? first + singles : first, end = upper ? last : last - singles;
  for (const bool grouped : {upper != ascending, upper == ascending})
    if (grouped)
      for (i64 k = 0; k < end - begin; k += 4)
        work.template operator()<4>(ascending ? begin + k : end - 4 - k);
    else
      for (i64 k = 0; k < singles; k++)
        work.template operator()<1>((upper ? first : end) + (ascending ? k : singles - 1 - k));
}

}  // namespace qvx::level2
