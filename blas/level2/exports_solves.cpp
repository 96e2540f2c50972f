// The exported solves of triangular systems.
#include "blas/export.h"
#include "blas/level2/triangular.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(strsv, trmv<float>, triangular_full<true>)
BLAS(xdtrsv, trmv<double>, triangular_full<true>)
BLAS(ctrsv, trmv<cfloat>, triangular_full<true>)
BLAS(ztrsv, trmv<cdouble>, triangular_full<true>)

BLAS(stpsv, tpmv<float>, triangular_packed<true>)
BLAS(dtpsv, tpmv<double>, triangular_packed<true>)
BLAS(ctpsv, tpmv<cfloat>, triangular_packed<true>)
BLAS(ztpsv, tpmv<cdouble>, triangular_packed<true>)

BLAS(stbsv, tbmv<float>, triangular_band<true>)
BLAS(dtbsv, tbmv<double>, triangular_band<true>)
BLAS(ctbsv, tbmv<cfloat>, triangular_band<true>)
BLAS(ztbsv, tbmv<cdouble>, triangular_band<true>)
