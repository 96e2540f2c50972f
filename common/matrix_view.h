// Matrices of any two strides, conjugated or not.
#pragma once

#include <cstddef>
#include <type_traits>

#include "common/integers.h"
#include "common/letters.h"
#include "qvx/complex.h"

namespace qvx {

// The stride of neighbours, known to the compiler.
using unit_stride = std::integral_constant<std::ptrdiff_t, 1>;

template <class T>
struct matrix_view {
  T* data;
  std::ptrdiff_t row, column;  // elements from one row, one column to the next
  bool conjugate = false;      // for operands; results are never conjugated

  T* at(i64 i, i64 j) const { return data + i * row + j * column; }
  std::remove_const_t<T> operator()(i64 i, i64 j) const {
    const auto value = *at(i, j);
    return conjugate ? conj(value) : value;
  }

  matrix_view sub(i64 i, i64 j) const { return {at(i, j), row, column, conjugate}; }
  matrix_view transposed() const { return {data, column, row, conjugate}; }
  matrix_view conjugated() const { return {data, row, column, !conjugate}; }

  operator matrix_view<const T>() const requires(!std::is_const_v<T>) {
    return {data, row, column, conjugate};
  }
};

// op(X) of a column-major X by its letter: N as stored, T transposed, any other conjugated too.
template <class T>
matrix_view<T> operation(const char* letter, T* data, i64 ld) {
  if (is_letter(letter, 'N')) return {data, 1, ld};
  return {data, ld, 1, is_complex<std::remove_const_t<T>> && !is_letter(letter, 'T')};
}

}  // namespace qvx
