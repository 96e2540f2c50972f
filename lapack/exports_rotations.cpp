#include "lapack/export.h"
#include "lapack/rotations.h"

using namespace qvx;

#define SEQUENCES(p, T, pivot)                                            \
  LAPACK(p##lasr_l##pivot##f, lasr<T>, lapack::lasr<(#pivot)[0], 'f', T>) \
  LAPACK(p##lasr_l##pivot##b, lasr<T>, lapack::lasr<(#pivot)[0], 'b', T>)
#define ALL_TYPES(p, T) \
  SEQUENCES(p, T, v)    \
  SEQUENCES(p, T, t)    \
  SEQUENCES(p, T, b)    \
  LAPACK(p##lartv, lartv<T>, lapack::lartv<T>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)
