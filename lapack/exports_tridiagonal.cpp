#include "lapack/both_ends.h"
#include "lapack/export.h"
#include "lapack/tridiagonal.h"

using namespace qvx;

#define ALL_TYPES(p, T)                             \
  LAPACK(p##dttrfb, dttrfb<T>, lapack::dttrfb<T>)   \
  LAPACK(x##p##dttrsb, dttrsb<T>, lapack::dttrsb<T>) \
  LAPACK(p##dtsvb, dtsvb<T>, lapack::dtsvb<T>)      \
  LAPACK(p##gtts2, gtts2<T>, lapack::gtts2<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define REAL_TYPES(p, R)                       \
  LAPACK(p##ptts2, ptts2<R>, lapack::ptts2<R>) \
  LAPACK(p##gtsv_small, gtsv<R>, lapack::gtsv<R>)
REAL_TYPES(s, float)
REAL_TYPES(d, double)

LAPACK(cptts2, complex_ptts2<cfloat>, lapack::complex_ptts2<cfloat>)
LAPACK(zptts2, complex_ptts2<cdouble>, lapack::complex_ptts2<cdouble>)
