#include "lapack/export.h"
#include "lapack/rotations.h"

using namespace qvx;

#define SEQUENCES(p, T, pivot)                                          \
  LAPACK_TYPED(p##lasr_l##pivot##f, lasr<T>, lasr<(#pivot)[0], 'f', T>) \
  LAPACK_TYPED(p##lasr_l##pivot##b, lasr<T>, lasr<(#pivot)[0], 'b', T>)
#define ALL_TYPES(p, T) \
  SEQUENCES(p, T, v)    \
  SEQUENCES(p, T, t)    \
  SEQUENCES(p, T, b)    \
  LAPACK(p##lartv, lartv<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)
