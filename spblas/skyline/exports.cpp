// The skyline kernels' exported names.
#include "spblas/conversion/names.h"
#include "spblas/skyline/skyline.h"

namespace qvx::sparse {

EXPORT_ALL_TYPES(, skymmgk, multiply_triangular)
EXPORT_ALL_TYPES(, skymmkk, multiply_skew)
EXPORT_ALL_TYPES(, skymmsk, multiply_symmetric)
EXPORT_ALL_TYPES(, skysvk, solve)

}  // namespace qvx::sparse
