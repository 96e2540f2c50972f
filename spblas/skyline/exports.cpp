// The skyline kernels' exported names.
#include "spblas/names.h"
#include "spblas/skyline/skyline.h"

namespace qvx::spblas::skyline {

QVX_SPARSE_ROUTINES(skymmgk, skyline::skymmgk, multiply_triangular)
QVX_SPARSE_ROUTINES(skymmkk, skyline::skymmkk, multiply_skew)
QVX_SPARSE_ROUTINES(skymmsk, skyline::skymmsk, multiply_symmetric)
QVX_SPARSE_ROUTINES(skysvk, skyline::skysvk, solve)

}  // namespace qvx::spblas::skyline
