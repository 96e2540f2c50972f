#include "spblas/blocks/products.h"

namespace qvx::spblas {

QVX_BLOCK_PRODUCTS(cfloat)
QVX_BLOCK_PRODUCTS(cdouble)

}  // namespace qvx::spblas
