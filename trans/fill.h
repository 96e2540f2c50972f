// The loops behind copies, transpositions and sums of matrices. A result is the sum of one or more
// terms, each a matrix whose elements change on the way.
#pragma once

#include <algorithm>
#include <type_traits>

#include "common/cache.h"
#include "common/matrix_view.h"
#include "common/pack.h"

namespace qvx::trans {

// The elements along 64 bytes.
template <class T>
inline constexpr int block = 64 / sizeof(T);

// Larger matrices lie in memory or in a distant cache. It pays to ask for their blocks ahead then,
// for the processor doesn't foresee such short runs.
template <class T>
bool is_distant(i64 elements) {
  return elements * i64(sizeof(T)) > own_cache;
}
template <class T>
QVX_INLINE inline void prefetch_block(const T* first, std::ptrdiff_t line) {
  for (int k = 0; k < block<T>; k++)
    _mm_prefetch(reinterpret_cast<const char*>(first + k * line), _MM_HINT_T0);
}

// A matrix whose strides are unit_stride or any number.
template <class T, class Row, class Column>
struct strided_matrix {
  T* data;
  Row row;
  Column column;

  QVX_INLINE T* at(i64 i, i64 j) const { return data + i * row + j * column; }
  QVX_INLINE strided_matrix sub(i64 i, i64 j) const { return {at(i, j), row, column}; }
};

// A matrix by lines: its elements are neighbours along the rows.
template <class T>
using lines = strided_matrix<T, std::ptrdiff_t, unit_stride>;

// Some rows of a result, a pack each.
template <class T, int Rows>
struct packs {
  pack<T> row[Rows];

  QVX_INLINE friend packs operator+(const packs& a, const packs& b) {
    packs sum;
    unroll<Rows>([&](auto k) QVX_INLINE { sum.row[k] = a.row[k] + b.row[k]; });
    return sum;
  }
};

// Conjugates packs where that is wanted. Real ones are only moved.
template <class T>
struct conjugation {
  explicit conjugation(bool) {}
  pack<T> operator()(pack<T> x) const { return x; }
};
template <class R>
struct conjugation<complex<R>> : sign_change<complex<R>> {
  using sign_change<complex<R>>::sign_change;
};

template <class T, class Row, class Column, class Change>
struct term {
  strided_matrix<const T, Row, Column> x;
  Change change;

  QVX_INLINE term sub(i64 i, i64 j) const { return {x.sub(i, j), change}; }

  // Asks for the first block.
  QVX_INLINE void prefetch() const {
    if constexpr (std::is_same_v<Row, unit_stride>)
      prefetch_block(x.data, x.column);
    else
      prefetch_block(x.data, x.row);
  }

