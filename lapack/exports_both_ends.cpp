#include "lapack/both_ends.h"
#include "lapack/export.h"

using namespace qvx;

#define ALL_TYPES(p, T)           \
  LAPACK(p##dttrfb, dttrfb<T>)    \
  LAPACK(x##p##dttrsb, dttrsb<T>) \
  LAPACK(p##dtsvb, dtsvb<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)
