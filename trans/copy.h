// Copies and transpositions from one place to another.
#pragma once

#include <utility>

#include "common/letters.h"
#include "trans/fill.h"

namespace qvx::trans {

// A copy may write an element twice. The last squares of the rest lie over those before them.
template <class T, class Term>
QVX_INLINE inline void copy_blocks(i64 rows, i64 columns, lines<T> result, Term term) {
  constexpr int side = block<T>, size = width<T>;
  if (size == 1 || rows < size || columns < size)
    return fill_blocks<(size == 1 ? side : 1)>(rows, columns, result, term);
  const auto copy_square = [&](i64 i, i64 j) QVX_INLINE {
    fill_first<size, size>(result.sub(i, j), term.sub(i, j));
  };
  const auto copy_squares = [&](i64 top, i64 bottom, i64 left) QVX_INLINE {
    for (i64 i = top; i < bottom; i += size) {
      const i64 row = std::min(i, bottom - size);
      for (i64 j = left; j < columns - size; j += size) copy_square(row, j);
      copy_square(row, columns - size);
    }
  };
  i64 whole_rows = 0;
  if (rows >= side && columns >= side) {
    whole_rows = rows / side * side;
    const i64 whole_columns = columns / side * side;
    fill_whole_blocks<side>(whole_rows, whole_columns, result, term);
    if (whole_columns < columns) copy_squares(0, whole_rows, whole_columns);
  }
  copy_squares(whole_rows, rows, 0);
}

// The same along the lines.
template <class T, class Term>
QVX_INLINE inline void copy_lines(i64 rows, i64 columns, lines<T> result, Term term) {
  constexpr int size = width<T>;
  if (columns < size) return fill_lines(rows, columns, result, term);
  for (i64 i = 0; i < rows; i++) {
    const auto to = result.sub(i, 0);
    const auto from = term.sub(i, 0);
    const auto copy_pack = [&](i64 j)
                               QVX_INLINE { fill_first<1, size>(to.sub(0, j), from.sub(0, j)); };
    i64 j = 0;
    for (; j < columns - 4 * size; j += 4 * size)
      unroll<4>([&](auto k) QVX_INLINE { copy_pack(j + k * size); });
    for (; j < columns - size; j += size) copy_pack(j);
    copy_pack(columns - size);
  }
}

// to(i, j) := change(from(i, j))
template <class T, class Change>
void copy(i64 rows, i64 columns, matrix_view<const T> from, matrix_view<T> to,
          const Change& change) {
  using any = std::ptrdiff_t;
  constexpr unit_stride one;
  if (to.column != 1 && to.row == 1) {
    std::swap(rows, columns);
    from = from.transposed(), to = to.transposed();
  }
  const lines<T> result{to.data, to.row, one};
  if (to.column == 1 && from.column == 1) {
    // Lines without gaps between them are one.
    if (from.row == columns && to.row == columns) columns *= std::exchange(rows, 1);
    return copy_lines(rows, columns, result,
                      term<T, any, unit_stride, Change>{{from.data, from.row, one}, change});
  }
  if (to.column == 1 && from.row == 1)
    copy_blocks(rows, columns, result,
                term<T, unit_stride, any, Change>{{from.data, one, from.column}, change});
  else
    fill_blocks<1>(rows, columns, strided_matrix<T, any, any>{to.data, to.row, to.column},
                   term<T, any, any, Change>{{from.data, from.row, from.column}, change});
}

// What a letter asks for: N for nothing, T for the transpose, R for the conjugate, C for both.
class operation {
 public:
  explicit operation(char letter) : letter_(upper(letter)) {}

  bool is_known() const { return transposes() || letter_ == 'N' || letter_ == 'R'; }
  bool transposes() const { return letter_ == 'T' || letter_ == 'C'; }
  bool conjugates() const { return letter_ == 'R' || letter_ == 'C'; }

  // Calls work(change) with what happens to the elements. Transpositions with a factor of one only
  // move them.
  template <class T, class Work>
  void with_change(T alpha, Work&& work) const {
    if (transposes() && alpha == T(1))
      work(conjugation<T>(conjugates()));
    else
      work(scaling<T>(alpha, conjugates()));
  }

 private:
  char letter_;
};

inline bool is_ordering(char letter) {
  return upper(letter) == 'R' || upper(letter) == 'C';
}

}  // namespace qvx::trans
