#include "lapack/export.h"
#include "lapack/tridiagonal.h"

using namespace qvx;

LAPACK(sgtts2, gtts2<float>)
LAPACK(dgtts2, gtts2<double>)
LAPACK(cgtts2, gtts2<cfloat>)
LAPACK(zgtts2, gtts2<cdouble>)

LAPACK(sptts2, ptts2<float>)
LAPACK(dptts2, ptts2<double>)
LAPACK(cptts2, complex_ptts2<cfloat>)
LAPACK(zptts2, complex_ptts2<cdouble>)

LAPACK(sgtsv_small, gtsv<float>)
LAPACK(dgtsv_small, gtsv<double>)
