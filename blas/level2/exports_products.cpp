// The exported products of general, band, symmetric and Hermitian matrices with vectors.
#include "blas/export.h"
#include "blas/level2/real_by_complex.h"
#include "blas/level2/symmetric.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(xsgemv, gemv<float>, gemv)
BLAS(xdgemv, gemv<double>, gemv)
BLAS(xcgemv, gemv<cfloat>, gemv)
BLAS(xzgemv, gemv<cdouble>, gemv)

BLAS(scgemv, gemv<cfloat, float>, real_gemv)
BLAS(dzgemv, gemv<cdouble, double>, real_gemv)

BLAS(sgbmv, gbmv<float>, gbmv)
BLAS(dgbmv, gbmv<double>, gbmv)
BLAS(cgbmv, gbmv<cfloat>, gbmv)
BLAS(zgbmv, gbmv<cdouble>, gbmv)

BLAS(sgem2vu, gem2v<float>, gem2v)
BLAS(dgem2vu, gem2v<double>, gem2v)
BLAS(cgem2vc, gem2v<cfloat>, gem2v)
BLAS(zgem2vc, gem2v<cdouble>, gem2v)

BLAS(xssymv, symv<float>, symv)
BLAS(xdsymv, symv<double>, symv)
BLAS(chemv, symv<cfloat>, symv)
BLAS(zhemv, symv<cdouble>, symv)

BLAS(sspmv, spmv<float>, spmv)
BLAS(dspmv, spmv<double>, spmv)
BLAS(chpmv, spmv<cfloat>, spmv)
BLAS(zhpmv, spmv<cdouble>, spmv)

BLAS(ssbmv, sbmv<float>, sbmv)
BLAS(dsbmv, sbmv<double>, sbmv)
BLAS(chbmv, sbmv<cfloat>, sbmv)
BLAS(zhbmv, sbmv<cdouble>, sbmv)

BLAS(xssymv_kernel, symv_kernel<float>, symv_slice)
BLAS(xdsymv_kernel, symv_kernel<double>, symv_slice)

QVX_EXPORT(qvx_lapack_ps_tq9_ssymv_nb, signature::blas::symv_nb<float>, symv_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_dsymv_nb, signature::blas::symv_nb<double>, symv_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_chemv_nb, signature::blas::symv_nb<cfloat>, symv_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_zhemv_nb, signature::blas::symv_nb<cdouble>, symv_panel)
