// Sparse matrices stored by rows (CSR), and the parts of their rows.
#pragma once

#include <algorithm>

#include "common/cache.h"
#include "common/integers.h"
#include "common/unroll.h"
#include "spblas/entries.h"
#include "spblas/pack.h"

namespace qvx::spblas {

// Rows are numbered as the stored columns are, from `base` on. Vectors are handed on moved back by
// it, so that one number finds a row, its column and its element.
//
// Positions count from the first row's, whatever that is; the arrays are moved once, so that
// positions index them as they are. A row that ends before it begins is empty.
//
// A call by value copies them as packs, which wait for the numbers that have only just been stored:
// longer than a small product takes. So the loops of products are inlined or take a reference.
template <class T, class I>
class csr_rows {
 public:
  csr_rows(const T* values, const I* columns, const I* row_begin, const I* row_end, i64 base)
      : values(values - row_begin[0]),
        columns(columns - row_begin[0]),
        base(base),
        row_begin_(row_begin - base),
        row_end_(row_end - base) {}

  i64 begin(i64 row) const { return row_begin_[row]; }
  i64 end(i64 row) const { return row_end_[row]; }
  // Whether each row begins where the last one ends.
  bool rows_adjoin() const { return row_end_ == row_begin_ + 1; }

  // How many lines of the cache `count` of the rows from `first` on, `end` excluded, take on
  // average, with what lies between them; 0 if a cache holds them all, or if few of the lines would
  // be theirs. Wherever rows lie, this is no more than a guess for fetch_ahead.
  i64 lines_from_memory(i64 first, i64 end, int count = 1) const {
    constexpr i64 cached = last_cache / 2 / i64(sizeof(T) + sizeof(I));
    if (this->end(end - 1) - begin(first) <= cached) return 0;
    return average_lines(row_begin_ + first, row_end_ + first, end - first, count);
  }
  i64 lines_of(i64 row) const { return lines(end(row) - begin(row)); }

  // Asks for so many lines some rows ahead, if these lie in order. The processor sees by itself
  // what comes, but late: products with a large matrix are up to 1.4 times faster this way. A
  // number that varies with the rows misleads it, which takes as long as a short row's products.
  QVX_INLINE void fetch_ahead(i64 row, i64 lines) const {
    for (i64 k = begin(row) + ahead; lines > 0; lines--, k += line) {
      _mm_prefetch(reinterpret_cast<const char*>(columns + k), _MM_HINT_T0);
      _mm_prefetch(reinterpret_cast<const char*>(values + k), _MM_HINT_T0);
    }
  }

  const T* values;
  const I* columns;
  i64 base;

 private:
  static constexpr i64 line = 64 / std::max(sizeof(T), sizeof(I)), ahead = 256;  // entries

  // Long rows the processor sees in time.
  static i64 lines(i64 entries) { return entries > ahead ? 0 : (entries + line - 1) / line; }

  [[gnu::noinline, gnu::cold]] static i64 average_lines(const I* begin, const I* end, i64 rows,
                                                        int count) {
    const i64 entries = i64(end[rows - 1]) - begin[0];
    const i64 step = rows / 16 | 1;  // odd, so that it meets both of two kinds that take turns
    i64 own = 0;  // entries in the lines that the rows touch, of which a few tell
    for (i64 row = 0; row < rows; row += step)
      if (begin[row] < end[row]) own += step * (i64(end[row]) - begin[row] + line - 1);
    return entries > 4 * own ? 0 : lines(entries * count / rows);
  }

  const I* row_begin_;
  const I* row_end_;
};

// All bits of a pack's elements that lie in a triangle.
template <diagonals Triangle, class T, class I>
__m128i mask_of(const I* columns, i64 row) {
  constexpr bool lower = Triangle.has(-1);
  static_assert(lower != Triangle.has(1));
  const auto compare = [&](__m128i column) {
    const I limit = I(row + (lower ? Triangle.last + 1 : Triangle.first - 1));
    const __m128i l = sizeof(I) == 8 ? _mm_set1_epi64x(limit) : _mm_set1_epi32(int(limit));
    const __m128i low = lower ? column : l, high = lower ? l : column;
    return sizeof(I) == 8 ? _mm_cmpgt_epi64(high, low) : _mm_cmpgt_epi32(high, low);
  };
  const auto load_columns = [&](int i) {
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(columns + i));
  };
  if constexpr (sizeof(T) == sizeof(I))
    return compare(load_columns(0));
  else if constexpr (sizeof(T) > sizeof(I))
    return _mm_cvtepi32_epi64(compare(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(columns))));
  else
    return _mm_castps_si128(_mm_shuffle_ps(_mm_castsi128_ps(compare(load_columns(0))),
                                           _mm_castsi128_ps(compare(load_columns(2))), 0x88));
}

}  // namespace qvx::spblas
