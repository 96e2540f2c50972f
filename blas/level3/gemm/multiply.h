// The multiply as the other level-3 routines call it: C += alpha*A*B on views.
//
//   gemm::workspace work("DSYRK");            // one for each call of an exported routine
//   gemm::scale(gemm::shape::lower, n, n, beta, c);
//   gemm::multiply(gemm::shape::lower, n, n, k, alpha, a, a.transposed(), c, work);
//
// - a and b are views (`operation(&trans, data, ld)`, `.sub`, `.transposed`, ...) with any strides,
//   negative ones too, or symmetric operands: `operand<T>(view, shape::lower, hermitian)`.
// - c is a view with any strides that isn't conjugated. It is fastest where its rows or its columns
//   are contiguous. With a triangular shape nothing outside the triangle is read or written.
// - c must not overlap a or b. Sizes below 1 are allowed and do nothing.
// - Zero factors aren't skipped: a zero alpha gives 0*A*B, so test it first where that matters.
//
// Each element of C gets, for one block of the depth after the other, the sum of (alpha*a)*b in
// ascending order. The blocks depend on k and T alone: an element's bits don't change with the size
// or the cut of C, with a refused allocation, with addresses or with the strides of a and b.
//
// A routine with an inner kernel of its own (a triangle's corner) takes what it needs from
// packing.h and tile.h.
#pragma once

#include <cstddef>
#include <string>

#include "blas/level3/gemm/operand.h"
#include "blas/level3/gemm/scale.h"
#include "common/memory.h"
#include "common/scalar.h"

namespace qvx::gemm {

// Work memory of one call. It is asked for when a product first gains from it and kept for the next
// ones. When it is refused, the core warns in the name of `routine` and the products go on in
// smaller pieces.
class workspace {
 public:
  static constexpr i64 bytes = 480 << 10;

  explicit workspace(const char* routine) : routine_(routine) {}

  // The memory, or null.
  void* get() {
    if (!asked_) {
      asked_ = true;
      memory_ = buffer<std::byte>(bytes);
      qvx_serv_check_ptr_and_warn(memory_.get(), routine_,
                                  std::int32_t(std::char_traits<char>::length(routine_)));
    }
    return memory_.get();
  }

 private:
  const char* routine_;
  bool asked_ = false;
  buffer<std::byte> memory_;
};

template <class T>
void multiply(shape part, i64 m, i64 n, i64 k, const std::type_identity_t<scalar<T>>& alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace& work);

// C := alpha*A*B + beta*C as the entries compute it. C's columns are contiguous. A zero alpha
// leaves A and B alone.
//
// For a depth up to 10 an element's bits differ from those that `multiply` gives. They also differ
// between an alpha of one, where C is the first term of the sum, and any other. `apart` makes that
// alpha no exception: the products are summed without C, so they can be used for their mirror
// image.
template <class T>
void multiply_and_add(i64 m, i64 n, i64 k, const std::type_identity_t<scalar<T>>& alpha,
                      const matrix_view<const T>& a, const matrix_view<const T>& b, T beta,
                      const matrix_view<T>& c, bool apart = false);

#define QVX_MULTIPLY(keyword, T)                                                                 \
  keyword template void multiply(shape, i64, i64, i64, const scalar<T>&, operand<T>, operand<T>, \
                                 matrix_view<T>, workspace&);
#define QVX_MULTIPLY_AND_ADD(keyword, T)                                                           \
  keyword template void multiply_and_add(i64, i64, i64, const scalar<T>&,                          \
                                         const matrix_view<const T>&, const matrix_view<const T>&, \
                                         T, const matrix_view<T>&, bool);
#define QVX_ALL_TYPES(instance, keyword)                                       \
  instance(keyword, float) instance(keyword, double) instance(keyword, cfloat) \
      instance(keyword, cdouble)
QVX_ALL_TYPES(QVX_MULTIPLY, extern)
QVX_ALL_TYPES(QVX_MULTIPLY_AND_ADD, extern)

}  // namespace qvx::gemm
