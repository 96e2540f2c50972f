// Solutions X of op(A)*X = alpha*B and X*op(A) = alpha*B for a triangular A, stored over B.
#include "blas/level3/triangular/triangular.h"
#include "common/by_address.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level3;

#define SOLVE(p, T) \
  QVX_EXPORT(qvx_blas_tq9_x##p##trsm, by_address<&triangular_full<task::solve, T>>)
SOLVE(s, float)
SOLVE(d, double)
SOLVE(c, cfloat)
SOLVE(z, cdouble)
