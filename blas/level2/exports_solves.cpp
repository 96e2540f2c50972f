// The exported solves of triangular systems.
#include "blas/export.h"
#include "blas/level2/triangular.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(strsv, trmv<float>, trmv<float, true>)
BLAS(xdtrsv, trmv<double>, trmv<double, true>)
BLAS(ctrsv, trmv<cfloat>, trmv<cfloat, true>)
BLAS(ztrsv, trmv<cdouble>, trmv<cdouble, true>)

BLAS(stpsv, tpmv<float>, tpmv<float, true>)
BLAS(dtpsv, tpmv<double>, tpmv<double, true>)
BLAS(ctpsv, tpmv<cfloat>, tpmv<cfloat, true>)
BLAS(ztpsv, tpmv<cdouble>, tpmv<cdouble, true>)

BLAS(stbsv, tbmv<float>, tbmv<float, true>)
BLAS(dtbsv, tbmv<double>, tbmv<double, true>)
BLAS(ctbsv, tbmv<cfloat>, tbmv<cfloat, true>)
BLAS(ztbsv, tbmv<cdouble>, tbmv<cdouble, true>)
