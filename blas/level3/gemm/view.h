// Matrices as the level-3 routines see them: any two strides, conjugated or not, stored whole or as
// one triangle.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "qvx/complex.h"
#include "qvx/letters.h"

namespace qvx::gemm {

enum class shape { full, lower, upper };  // the triangles include the diagonal

constexpr shape transposed(shape s) {
  return s == shape::lower ? shape::upper : s == shape::upper ? shape::lower : s;
}

template <class T>
struct matrix_view {
  T* data;
  std::ptrdiff_t row, column;  // elements from one row, one column to the next
  bool conjugate = false;      // for operands; results are never conjugated

  T* at(std::int64_t i, std::int64_t j) const { return data + i * row + j * column; }
  std::remove_const_t<T> operator()(std::int64_t i, std::int64_t j) const {
    const auto value = *at(i, j);
    return conjugate ? conj(value) : value;
  }

  matrix_view sub(std::int64_t i, std::int64_t j) const {
    return {at(i, j), row, column, conjugate};
  }
  matrix_view transposed() const { return {data, column, row, conjugate}; }
  matrix_view conjugated() const { return {data, row, column, !conjugate}; }

  operator matrix_view<const T>() const requires(!std::is_const_v<T>) {
    return {data, row, column, conjugate};
  }
};

// op(X) of a column-major X by its letter: N as stored, T transposed, any other conjugated too.
template <class T>
matrix_view<T> operation(const char* letter, T* data, std::int64_t ld) {
  if (is_letter(letter, 'N')) return {data, 1, ld};
  return {data, ld, 1, is_complex<std::remove_const_t<T>> && !is_letter(letter, 'T')};
}

// An operand of the multiply: a matrix stored whole, or a symmetric or Hermitian one of which only
// a triangle is read, and of a Hermitian diagonal only the real parts.
template <class T>
struct operand {
  matrix_view<const T> view;
  shape stored = shape::full;
  bool hermitian = false;
  std::int64_t diagonal = 0;  // element (i, i + diagonal) is on the diagonal

  operand(matrix_view<const T> whole) : view(whole) {}
  operand(matrix_view<T> whole) : view(whole) {}
  operand(matrix_view<const T> from, shape triangle, bool is_hermitian = false)
      : view(from), stored(triangle), hermitian(is_hermitian) {}

  T operator()(std::int64_t i, std::int64_t j) const {
    const std::int64_t below = i + diagonal - j;
    const bool mirrored = stored == shape::lower ? below < 0 : stored == shape::upper && below > 0;
    const T value = mirrored ? view(j - diagonal, i + diagonal) : view(i, j);
    if (!hermitian) return value;
    return below == 0 ? T(real(value)) : mirrored ? conj(value) : value;
  }

  operand sub(std::int64_t i, std::int64_t j) const {
    operand result = *this;
    result.view = view.sub(i, j);
    result.diagonal += i - j;
    return result;
  }
  operand transposed() const {
    operand result = *this;
    result.view = view.transposed();
    result.stored = gemm::transposed(stored);
    result.diagonal = -diagonal;
    return result;
  }
};

}  // namespace qvx::gemm
