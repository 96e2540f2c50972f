// The exported products of general, band, symmetric and Hermitian matrices with vectors.
#include "blas/level2/real_by_complex.h"
#include "blas/level2/symmetric.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level2;

QVX_EXPORT(qvx_blas_tq9_xsgemv, &gemv<float>)
QVX_EXPORT(qvx_blas_tq9_xdgemv, &gemv<double>)
QVX_EXPORT(qvx_blas_tq9_xcgemv, &gemv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xzgemv, &gemv<cdouble>)

QVX_EXPORT(qvx_blas_tq9_scgemv, &real_gemv<float>)
QVX_EXPORT(qvx_blas_tq9_dzgemv, &real_gemv<double>)

QVX_EXPORT(qvx_blas_tq9_sgbmv, &gbmv<float>)
QVX_EXPORT(qvx_blas_tq9_dgbmv, &gbmv<double>)
QVX_EXPORT(qvx_blas_tq9_cgbmv, &gbmv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zgbmv, &gbmv<cdouble>)

QVX_EXPORT(qvx_blas_tq9_sgem2vu, &gem2v<float>)
QVX_EXPORT(qvx_blas_tq9_dgem2vu, &gem2v<double>)
QVX_EXPORT(qvx_blas_tq9_cgem2vc, &gem2v<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zgem2vc, &gem2v<cdouble>)

QVX_EXPORT(qvx_blas_tq9_xssymv, &symv<float>)
QVX_EXPORT(qvx_blas_tq9_xdsymv, &symv<double>)
QVX_EXPORT(qvx_blas_tq9_chemv, &symv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zhemv, &symv<cdouble>)

QVX_EXPORT(qvx_blas_tq9_sspmv, &spmv<float>)
QVX_EXPORT(qvx_blas_tq9_dspmv, &spmv<double>)
QVX_EXPORT(qvx_blas_tq9_chpmv, &spmv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zhpmv, &spmv<cdouble>)

QVX_EXPORT(qvx_blas_tq9_ssbmv, &sbmv<float>)
QVX_EXPORT(qvx_blas_tq9_dsbmv, &sbmv<double>)
QVX_EXPORT(qvx_blas_tq9_chbmv, &sbmv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zhbmv, &sbmv<cdouble>)

QVX_EXPORT(qvx_blas_tq9_xssymv_kernel, &symv_slice<float>)
QVX_EXPORT(qvx_blas_tq9_xdsymv_kernel, &symv_slice<double>)

QVX_EXPORT(qvx_lapack_ps_tq9_ssymv_nb, &symv_panel<float>)
QVX_EXPORT(qvx_lapack_ps_tq9_dsymv_nb, &symv_panel<double>)
QVX_EXPORT(qvx_lapack_ps_tq9_chemv_nb, &symv_panel<cfloat>)
QVX_EXPORT(qvx_lapack_ps_tq9_zhemv_nb, &symv_panel<cdouble>)
