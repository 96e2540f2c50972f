#include "lapack/cholesky.h"
#include "lapack/complete_pivoting.h"
#include "lapack/export.h"
#include "lapack/indefinite.h"

using namespace qvx;

#define ALL_TYPES(p, T)                                       \
  LAPACK(p##potrf_l_small, potrf<T>, lapack::potrf<false, T>) \
  LAPACK(p##potrf_u_small, potrf<T>, lapack::potrf<true, T>)  \
  LAPACK(p##getc2, getc2<T>, lapack::getc2<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define REAL_TYPES(p, R)                                      \
  LAPACK(p##sytrf_l_small, sytrf<R>, lapack::sytrf<false, R>) \
  LAPACK(p##sytrf_u_small, sytrf<R>, lapack::sytrf<true, R>)
REAL_TYPES(s, float)
REAL_TYPES(d, double)
