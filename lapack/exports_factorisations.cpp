#include "lapack/cholesky.h"
#include "lapack/complete_pivoting.h"
#include "lapack/export.h"
#include "lapack/indefinite.h"

using namespace qvx;

#define ALL_TYPES(p, T)                                     \
  LAPACK_TYPED(p##potrf_l_small, potrf<T>, potrf<false, T>) \
  LAPACK_TYPED(p##potrf_u_small, potrf<T>, potrf<true, T>)  \
  LAPACK(p##getc2, getc2<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define REAL_TYPES(p, R)                                    \
  LAPACK_TYPED(p##sytrf_l_small, sytrf<R>, sytrf<false, R>) \
  LAPACK_TYPED(p##sytrf_u_small, sytrf<R>, sytrf<true, R>)
REAL_TYPES(s, float)
REAL_TYPES(d, double)
