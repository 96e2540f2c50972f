// The multiply as the other level-3 routines call it: C += alpha*A*B on views.
//
//   gemm::workspace work("DSYRK");            // one for each call of an exported routine
//   gemm::scale(gemm::shape::lower, n, n, beta, c);
//   gemm::multiply(gemm::shape::lower, n, n, k, alpha, a, a.transposed(), c, work);
//
// - a and b are views (`operation(&trans, data, ld)`, `.sub`, `.transposed`, `.reversed`, ...) with
//   any strides, negative ones too, or symmetric operands: `operand<T>(view, shape::lower,
//   hermitian)`.
// - c is a view with any strides that isn't conjugated. It is fastest where its rows or its columns
//   are contiguous. With a triangular shape nothing outside the triangle is read or written.
// - c must not overlap a or b. Sizes below 1 are allowed and do nothing.
// - Zero factors aren't skipped: a zero alpha gives 0*A*B, so test it first where that matters. One
//   and minus one are no factors: they leave infinities alone.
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

#include "qvx/memory.h"
#include "scale.h"
#include "view.h"

namespace qvx::gemm {

// Work memory of one call. It is asked for when a product first gains from it and kept for the next
// ones. When it is refused, the core warns in the name of `routine` and the products go on in
// smaller pieces.
class workspace {
 public:
  static constexpr std::int64_t bytes = 480 << 10;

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
void multiply(shape part, std::int64_t m, std::int64_t n, std::int64_t k, T alpha,
              std::type_identity_t<operand<T>> a, std::type_identity_t<operand<T>> b,
              matrix_view<T> c, workspace& work);

extern template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, float,
                              operand<float>, operand<float>, matrix_view<float>, workspace&);
extern template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, double,
                              operand<double>, operand<double>, matrix_view<double>, workspace&);
extern template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, cfloat,
                              operand<cfloat>, operand<cfloat>, matrix_view<cfloat>, workspace&);
extern template void multiply(shape, std::int64_t, std::int64_t, std::int64_t, cdouble,
                              operand<cdouble>, operand<cdouble>, matrix_view<cdouble>, workspace&);

}  // namespace qvx::gemm
