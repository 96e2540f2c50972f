// How matrices are stored, and the column kernels on a group of neighbouring columns.
//
// column(j) is the address of element (0, j): element (i, j) lies i places behind it if it is
// stored. distance(j) leads from there to column j + 1.
#pragma once

#include <algorithm>
#include <limits>

#include "blas/level2/columns.h"
#include "common/cache.h"

namespace qvx::level2 {

template <class T>
struct full {
  T* a;
  i64 ld, m, n;

  T* column(i64 j) const { return a + j * ld; }
  i64 distance(i64) const { return ld; }
  i64 size() const { return m * n; }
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

// How far from the main diagonal a triangle has elements.
template <class Matrix>
i64 reach(const Matrix& a) {
  if constexpr (is_band<Matrix>)
    return a.below + a.above;
  else
    return std::numeric_limits<i64>::max();
}

// Whether so many elements are more than a cache keeps from one call to the next.
template <class T>
bool come_from_memory(i64 size) {
  return size * i64(sizeof(T)) > last_cache / 4 * 3;
}

// The rows first..end of the columns j..j+N.
template <int N, class Matrix>
QVX_INLINE inline auto group(const Matrix& a, i64 j, i64 first, i64 end, bool ascending = true) {
  auto start = a.column(j) + first;
  using T = std::remove_pointer_t<decltype(start)>;
  columns<N, contiguous<T>> result;
  result.rows = end - first;
  // Any matrix may come from memory, and asking ahead costs a percent or two in a cache. Groups of
  // eight columns or of columns far apart would lose a sixth there, so they ask only for what no
  // cache holds. Short columns ask for the next group, for they follow each other sooner than
  // memory answers. Long ones would push it out again before its turn, and ask for their own lines,
  // 8 KB ahead in all.
  constexpr i64 nearest = 4096 / sizeof(T), farthest = (128 << 10) / sizeof(T);
  const i64 next_group = std::max(N * a.distance(j), nearest);
  if ((N < 8 && next_group < farthest) || come_from_memory<T>(a.size())) {
    const bool is_long = N * result.rows >= farthest;
    result.next = is_long ? 2 * nearest / N : ascending ? next_group : -next_group;
  }
  for (int c = 0; c < N; c++) {
    result.column[c].start = start;
    start += a.distance(j + c);
  }
  return result;
}

// Splits the rows from..to of the columns j..j+N: whole(first, end) for those that all columns
// have, single(c, i) for the others of a band. No row gets its columns out of order.
template <int N, class Matrix, class Whole, class Single>
QVX_INLINE inline void for_row_range(const Matrix& a, i64 j, i64 from, i64 to, Whole&& whole,
                                     Single&& single) {
  if constexpr (is_band<Matrix>) {
    const i64 top = j - a.above, bottom = j + a.below + 1;  // column j's first row and its end
    const i64 common = top + N - 1;                         // the first row that all columns reach
    const i64 first = std::clamp(common, from, to), end = std::clamp(bottom, first, to);
    // Above and below the common rows there are two triangles, unless something cuts them.
    if (from <= top && common <= std::min(bottom, to))
      unroll<N - 1>([&](auto row) QVX_INLINE {
        unroll<row + 1>([&](auto c) QVX_INLINE { single(c, top + row); });
      });
    else
      unroll<N - 1>([&](auto c) QVX_INLINE {
        for (i64 i = std::max(from, top + c); i < std::min(first, bottom + c); i++) single(c, i);
      });
    if (first < end) whole(first, end);
    if (std::max(from, common) <= bottom && bottom + N - 1 <= to)
      unroll<N - 1>([&](auto row) QVX_INLINE {
        unroll<N - 1 - row>([&](auto c) QVX_INLINE { single(row + 1 + c, bottom + row); });
      });
    else
      unroll<N - 1>([&](auto c) QVX_INLINE {
        for (i64 i = end; i < std::min(to, bottom + c + 1); i++) single(c + 1, i);
      });
  } else {
    if (from < to) whole(from, to);
  }
}

// y(i) += a * t
template <class T, class Target>
QVX_INLINE inline void add_element(const T& a, const T& t, Target y, i64 i) {
  if constexpr (is_complex<T>)
    y.template store<1>(i, y.template load<1>(i) + split_factor<T>(t) * load<1>(&a));
  else
    y[i] += a * t;
}

// y += A(from..to, j..j+N) * t
template <int N, class T, class Matrix, class Target>
QVX_INLINE inline void add_group(const Matrix& a, i64 j, i64 from, i64 to, const T (&t)[N],
                                 Target y, bool ascending = true) {
  for_row_range<N>(
      a, j, from, to,
      [&](i64 first, i64 end)
          QVX_INLINE { add_columns(group<N>(a, j, first, end, ascending), t, y.from(first)); },
      [&](int c, i64 i) QVX_INLINE { add_element(a.column(j + c)[i], t[c], y, i); });
}

// s = A(from..to, j..j+N)' * x, conjugated or not
template <int N, class T, class Matrix, class Source>
QVX_INLINE inline void dot_group(const Matrix& a, i64 j, i64 from, i64 to, Source x, bool conjugate,
                                 T (&s)[N], bool ascending = true) {
  if (!is_band<Matrix> && from >= to) return void(std::fill(s, s + N, T(0)));
  dot_sum<T> sums[N] = {};
  for_row_range<N>(
      a, j, from, to,
      [&](i64 first, i64 end)
          QVX_INLINE { dot_columns(group<N>(a, j, first, end, ascending), x.from(first), sums); },
      [&](int c, i64 i) QVX_INLINE {
        sums[c].add(load<1>(a.column(j + c) + i), multiplicand<T>(x.template load<1>(i)));
      });
  finish(sums, conjugate, s);
}

// Both of these.
template <int N, class T, class Matrix, class Target, class Source>
QVX_INLINE inline void add_dot_group(const Matrix& a, i64 j, i64 from, i64 to, const T (&t)[N],
                                     Target y, Source x, bool conjugate, T (&s)[N]) {
  if (!is_band<Matrix> && from >= to) return void(std::fill(s, s + N, T(0)));
  dot_sum<T> sums[N] = {};
  for_row_range<N>(
      a, j, from, to,
      [&](i64 first, i64 end) QVX_INLINE {
        add_dot_columns(group<N>(a, j, first, end), t, y.from(first), x.from(first), sums);
      },
      [&](int c, i64 i) QVX_INLINE {
        const auto element = a.column(j + c) + i;
        sums[c].add(load<1>(element), multiplicand<T>(x.template load<1>(i)));
        add_element(*element, t[c], y, i);
      });
  finish(sums, conjugate, s);
}

// A panel of a factorisation: the k columns of a triangle that reach all rows, the last of an upper
// or the first of a lower one.
struct panel {
  i64 first, end;

  panel(bool upper, i64 n, i64 k) : first(upper ? n - k : 0), end(upper ? n : k) {}
};

// Calls work<N>(j) for a triangle's columns from `first` on, `end` excluded, `Together` at once.
// What is left over are the shortest columns: one at a time, or all in a smaller group.
template <int Together = 4, bool SmallerGroups = false, class Work>
QVX_INLINE inline void for_groups(bool upper, bool ascending, i64 first, i64 end, Work&& work) {
  const i64 rest = (end - first) % Together;
  const i64 from = upper ? first + rest : first, to = upper ? end : end - rest;  // whole groups
  for (const bool whole : {upper != ascending, upper == ascending})
    if (whole)
      for (i64 k = 0; k < to - from; k += Together)
        work.template operator()<Together>(ascending ? from + k : to - Together - k);
    else if constexpr (SmallerGroups)
      unroll<Together - 1>([&](auto n) QVX_INLINE {
        if (rest == n + 1) work.template operator()<n + 1>(upper ? first : to);
      });
    else
      for (i64 k = 0; k < rest; k++)
        work.template operator()<1>((upper ? first : to) + (ascending ? k : rest - 1 - k));
}

}  // namespace qvx::level2
