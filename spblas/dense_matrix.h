// Dense matrices beside sparse ones, and how their columns are taken.
#pragma once

#include "common/unroll.h"
#include "spblas/pack.h"

namespace qvx::spblas {

// A dense matrix beside a sparse one, its rows numbered from the same base. `Count` neighbouring
// elements of a row are taken at once.
template <class T, bool RowsContiguous>
struct dense_matrix {
  T* cells;
  std::int64_t ld;

  dense_matrix(T* first, std::int64_t ld, std::int64_t base) : cells(first), ld(ld) {
    cells = at(-base, 0);
  }

  T* at(std::int64_t row, std::int64_t column) const {
    return RowsContiguous ? cells + row * ld + column : cells + row + column * ld;
  }

  dense_matrix from(std::int64_t column) const { return {at(0, column), ld, 0}; }

  template <int Count>
  pack<T> load(std::int64_t row, std::int64_t column) const {
    if constexpr (RowsContiguous)
      return qvx::load<Count>(at(row, column));
    else
      return qvx::gather<Count>([&](int k) { return at(row, column + k); });
  }

  template <int Count>
  void store(std::int64_t row, std::int64_t column, pack<T> v) const {
    if constexpr (RowsContiguous)
      qvx::store<Count>(at(row, column), v);
    else
      unroll<Count>([&](auto i) QVX_INLINE {
        qvx::store<1>(at(row, column + i), v);
        v = pack<T>(_mm_bsrli_si128(__m128i(v), sizeof(T)));
      });
  }
};

// body(constant<size>, column) for each block of `count` columns: of `Size` as long as there are as
// many, then ever smaller ones.
template <int Size, class Body>
QVX_INLINE inline void in_blocks(std::int64_t count, const Body& body, std::int64_t column = 0) {
  for (; column + Size <= count; column += Size) body(constant<Size>{}, column);
  constexpr int smaller = Size > 4 ? Size / 2 : Size - 1;
  if constexpr (smaller > 0) in_blocks<smaller>(count, body, column);
}

}  // namespace qvx::spblas
