// The exported products with triangular matrices.
#include "blas/export.h"
#include "blas/level2/triangular.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(xstrmv, trmv<float>, trmv<float, false>)
BLAS(xdtrmv, trmv<double>, trmv<double, false>)
BLAS(xctrmv, trmv<cfloat>, trmv<cfloat, false>)
BLAS(xztrmv, trmv<cdouble>, trmv<cdouble, false>)

BLAS(stpmv, tpmv<float>, tpmv<float, false>)
BLAS(dtpmv, tpmv<double>, tpmv<double, false>)
BLAS(ctpmv, tpmv<cfloat>, tpmv<cfloat, false>)
BLAS(ztpmv, tpmv<cdouble>, tpmv<cdouble, false>)

BLAS(stbmv, tbmv<float>, tbmv<float, false>)
BLAS(dtbmv, tbmv<double>, tbmv<double, false>)
BLAS(ctbmv, tbmv<cfloat>, tbmv<cfloat, false>)
BLAS(ztbmv, tbmv<cdouble>, tbmv<cdouble, false>)

BLAS(xstrmv_in_thread, trmv_in_thread<float>, trmv_slice)
BLAS(xdtrmv_in_thread, trmv_in_thread<double>, trmv_slice)
BLAS(xctrmv_in_thread, trmv_in_thread<cfloat>, trmv_slice)
BLAS(xztrmv_in_thread, trmv_in_thread<cdouble>, trmv_slice)
