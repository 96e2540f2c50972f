// The skyline kernels' exported names.
#include "spblas/names.h"
#include "spblas/skyline/skyline.h"

namespace qvx::spblas::skyline {

QVX_SPARSE_ROUTINES(skymmgk, multiply_triangular)
QVX_SPARSE_ROUTINES(skymmkk, multiply_skew)
QVX_SPARSE_ROUTINES(skymmsk, multiply_symmetric)
QVX_SPARSE_ROUTINES(skysvk, solve)

}  // namespace qvx::spblas::skyline
