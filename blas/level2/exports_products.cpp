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

BLAS(xssymv, symv<float>, hemv)
BLAS(xdsymv, symv<double>, hemv)
BLAS(chemv, symv<cfloat>, hemv)
BLAS(zhemv, symv<cdouble>, hemv)

BLAS(sspmv, spmv<float>, hpmv)
BLAS(dspmv, spmv<double>, hpmv)
BLAS(chpmv, spmv<cfloat>, hpmv)
BLAS(zhpmv, spmv<cdouble>, hpmv)

BLAS(ssbmv, sbmv<float>, hbmv)
BLAS(dsbmv, sbmv<double>, hbmv)
BLAS(chbmv, sbmv<cfloat>, hbmv)
BLAS(zhbmv, sbmv<cdouble>, hbmv)

BLAS(xssymv_kernel, symv_kernel<float>, hemv_slice)
BLAS(xdsymv_kernel, symv_kernel<double>, hemv_slice)

QVX_EXPORT(qvx_lapack_ps_tq9_ssymv_nb, signature::blas::symv_nb<float>, hemv_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_dsymv_nb, signature::blas::symv_nb<double>, hemv_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_chemv_nb, signature::blas::symv_nb<cfloat>, hemv_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_zhemv_nb, signature::blas::symv_nb<cdouble>, hemv_panel)
