// B := alpha*op(A)*B and B := alpha*B*op(A) for a triangular A, stored like any matrix or packed.
#include "blas/export.h"
#include "blas/level3/triangular/packed_storage.h"
#include "common/by_address.h"

using namespace qvx;
using namespace qvx::level3;

#define MULTIPLY(p, T) BLAS(x##p##trmm, trmm<T>, by_address<&triangular_full<task::multiply, T>>)
MULTIPLY(s, float)
MULTIPLY(d, double)
MULTIPLY(c, cfloat)
MULTIPLY(z, cdouble)

BLAS(xsptrmm, ptrmm<float>, by_address<&triangular_packed<float>>)
BLAS(xdptrmm, ptrmm<double>, by_address<&triangular_packed<double>>)
