// Dense matrices beside sparse ones, and how their columns are taken.
#pragma once

#include <algorithm>

#include "common/integers.h"
#include "common/unroll.h"
#include "spblas/pack.h"

namespace qvx::spblas {

// A dense matrix beside a sparse one, its rows numbered from the same base. `Count` neighbouring
// elements of a row are taken at once.
template <class T, bool RowsContiguous>
struct dense_matrix {
  T* cells;
  i64 ld;

  dense_matrix(T* first, i64 ld, i64 base) : cells(first), ld(ld) { cells = at(-base, 0); }

  T* at(i64 row, i64 column) const {
    return RowsContiguous ? cells + row * ld + column : cells + row + column * ld;
  }

  dense_matrix from(i64 column) const { return {at(0, column), ld, 0}; }

  template <int Count>
  pack<T> load(i64 row, i64 column) const {
    if constexpr (RowsContiguous)
      return qvx::load<Count>(at(row, column));
    else
      return qvx::gather<Count>([&](int k) { return at(row, column + k); });
  }

  template <int Count>
  void store(i64 row, i64 column, pack<T> v) const {
    if constexpr (RowsContiguous)
      qvx::store<Count>(at(row, column), v);
    else
      unroll<Count>([&](auto i) QVX_INLINE {
        qvx::store<1>(at(row, column + i), v);
        v = pack<T>(_mm_bsrli_si128(__m128i(v), sizeof(T)));
      });
  }
};

// Neighbouring columns in packs. Three take a pack of two and one of one.
template <int Columns, class T>
struct column_packs {
  static constexpr int size = std::min(Columns == 3 ? 2 : Columns, width<T>);
  static constexpr int count = (Columns + size - 1) / size;
  static constexpr int length(int i) { return std::min(size, Columns - i * size); }
};

// The elements of a row in `Columns` neighbouring columns, in registers.
template <int Columns, class T>
struct row_tile {
  using packs = column_packs<Columns, T>;
  pack<T> values[packs::count];

  template <class Matrix>
  QVX_INLINE void load(const Matrix& from, i64 row) {
    each([&]<int Count>(auto i)
             QVX_INLINE { values[i] = from.template load<Count>(row, i * packs::size); });
  }
  template <class Matrix>
  QVX_INLINE void store(const Matrix& to, i64 row) const {
    each([&]<int Count>(auto i)
             QVX_INLINE { to.template store<Count>(row, i * packs::size, values[i]); });
  }

  // Grows by f * (a row of the matrix).
  template <class Matrix>
  QVX_INLINE void add_multiple(const factor<std::remove_const_t<T>>& f, const Matrix& of, i64 row) {
    each([&]<int Count>(auto i)
             QVX_INLINE { values[i] += f * of.template load<Count>(row, i * packs::size); });
  }

 private:
  template <class Body>
  QVX_INLINE static void each(const Body& body) {
    unroll<packs::count>([&](auto i) QVX_INLINE { body.template operator()<packs::length(i)>(i); });
  }
};

// body(constant<size>, column) for each block of `count` columns: of `Size` as long as there are as
// many, then ever smaller ones: half as large down to `Least`, from there on of any size.
template <int Size, int Least = 4, class Body>
QVX_INLINE inline void in_blocks(i64 count, const Body& body, i64 column = 0) {
  for (; column + Size <= count; column += Size) body(constant<Size>{}, column);
  constexpr int smaller = Size > Least ? Size / 2 : Size - 1;
  if constexpr (smaller > 0) in_blocks<smaller, Least>(count, body, column);
}

// Calls line(elements, address...) for each contiguous line of a block: `rows` rows, from the
// matrix's first one on, of the columns from `first` on, `end` excluded. The matrices have the same
// layout.
template <bool RowsContiguous, class Line, class... T>
void each_line(i64 base, i64 rows, i64 first, i64 end, Line&& line,
               dense_matrix<T, RowsContiguous>... of) {
  if constexpr (RowsContiguous)
    for (i64 i = base; i < base + rows; i++) line(end - first, of.at(i, first)...);
  else
    for (i64 j = first; j < end; j++) line(rows, of.at(base, j)...);
}

}  // namespace qvx::spblas
