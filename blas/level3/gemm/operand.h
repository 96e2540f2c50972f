// The operands of a multiply: matrices stored whole or as one triangle.
#pragma once

#include "common/matrix_view.h"

namespace qvx::gemm {

enum class shape { full, lower, upper };  // the triangles include the diagonal

constexpr shape transposed(shape s) {
  return s == shape::lower ? shape::upper : s == shape::upper ? shape::lower : s;
}

// An operand of the multiply: a matrix stored whole, or a symmetric or Hermitian one of which only
// a triangle is read, and of a Hermitian diagonal only the real parts.
template <class T>
struct operand {
  matrix_view<const T> view;
  shape stored = shape::full;
  bool hermitian = false;
  i64 diagonal = 0;  // element (i, i + diagonal) is on the diagonal

  operand(matrix_view<const T> whole) : view(whole) {}
  operand(matrix_view<T> whole) : view(whole) {}
  operand(matrix_view<const T> from, shape triangle, bool is_hermitian = false)
      : view(from), stored(triangle), hermitian(is_hermitian) {}

  bool is_whole() const { return stored == shape::full; }

  T operator()(i64 i, i64 j) const {
    const i64 below = i + diagonal - j;
    const bool mirrored = stored == shape::lower ? below < 0 : stored == shape::upper && below > 0;
    const T value = mirrored ? view(j - diagonal, i + diagonal) : view(i, j);
    if (!hermitian) return value;
    return below == 0 ? T(real(value)) : mirrored ? conj(value) : value;
  }

  operand sub(i64 i, i64 j) const {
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
