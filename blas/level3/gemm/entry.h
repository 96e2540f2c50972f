// The multiply as its entries compute it, for their relatives.
#pragma once

#include "view.h"

namespace qvx::gemm {

// C := alpha*A*B + beta*C. C's columns are contiguous.
template <class T>
void multiply_and_add(std::int64_t m, std::int64_t n, std::int64_t k, T alpha,
                      const matrix_view<const T>& a, const matrix_view<const T>& b, T beta,
                      const matrix_view<T>& c);

extern template void multiply_and_add(std::int64_t, std::int64_t, std::int64_t, float,
                                      const matrix_view<const float>&,
                                      const matrix_view<const float>&, float,
                                      const matrix_view<float>&);
extern template void multiply_and_add(std::int64_t, std::int64_t, std::int64_t, double,
                                      const matrix_view<const double>&,
                                      const matrix_view<const double>&, double,
                                      const matrix_view<double>&);
extern template void multiply_and_add(std::int64_t, std::int64_t, std::int64_t, cfloat,
                                      const matrix_view<const cfloat>&,
                                      const matrix_view<const cfloat>&, cfloat,
                                      const matrix_view<cfloat>&);
extern template void multiply_and_add(std::int64_t, std::int64_t, std::int64_t, cdouble,
                                      const matrix_view<const cdouble>&,
                                      const matrix_view<const cdouble>&, cdouble,
                                      const matrix_view<cdouble>&);

}  // namespace qvx::gemm
