#include "lapack/export.h"
#include "lapack/norms.h"
#include "lapack/reflectors.h"
#include "lapack/trapezoids.h"

using namespace qvx;

#define ALL_TYPES(p, T)                           \
  LAPACK(p##rot2, rot2<T>, lapack::rot2<T>)       \
  LAPACK(p##rot3, rot3<T>, lapack::rot3<T>)       \
  LAPACK(p##lacpy2, lacpy2<T>, lapack::lacpy2<T>) \
  LAPACK(p##lacpy3, lacpy3<T>, lapack::lacpy3<T>) \
  LAPACK(x##p##lange, lange<T>, lapack::lange<T>) \
  LAPACK(x##p##lansy, lansy<T>, lapack::lansy<false, T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

LAPACK(xclanhe, lansy<cfloat>, lapack::lansy<true, cfloat>)
LAPACK(xzlanhe, lansy<cdouble>, lapack::lansy<true, cdouble>)
LAPACK(dlarfx, larfx<double>, lapack::larfx<double>)
LAPACK(clarfx, larfx<cfloat>, lapack::larfx<cfloat>)
