// Triangular systems with many short rows. One loop subtracts the products of several, so the
// processor needn't guess where each row ends, as it would with one after the other.
//
// Products have a loop like this in row_batches.h. There all entries of neighbouring rows count;
// here those of one triangle do, from the first row on or from the last. So here they are listed,
// which would cost products a fifth of their speed.
#pragma once

#include <bit>
#include <cstring>

#include "spblas/rows.h"

namespace qvx::spblas::csr {

// Which of a row's entries lie left of the diagonal and which on it, a bit for each.
struct sides {
  unsigned left, on;
};

// For up to 16 entries, but as many columns are read. Their distances must fit 32 bits.
template <class I>
QVX_INLINE inline sides find_sides(i64 row, const I* columns, i64 length) {
  const auto distances = [&](int k) QVX_INLINE {  // of four from the diagonal
    const auto* const at = reinterpret_cast<const __m128i*>(columns + k);
    __m128i four = _mm_loadu_si128(at);
    if constexpr (sizeof(I) == 8)
      four = __m128i(_mm_shuffle_ps(__m128(four), __m128(_mm_loadu_si128(at + 1)), 0x88));
    return _mm_sub_epi32(four, _mm_set1_epi32(int(row)));
  };
  const __m128i all = _mm_packs_epi16(_mm_packs_epi32(distances(0), distances(4)),
                                      _mm_packs_epi32(distances(8), distances(12)));
  const unsigned stored = ~(~0u << length);
  return {_mm_movemask_epi8(all) & stored,
          _mm_movemask_epi8(_mm_cmpeq_epi8(all, __m128i{})) & stored};
}

// A*x = b. What is left of a right-hand side is divided after each product, since none tells that
// it is the row's last: that costs less than a mispredicted branch. Left to alone(row) are long
// rows and those in another order than left of the diagonal, on it, right of it.
template <bool Lower, class T, class I, class Alone>
[[gnu::noinline]] void solve_batches(const csr_rows<T, I>& given, i64 rows, bool unit, T* x,
                                     const Alone& alone) {
  constexpr int most = 64, longest = 16, way = Lower ? 1 : -1;
  const auto a = given;
  const i64 last = a.end(a.base + rows - 1) - 1;
  // The entries that count: how far each lies from the batch's first, and the number of its row.
  std::uint16_t distances[most * longest];
  std::uint8_t numbers[most * longest];
  T left[most], divisors[most];
  for (i64 row = Lower ? a.base : a.base + rows - 1; rows > 0;) {
    const i64 first = Lower ? a.begin(row) : a.end(row) - 1, limit = std::min<i64>(rows, most);
    i64 number = 0, entries = 0;
    for (; number < limit; number++) {
      const i64 r = row + way * number, begin = a.begin(r), length = a.end(r) - begin;
      if (std::uint64_t(length) > longest || begin + longest > last) break;
      const auto [left_of, on] = find_sides(r, a.columns + begin, length);
      const unsigned next = left_of + 1;  // the bit behind them, if they come first
      if (unit ? (left_of & next) | (on & ~next) : on != next) break;
      const i64 count = std::popcount(left_of), diagonal = begin + count;
      // Always as many, so that nothing depends on a row's length. The next row replaces the
      // excess.
      const __m128i distance = _mm_set1_epi16(short(Lower ? begin - first : first + 1 - a.end(r)));
      auto* const to = reinterpret_cast<__m128i*>(distances + entries);
      _mm_storeu_si128(to, _mm_add_epi16(distance, _mm_setr_epi16(0, 1, 2, 3, 4, 5, 6, 7)));
      _mm_storeu_si128(to + 1,
                       _mm_add_epi16(distance, _mm_setr_epi16(8, 9, 10, 11, 12, 13, 14, 15)));
      std::memset(numbers + entries, int(number), longest);
      if constexpr (Lower)
        entries += count;
      else
        entries += length - std::popcount(left_of | on);
      if (!unit)
        left[number] = x[r], divisors[number] = a.values[diagonal], x[r] /= divisors[number];
    }
    const auto subtract = [&](auto divides) QVX_INLINE {
      T* const solutions = x + row;
#pragma GCC unroll 2
      for (i64 i = 0; i < entries; i++) {
        const i64 k = first + way * i64(distances[i]), n = numbers[i];
        const T product = a.values[k] * x[a.columns[k]];
        if constexpr (divides)
          solutions[way * n] = (left[n] -= product) / divisors[n];
        else
          solutions[way * n] -= product;
      }
    };
    unit ? subtract(constant<false>{}) : subtract(constant<true>{});
    row += way * number, rows -= number;
    if (number < limit) alone(row), row += way, rows--;
  }
}

}  // namespace qvx::spblas::csr
