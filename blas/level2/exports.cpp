// The exported matrix-vector routines.
#include "blas/level2/general.h"
#include "qvx/export.h"

using namespace qvx;
using namespace qvx::level2;

QVX_EXPORT(qvx_blas_tq9_xsgemv, &gemv<float>)
QVX_EXPORT(qvx_blas_tq9_xdgemv, &gemv<double>)
QVX_EXPORT(qvx_blas_tq9_xcgemv, &gemv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xzgemv, &gemv<cdouble>)
QVX_EXPORT(qvx_blas_tq9_sgbmv, &gbmv<float>)
QVX_EXPORT(qvx_blas_tq9_dgbmv, &gbmv<double>)
QVX_EXPORT(qvx_blas_tq9_cgbmv, &gbmv<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zgbmv, &gbmv<cdouble>)
QVX_EXPORT(qvx_blas_tq9_sgem2vu, &gem2v<float>)
QVX_EXPORT(qvx_blas_tq9_dgem2vu, &gem2v<double>)
QVX_EXPORT(qvx_blas_tq9_cgem2vc, &gem2v<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zgem2vc, &gem2v<cdouble>)
QVX_EXPORT(qvx_blas_tq9_xsger, &ger<float>)
QVX_EXPORT(qvx_blas_tq9_xdger, &ger<double, false, true>)
QVX_EXPORT(qvx_blas_tq9_xcgeru, &ger<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xcgerc, &ger<cfloat, true>)
QVX_EXPORT(qvx_blas_tq9_xzgeru, &ger<cdouble>)
QVX_EXPORT(qvx_blas_tq9_xzgerc, &ger<cdouble, true>)
