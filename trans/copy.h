// Copies and transpositions from one place to another.
#pragma once

#include <utility>

#include "common/letters.h"
#include "trans/fill.h"

namespace qvx::trans {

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
  if (to.column == 1 && from.column == 1)
    fill_lines(rows, columns, result,
               term<T, any, unit_stride, Change>{{from.data, from.row, one}, change});
  else if (to.column == 1 && from.row == 1)
    fill_blocks<block<T>>(rows, columns, result,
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
      work(sign_change<T>(conjugates()));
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
