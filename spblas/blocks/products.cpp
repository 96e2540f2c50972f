// The instances of the block products, which several families share.
#include "spblas/blocks/products.h"

#define FOR_INTEGERS(T, I)                                                                       \
  template void add_products(block_rows<T, I>, std::int64_t, std::int64_t, diagonals, role, T,   \
                             dense_operands<T>);                                                 \
  template void add_transposed(block_rows<T, I>, std::int64_t, std::int64_t, diagonals, role, T, \
                               dense_operands<T>);
#define FOR_VALUES(T)                                                             \
  FOR_INTEGERS(T, std::int32_t)                                                   \
  FOR_INTEGERS(T, std::int64_t)                                                   \
  template void add_triangle(matrix_view<const T>, std::int64_t, triangle_use, T, \
                             dense_operands<T>);                                  \
  template void solve_triangle(matrix_view<const T>, std::int64_t, bool, bool, dense_operands<T>);

namespace qvx::spblas {

FOR_VALUES(float)
FOR_VALUES(double)
FOR_VALUES(cfloat)
FOR_VALUES(cdouble)

}  // namespace qvx::spblas
