// Solutions X of op(A)*X = alpha*B and X*op(A) = alpha*B for a triangular A, stored over B.
#include "blas/export.h"
#include "blas/level3/triangular/triangular.h"
#include "common/by_address.h"

using namespace qvx;
using namespace qvx::level3;

#define SOLVE(p, T) BLAS(x##p##trsm, trmm<T>, by_address<&triangular_full<task::solve, T>>)
SOLVE(s, float)
SOLVE(d, double)
SOLVE(c, cfloat)
SOLVE(z, cdouble)
