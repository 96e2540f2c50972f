// The exported products with triangular matrices.
#include "blas/export.h"
#include "blas/level2/triangular.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(xstrmv, trmv<float>, triangular_full<false>)
BLAS(xdtrmv, trmv<double>, triangular_full<false>)
BLAS(xctrmv, trmv<cfloat>, triangular_full<false>)
BLAS(xztrmv, trmv<cdouble>, triangular_full<false>)

BLAS(stpmv, tpmv<float>, triangular_packed<false>)
BLAS(dtpmv, tpmv<double>, triangular_packed<false>)
BLAS(ctpmv, tpmv<cfloat>, triangular_packed<false>)
BLAS(ztpmv, tpmv<cdouble>, triangular_packed<false>)

BLAS(stbmv, tbmv<float>, triangular_band<false>)
BLAS(dtbmv, tbmv<double>, triangular_band<false>)
BLAS(ctbmv, tbmv<cfloat>, triangular_band<false>)
BLAS(ztbmv, tbmv<cdouble>, triangular_band<false>)

BLAS(xstrmv_in_thread, trmv_in_thread<float>, trmv_slice)
BLAS(xdtrmv_in_thread, trmv_in_thread<double>, trmv_slice)
BLAS(xctrmv_in_thread, trmv_in_thread<cfloat>, trmv_slice)
BLAS(xztrmv_in_thread, trmv_in_thread<cdouble>, trmv_slice)
