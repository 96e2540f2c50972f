// The exported products with and solves of triangular matrices.
#include "blas/level2/triangular.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level2;

QVX_EXPORT(qvx_blas_tq9_xstrmv, &trmv<float, false>)
QVX_EXPORT(qvx_blas_tq9_xdtrmv, &trmv<double, false>)
QVX_EXPORT(qvx_blas_tq9_xctrmv, &trmv<cfloat, false>)
QVX_EXPORT(qvx_blas_tq9_xztrmv, &trmv<cdouble, false>)
QVX_EXPORT(qvx_blas_tq9_strsv, &trmv<float, true>)
QVX_EXPORT(qvx_blas_tq9_xdtrsv, &trmv<double, true>)
QVX_EXPORT(qvx_blas_tq9_ctrsv, &trmv<cfloat, true>)
QVX_EXPORT(qvx_blas_tq9_ztrsv, &trmv<cdouble, true>)

QVX_EXPORT(qvx_blas_tq9_stpmv, &tpmv<float, false>)
QVX_EXPORT(qvx_blas_tq9_dtpmv, &tpmv<double, false>)
QVX_EXPORT(qvx_blas_tq9_ctpmv, &tpmv<cfloat, false>)
QVX_EXPORT(qvx_blas_tq9_ztpmv, &tpmv<cdouble, false>)
QVX_EXPORT(qvx_blas_tq9_stpsv, &tpmv<float, true>)
QVX_EXPORT(qvx_blas_tq9_dtpsv, &tpmv<double, true>)
QVX_EXPORT(qvx_blas_tq9_ctpsv, &tpmv<cfloat, true>)
QVX_EXPORT(qvx_blas_tq9_ztpsv, &tpmv<cdouble, true>)

QVX_EXPORT(qvx_blas_tq9_stbmv, &tbmv<float, false>)
QVX_EXPORT(qvx_blas_tq9_dtbmv, &tbmv<double, false>)
QVX_EXPORT(qvx_blas_tq9_ctbmv, &tbmv<cfloat, false>)
QVX_EXPORT(qvx_blas_tq9_ztbmv, &tbmv<cdouble, false>)
QVX_EXPORT(qvx_blas_tq9_stbsv, &tbmv<float, true>)
QVX_EXPORT(qvx_blas_tq9_dtbsv, &tbmv<double, true>)
QVX_EXPORT(qvx_blas_tq9_ctbsv, &tbmv<cfloat, true>)
QVX_EXPORT(qvx_blas_tq9_ztbsv, &tbmv<cdouble, true>)

QVX_EXPORT(qvx_blas_tq9_xstrmv_in_thread, &trmv_slice<float>)
QVX_EXPORT(qvx_blas_tq9_xdtrmv_in_thread, &trmv_slice<double>)
QVX_EXPORT(qvx_blas_tq9_xctrmv_in_thread, &trmv_slice<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xztrmv_in_thread, &trmv_slice<cdouble>)
