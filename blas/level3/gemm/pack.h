// Operands in the order in which the register tile reads them.
#pragma once

#include <algorithm>

#include "tile.h"
#include "view.h"

namespace qvx::gemm {

// `rows` rows of alpha*A as panels, `gap` vectors from one panel to the next. Rows that the last
// panel lacks are zero.
template <class T>
void pack_panels(const operand<T>& a, std::int64_t rows, std::int64_t depth, T alpha,
                 vector<T>* panels, std::ptrdiff_t gap) {
  constexpr int height = tile<T>::height;
  for (std::int64_t i = 0; i < rows; i += height, panels += gap) {
    T* out = reinterpret_cast<T*>(panels);
    for (std::int64_t l = 0; l < depth; l++)
      for (int r = 0; r < height; r++) *out++ = i + r < rows ? alpha * a(i + r, l) : T(0);
  }
}

// One step of a strip: the numbers of up to tile<T>::columns columns, each filling a vector.
template <class T>
QVX_INLINE void set_strip_element(vector<T>* step, int column, T value) {
  if constexpr (is_complex<T>) {
    step[2 * column] = vector<T>{} + value.re;
    step[2 * column + 1] = vector<T>{} + value.im;
  } else {
    step[column] = vector<T>{} + value;
  }
}

// Up to tile<T>::columns columns of B as a strip. Columns that it lacks are zero.
template <class T>
void pack_strip(const operand<T>& b, std::int64_t depth, std::int64_t columns, vector<T>* strip) {
  for (std::int64_t l = 0; l < depth; l++, strip += tile<T>::numbers)
    for (int j = 0; j < tile<T>::columns; j++)
      set_strip_element(strip, j, j < columns ? b(l, j) : T(0));
}

}  // namespace qvx::gemm
