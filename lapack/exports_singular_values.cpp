#include "lapack/export.h"
#include "lapack/merge.h"

using namespace qvx;

#define REAL_TYPES(p, R)     \
  LAPACK(p##lasd4, lasd4<R>) \
  LAPACK(p##lasd3, lasd3<R>)
REAL_TYPES(s, float)
REAL_TYPES(d, double)
