// Sparse matrices stored by rows (CSR), and the columns of a row that count.
#pragma once

#include <cstdint>
#include <limits>
#include <type_traits>

#include "spblas/names.h"
#include "spblas/pack.h"

namespace qvx::spblas {

// Columns count from `base`, positions from the first row's, whatever that is. A row that ends
// before it begins is empty.
template <class T, class I>
struct csr_rows {
  const T* values;
  const I* columns;
  const I* row_begin;
  const I* row_end;
  std::int64_t base;

  std::int64_t begin(std::int64_t row) const { return std::int64_t(row_begin[row]) - row_begin[0]; }
  std::int64_t end(std::int64_t row) const { return std::int64_t(row_end[row]) - row_begin[0]; }
};

// `count` columns from `first` on. One subtraction and one comparison decide.
template <class I>
struct column_range {
  using U = std::make_unsigned_t<I>;
  static constexpr U unbounded = U(1) << (8 * sizeof(I) - 1);
  U first, count;

  bool has(I column) const { return U(column) - first < count; }
};

// Which stored entries of each row count.
template <class I>
struct selection {
  using U = std::make_unsigned_t<I>;
  column_range<I> of_first_row;
  U first_step, count_step;

  // Those that the letters name. The diagonal is left out where it isn't read or, in a matrix that
  // is mirrored, isn't mirrored.
  static constexpr selection named(letters name) {
    const U base = U(name.first_index());
    const U strict = name.diagonal != 'n' || name.mirrors();
    if (name.kind == 'g') return {{0, column_range<I>::unbounded}, 0, 0};
    if (name.kind == 'd') return {{base, 1}, 1, 0};
    if (name.lower()) return {{0, base + 1 - strict}, 0, 1};
    return {{base + strict, column_range<I>::unbounded}, 1, 0};
  }

  column_range<I> operator[](std::int64_t row) const {
    return {of_first_row.first + U(row) * first_step, of_first_row.count + U(row) * count_step};
  }
};

// All bits of a pack's elements whose columns lie in the range.
template <class T, class I>
__m128i inside(column_range<I> range, const I* columns) {
  // The processor compares signed numbers only, so the top bit changes its sense.
  const auto lanes = [&](__m128i column) {
    constexpr auto top = column_range<I>::unbounded;
    if constexpr (sizeof(I) == 8)
      return _mm_cmpgt_epi64(
          _mm_set1_epi64x(std::int64_t(range.count ^ top)),
          _mm_sub_epi64(column, _mm_set1_epi64x(std::int64_t(range.first ^ top))));
    else
      return _mm_cmpgt_epi32(_mm_set1_epi32(int(range.count ^ top)),
                             _mm_sub_epi32(column, _mm_set1_epi32(int(range.first ^ top))));
  };
  const auto load_columns = [&](int i) {
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(columns + i));
  };
  if constexpr (sizeof(T) == sizeof(I))
    return lanes(load_columns(0));
  else if constexpr (sizeof(T) > sizeof(I))
    return _mm_cvtepi32_epi64(lanes(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(columns))));
  else
    return _mm_castps_si128(_mm_shuffle_ps(_mm_castsi128_ps(lanes(load_columns(0))),
                                           _mm_castsi128_ps(lanes(load_columns(2))), 0x88));
}

}  // namespace qvx::spblas
