// The exported products with and solves of triangular matrices.
#include "blas/export.h"
#include "blas/level2/triangular.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(xstrmv, trmv<float>, trmv<float, false>)
BLAS(xdtrmv, trmv<double>, trmv<double, false>)
BLAS(xctrmv, trmv<cfloat>, trmv<cfloat, false>)
BLAS(xztrmv, trmv<cdouble>, trmv<cdouble, false>)
BLAS(strsv, trmv<float>, trmv<float, true>)
BLAS(xdtrsv, trmv<double>, trmv<double, true>)
BLAS(ctrsv, trmv<cfloat>, trmv<cfloat, true>)
BLAS(ztrsv, trmv<cdouble>, trmv<cdouble, true>)

BLAS(stpmv, tpmv<float>, tpmv<float, false>)
BLAS(dtpmv, tpmv<double>, tpmv<double, false>)
BLAS(ctpmv, tpmv<cfloat>, tpmv<cfloat, false>)
BLAS(ztpmv, tpmv<cdouble>, tpmv<cdouble, false>)
BLAS(stpsv, tpmv<float>, tpmv<float, true>)
BLAS(dtpsv, tpmv<double>, tpmv<double, true>)
BLAS(ctpsv, tpmv<cfloat>, tpmv<cfloat, true>)
BLAS(ztpsv, tpmv<cdouble>, tpmv<cdouble, true>)

BLAS(stbmv, tbmv<float>, tbmv<float, false>)
BLAS(dtbmv, tbmv<double>, tbmv<double, false>)
BLAS(ctbmv, tbmv<cfloat>, tbmv<cfloat, false>)
BLAS(ztbmv, tbmv<cdouble>, tbmv<cdouble, false>)
BLAS(stbsv, tbmv<float>, tbmv<float, true>)
BLAS(dtbsv, tbmv<double>, tbmv<double, true>)
BLAS(ctbsv, tbmv<cfloat>, tbmv<cfloat, true>)
BLAS(ztbsv, tbmv<cdouble>, tbmv<cdouble, true>)

BLAS(xstrmv_in_thread, trmv_in_thread<float>, trmv_slice)
BLAS(xdtrmv_in_thread, trmv_in_thread<double>, trmv_slice)
BLAS(xctrmv_in_thread, trmv_in_thread<cfloat>, trmv_slice)
BLAS(xztrmv_in_thread, trmv_in_thread<cdouble>, trmv_slice)
