#include "spblas/blocks/products.h"

namespace qvx::spblas {

QVX_BLOCK_PRODUCTS(float)
QVX_BLOCK_PRODUCTS(double)

}  // namespace qvx::spblas
