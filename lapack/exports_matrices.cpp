#include "lapack/export.h"
#include "lapack/norms.h"
#include "lapack/reflectors.h"
#include "lapack/trapezoids.h"

using namespace qvx;

#define ALL_TYPES(p, T)         \
  LAPACK(p##rot2, rot2<T>)      \
  LAPACK(p##rot3, rot3<T>)      \
  LAPACK(p##lacpy2, lacpy2<T>)  \
  LAPACK(p##lacpy3, lacpy3<T>)  \
  LAPACK(x##p##lange, lange<T>) \
  LAPACK_TYPED(x##p##lansy, lansy<T>, lansy<false, T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

LAPACK_TYPED(xclanhe, lansy<cfloat>, lansy<true, cfloat>)
LAPACK_TYPED(xzlanhe, lansy<cdouble>, lansy<true, cdouble>)
LAPACK(dlarfx, larfx<double>)
LAPACK(clarfx, larfx<cfloat>)
