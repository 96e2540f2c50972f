// Recurrences down the rows of a matrix. A column waits for its own last result in each row, so
// several columns go along side by side, in the places of packs. Each gets the bits that it would
// get alone.
#pragma once

#include "common/side_by_side.h"

namespace qvx::lapack {

// A row of the columns at hand. A column that goes alone has one pack for it.
template <int Packs, class T>
struct row {
  static constexpr int packs = Packs == alone ? 1 : Packs;
  pack<T> part[packs] = {};

  QVX_INLINE row& operator+=(const row& other) {
    unroll<packs>([&](auto v) QVX_INLINE { part[v] += other.part[v]; });
    return *this;
  }
  QVX_INLINE row& operator-=(const row& other) {
    unroll<packs>([&](auto v) QVX_INLINE { part[v] -= other.part[v]; });
    return *this;
  }
  friend QVX_INLINE row operator+(row a, const row& b) { return a += b; }
  friend QVX_INLINE row operator-(row a, const row& b) { return a -= b; }
  // By a factor<T>, or a pack that holds a real factor.
  template <class Factor>
  friend QVX_INLINE row operator*(const Factor& f, row x) {
    unroll<packs>([&](auto v) QVX_INLINE { x.part[v] = f * x.part[v]; });
    return x;
  }
};

// step(i, x) finds row i in x and leaves there what belongs `Behind` rows before it.
template <int Behind, int Packs, class T, class Step>
struct recurrence {
  side_by_side<Packs, T> columns;
  Step step;

  template <int Rows>
  QVX_INLINE void take(i64 first) const {
    row<Packs, T> x[Rows];
    columns.template read<Rows>(
        first, [&](int i, int v, pack<T> part) QVX_INLINE { x[i].part[v] = part; });
    constexpr int packs = row<Packs, T>::packs;
    pack<T> results[Rows][packs];
    unroll<Rows>([&](auto i) QVX_INLINE {
      step(first + i, x[i]);
      unroll<packs>([&](auto v) QVX_INLINE { results[i][v] = x[i].part[v]; });
    });
    columns.template write<Rows>(first - Behind, results);
  }
};

template <int Behind = 0, int Packs, class T, class Step>
QVX_INLINE inline auto make_recurrence(const side_by_side<Packs, T>& columns, Step step) {
  return recurrence<Behind, Packs, T, Step>{columns, step};
}

// Takes the rows from `first` on, `end` excluded. Recurrences that don't meet can run side by side,
// which hides half of their waiting.
template <int Behind, int Packs, class T, class Step, class... Others>
QVX_INLINE inline void run(i64 first, i64 end, const recurrence<Behind, Packs, T, Step>& one,
                           const Others&... others) {
  constexpr int together = width<T>;
  i64 i = first;
  for (; i <= end - together; i += together) {
    one.template take<together>(i);
    (others.template take<together>(i), ...);
  }
  if constexpr (together > 1)
    for (; i < end; i++) {
      one.template take<1>(i);
      (others.template take<1>(i), ...);
    }
}

// A single row.
template <int Packs, class T>
QVX_INLINE inline row<Packs, T> read_row(const side_by_side<Packs, T>& columns, i64 i) {
  row<Packs, T> x;
  columns.template read<1>(i, [&](int, int v, pack<T> part) QVX_INLINE { x.part[v] = part; });
  return x;
}
template <int Packs, class T>
QVX_INLINE inline void write_row(const side_by_side<Packs, T>& columns, i64 i,
                                 const row<Packs, T>& x) {
  pack<T> parts[1][x.packs];
  std::copy_n(x.part, x.packs, parts[0]);
  columns.template write<1>(i, parts);
}

// The rows from one on, downwards (1) or upwards (-1), as rows 0, 1, ...
template <int Direction, int Packs, class T>
QVX_INLINE inline auto rows_from(T* row, i64 ld, i64 columns) {
  return side_by_side<Packs, T>({row, Direction, ld}, columns);
}

// The entries of a diagonal, from the first one (1) or from the last one (-1), with zeros around
// them.
template <int Direction, class T>
struct diagonal {
  const T* entries;
  i64 length;
  bool conjugate = false;

  T operator[](i64 i) const {
    if (i < 0 || i >= length) return T(0);
    const T entry = entries[Direction > 0 ? i : length - 1 - i];
    return conjugate ? conj(entry) : entry;
  }
  factor<T> operator()(i64 i) const { return factor<T>((*this)[i]); }
};

// Calls use(packs, first column, columns left) with up to `Most` packs at a time.
template <int Most, class T, class Use>
QVX_INLINE inline void each_columns(T* b, i64 ld, i64 columns, Use&& use) {
  if (columns == 1) return use(constant<alone>{}, b, columns);
  each_few_packs<Most, T>(
      columns, [&](auto packs, i64 j) QVX_INLINE { use(packs, b + j * ld, columns - j); });
}

// As many as the registers have room for, where a recurrence runs alone.
template <class T>
inline constexpr int most_packs = sizeof(T) == 4 ? 2 : 3;

}  // namespace qvx::lapack
