// B := alpha*op(A)*B and B := alpha*B*op(A) for a triangular A, stored like any matrix or packed.
#include "blas/level3/triangular/packed_storage.h"
#include "common/by_address.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level3;

#define MULTIPLY(p, T) \
  QVX_EXPORT(qvx_blas_tq9_x##p##trmm, by_address<&triangular_full<task::multiply, T>>)
MULTIPLY(s, float)
MULTIPLY(d, double)
MULTIPLY(c, cfloat)
MULTIPLY(z, cdouble)

QVX_EXPORT(qvx_blas_tq9_xsptrmm, by_address<&triangular_packed<float>>)
QVX_EXPORT(qvx_blas_tq9_xdptrmm, by_address<&triangular_packed<double>>)