  // The first elements. Where they are neighbours down the columns, a square is read that way and
  // turned in registers.
  template <int Rows, int Columns>
  QVX_INLINE packs<T, Rows> load() const {
    constexpr bool across = std::is_same_v<Row, unit_stride>;
    static_assert(!across || Rows == Columns);
    packs<T, Rows> s;
    unroll<Rows>([&](auto k) QVX_INLINE {
      s.row[k] = change(qvx::load<Columns>(across ? x.at(0, k) : x.at(k, 0)));
    });
    if constexpr (across && Rows > 1) {
      // Otherwise the compiler loads each half of a pack on its own. With the array in the asm it
      // would store it.
      if constexpr (Rows == 2) {
        pack<T> first = s.row[0], second = s.row[1];
        asm("" : "+x"(first), "+x"(second));
        s = {{first, second}};
      }
      transpose<T>(s.row);
    }
    return s;
  }
};

template <int Rows, int Columns, class T, class Row, class Column, class... Term>
QVX_INLINE inline void fill_first(strided_matrix<T, Row, Column> result, Term... terms) {
  const auto sum = (terms.template load<Rows, Columns>() + ...);
  unroll<Rows>([&](auto k) QVX_INLINE { store<Columns>(result.at(k, 0), sum.row[k]); });
}

// Takes whole blocks of Side x Side. They follow each other along the rows, in stretches whose
// lines across stay in the cache. The loops inside a block aren't unrolled any further, or they
// would need more addresses than there are registers. ask_ahead(i, j) is for a block four later.
template <int Side, class T, class Row, class Column, class AskAhead, class... Term>
QVX_INLINE inline void fill_each_block(i64 rows, i64 columns, strided_matrix<T, Row, Column> result,
                                       AskAhead ask_ahead, Term... terms) {
  constexpr int size = std::min(Side, width<T>);
  constexpr i64 stretch = 256;
  for (i64 first = 0; first < columns; first += stretch)
    for (i64 top = 0; top < rows; top += Side)
      for (i64 left = first; left < std::min(first + stretch, columns); left += Side) {
        ask_ahead(top, left + 4 * Side);
#pragma GCC unroll 1
        for (i64 i = top; i < top + Side; i += size)
#pragma GCC unroll 4
          for (i64 j = left; j < left + Side; j += size)
            fill_first<size, size>(result.sub(i, j), terms.sub(i, j)...);
      }
}

// The terms are asked for only where no cache holds them. Elsewhere that costs time.
template <class T, class Row, class Column, class... Term>
[[gnu::noinline]] void fill_distant_blocks(i64 rows, i64 columns,
                                           strided_matrix<T, Row, Column> result, Term... terms) {
  const bool in_memory = rows * columns * i64(sizeof(T)) > last_cache / 4;
  const auto ask_ahead = [=](i64 i, i64 j) QVX_INLINE {
    prefetch_block(result.at(i, j), result.row);
    if (in_memory) (terms.sub(i, j).prefetch(), ...);
  };
  fill_each_block<block<T>>(rows, columns, result, ask_ahead, terms...);
}

// This is inline, for its arguments would go through memory: small matrices took twice as long.
template <int Side, class T, class Row, class Column, class... Term>
QVX_INLINE inline void fill_whole_blocks(i64 rows, i64 columns,
                                         strided_matrix<T, Row, Column> result, Term... terms) {
  if (Side == block<T> && is_distant<T>(rows * columns))
    fill_distant_blocks(rows, columns, result, terms...);
  else
    fill_each_block<Side>(
        rows, columns, result, [](i64, i64) {}, terms...);
}

// The rest goes by in smaller blocks.
template <int Side, class T, class Row, class Column, class... Term>
QVX_INLINE inline void fill_blocks(i64 rows, i64 columns, strided_matrix<T, Row, Column> result,
                                   Term... terms) {
  const i64 whole_rows = rows / Side * Side, whole_columns = columns / Side * Side;
  fill_whole_blocks<Side>(whole_rows, whole_columns, result, terms...);
  if constexpr (Side > 1) {
    constexpr int smaller = Side > width<T> ? width<T> : 1;
    if (whole_columns < columns)
      fill_blocks<smaller>(whole_rows, columns - whole_columns, result.sub(0, whole_columns),
                           terms.sub(0, whole_columns)...);
    if (whole_rows < rows)
      fill_blocks<smaller>(rows - whole_rows, columns, result.sub(whole_rows, 0),
                           terms.sub(whole_rows, 0)...);
  }
}

// The elements of a line, from the first on or from the last.
template <bool Backwards, class T, class... Term>
QVX_INLINE inline void fill_line(i64 columns, lines<T> result, Term... terms) {
  i64 done = 0;
  const auto fill = [&](auto times, auto count) QVX_INLINE {
    for (; done <= columns - times * count; done += times * count)
      unroll<times>([&](auto k) QVX_INLINE {
        const i64 before = done + k * count;
        const i64 column = Backwards ? columns - count - before : before;
        fill_first<1, count>(result.sub(0, column), terms.sub(0, column)...);
      });
  };
  // The processor mispredicts where long lines of single packs end.
  if (columns >= width<T>) {
    fill(constant<4>{}, constant<width<T>>{});
    fill(constant<1>{}, constant<width<T>>{});
  }
  if constexpr (width<T> != 1) fill(constant<1>{}, constant<1>{});
}

// One line after the other, for terms that all lie along the lines. A result that lies over a term
// and ahead of it is filled backwards.
template <bool Backwards = false, class T, class... Term>
QVX_INLINE inline void fill_lines(i64 rows, i64 columns, lines<T> result, Term... terms) {
  for (i64 i = 0; i < rows; i++) {
    const i64 row = Backwards ? rows - 1 - i : i;
    fill_line<Backwards>(columns, result.sub(row, 0), terms.sub(row, 0)...);
  }
}

}  // namespace qvx::trans
