// The exported products with a choice of inner precision.
#include "common/by_address.h"
#include "common/export.h"
#include "xblas/products.h"

using namespace qvx;
using namespace qvx::xblas;

QVX_EXPORT(qvx_xblas_tq9_blas_sgemv_x, by_address<&gemv<float>>)
QVX_EXPORT(qvx_xblas_tq9_blas_dgemv_x, by_address<&gemv<double>>)
QVX_EXPORT(qvx_xblas_tq9_blas_cgemv_x, by_address<&gemv<cfloat>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zgemv_x, by_address<&gemv<cdouble>>)

QVX_EXPORT(qvx_xblas_tq9_blas_sgemv2_x, by_address<&gemv2<float>>)
QVX_EXPORT(qvx_xblas_tq9_blas_dgemv2_x, by_address<&gemv2<double>>)
QVX_EXPORT(qvx_xblas_tq9_blas_cgemv2_x, by_address<&gemv2<cfloat>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zgemv2_x, by_address<&gemv2<cdouble>>)

QVX_EXPORT(qvx_xblas_tq9_blas_sgbmv_x, by_address<&gbmv<float>>)
QVX_EXPORT(qvx_xblas_tq9_blas_dgbmv_x, by_address<&gbmv<double>>)
QVX_EXPORT(qvx_xblas_tq9_blas_cgbmv_x, by_address<&gbmv<cfloat>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zgbmv_x, by_address<&gbmv<cdouble>>)

QVX_EXPORT(qvx_xblas_tq9_blas_sgbmv2_x, by_address<&gbmv2<float>>)
QVX_EXPORT(qvx_xblas_tq9_blas_dgbmv2_x, by_address<&gbmv2<double>>)
QVX_EXPORT(qvx_xblas_tq9_blas_cgbmv2_x, by_address<&gbmv2<cfloat>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zgbmv2_x, by_address<&gbmv2<cdouble>>)

QVX_EXPORT(qvx_xblas_tq9_blas_ssymv_x, by_address<&symv<float, false>>)
QVX_EXPORT(qvx_xblas_tq9_blas_dsymv_x, by_address<&symv<double, false>>)
QVX_EXPORT(qvx_xblas_tq9_blas_csymv_x, by_address<&symv<cfloat, false>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zsymv_x, by_address<&symv<cdouble, false>>)

QVX_EXPORT(qvx_xblas_tq9_blas_ssymv2_x, by_address<&symv2<float, false>>)
QVX_EXPORT(qvx_xblas_tq9_blas_dsymv2_x, by_address<&symv2<double, false>>)
QVX_EXPORT(qvx_xblas_tq9_blas_csymv2_x, by_address<&symv2<cfloat, false>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zsymv2_x, by_address<&symv2<cdouble, false>>)

QVX_EXPORT(qvx_xblas_tq9_blas_chemv_x, by_address<&symv<cfloat, true>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zhemv_x, by_address<&symv<cdouble, true>>)

QVX_EXPORT(qvx_xblas_tq9_blas_chemv2_x, by_address<&symv2<cfloat, true>>)
QVX_EXPORT(qvx_xblas_tq9_blas_zhemv2_x, by_address<&symv2<cdouble, true>>)
