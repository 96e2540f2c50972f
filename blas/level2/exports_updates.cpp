// The exported updates of matrices by vectors.
#include "blas/level2/updates.h"
#include "common/export.h"

using namespace qvx;
using namespace qvx::level2;

QVX_EXPORT(qvx_blas_tq9_xsger, &ger<float>)
QVX_EXPORT(qvx_blas_tq9_xdger, &ger<double, false, true>)
QVX_EXPORT(qvx_blas_tq9_xcgeru, &ger<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xcgerc, &ger<cfloat, true>)
QVX_EXPORT(qvx_blas_tq9_xzgeru, &ger<cdouble>)
QVX_EXPORT(qvx_blas_tq9_xzgerc, &ger<cdouble, true>)

QVX_EXPORT(qvx_blas_tq9_xssyr, &syr<float>)
QVX_EXPORT(qvx_blas_tq9_xdsyr, &syr<double>)
QVX_EXPORT(qvx_blas_tq9_cher, &syr<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zher, &syr<cdouble>)

QVX_EXPORT(qvx_blas_tq9_sspr, &spr<float>)
QVX_EXPORT(qvx_blas_tq9_dspr, &spr<double>)
QVX_EXPORT(qvx_blas_tq9_chpr, &spr<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zhpr, &spr<cdouble>)
QVX_EXPORT(qvx_lapack_ps_tq9_cspr, &spr<cfloat, false>)

QVX_EXPORT(qvx_blas_tq9_xssyr2, &syr2<float>)
QVX_EXPORT(qvx_blas_tq9_xdsyr2, &syr2<double>)
QVX_EXPORT(qvx_blas_tq9_cher2, &syr2<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zher2, &syr2<cdouble>)

QVX_EXPORT(qvx_blas_tq9_sspr2, &spr2<float>)
QVX_EXPORT(qvx_blas_tq9_dspr2, &spr2<double>)
QVX_EXPORT(qvx_blas_tq9_chpr2, &spr2<cfloat>)
QVX_EXPORT(qvx_blas_tq9_zhpr2, &spr2<cdouble>)

QVX_EXPORT(qvx_blas_tq9_xssyr_in_thread, &syr_slice<float>)
QVX_EXPORT(qvx_blas_tq9_xdsyr_in_thread, &syr_slice<double>)

QVX_EXPORT(qvx_blas_tq9_xssyr2_in_thread, &syr2_slice<float>)
QVX_EXPORT(qvx_blas_tq9_xdsyr2_in_thread, &syr2_slice<double>)

QVX_EXPORT(qvx_lapack_ps_tq9_ssyr2_nb, &syr2_panel<float>)
QVX_EXPORT(qvx_lapack_ps_tq9_dsyr2_nb, &syr2_panel<double>)
QVX_EXPORT(qvx_lapack_ps_tq9_cher2_nb, &syr2_panel<cfloat>)
QVX_EXPORT(qvx_lapack_ps_tq9_zher2_nb, &syr2_panel<cdouble>)

QVX_EXPORT(qvx_lapack_ps_tq9_ssyr2k_nb, &syr2k_panel<float>)
QVX_EXPORT(qvx_lapack_ps_tq9_dsyr2k_nb, &syr2k_panel<double>)
QVX_EXPORT(qvx_lapack_ps_tq9_cher2k_nb, &syr2k_panel<cfloat>)
QVX_EXPORT(qvx_lapack_ps_tq9_zher2k_nb, &syr2k_panel<cdouble>)
