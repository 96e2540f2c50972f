// The exported updates of matrices by vectors.
#include "blas/export.h"
#include "blas/level2/updates.h"

using namespace qvx;
using namespace qvx::level2;

BLAS(xsger, ger<float>, ger)
BLAS(xdger, ger<double>, ger<double, false, true>)
BLAS(xcgeru, ger<cfloat>, ger)
BLAS(xcgerc, ger<cfloat>, ger<cfloat, true>)
BLAS(xzgeru, ger<cdouble>, ger)
BLAS(xzgerc, ger<cdouble>, ger<cdouble, true>)

BLAS(xssyr, syr<float>, syr<false>)
BLAS(xdsyr, syr<double>, syr<false>)
BLAS(cher, syr<cfloat>, syr<true>)
BLAS(zher, syr<cdouble>, syr<true>)

BLAS(sspr, spr<float>, spr<false>)
BLAS(dspr, spr<double>, spr<false>)
BLAS(chpr, spr<cfloat>, spr<true>)
BLAS(zhpr, spr<cdouble>, spr<true>)
QVX_EXPORT(qvx_lapack_ps_tq9_cspr, signature::blas::spr<cfloat, cfloat>, spr<false>)

BLAS(xssyr2, syr2<float>, syr2<false>)
BLAS(xdsyr2, syr2<double>, syr2<false>)
BLAS(cher2, syr2<cfloat>, syr2<true>)
BLAS(zher2, syr2<cdouble>, syr2<true>)

BLAS(sspr2, spr2<float>, spr2<false>)
BLAS(dspr2, spr2<double>, spr2<false>)
BLAS(chpr2, spr2<cfloat>, spr2<true>)
BLAS(zhpr2, spr2<cdouble>, spr2<true>)

BLAS(xssyr_in_thread, syr_in_thread<float>, syr_slice)
BLAS(xdsyr_in_thread, syr_in_thread<double>, syr_slice)

BLAS(xssyr2_in_thread, syr2_in_thread<float>, syr2_slice)
BLAS(xdsyr2_in_thread, syr2_in_thread<double>, syr2_slice)

QVX_EXPORT(qvx_lapack_ps_tq9_ssyr2_nb, signature::blas::syr2_nb<float>, syr2_panel<false>)
QVX_EXPORT(qvx_lapack_ps_tq9_dsyr2_nb, signature::blas::syr2_nb<double>, syr2_panel<false>)
QVX_EXPORT(qvx_lapack_ps_tq9_cher2_nb, signature::blas::syr2_nb<cfloat>, syr2_panel<true>)
QVX_EXPORT(qvx_lapack_ps_tq9_zher2_nb, signature::blas::syr2_nb<cdouble>, syr2_panel<true>)

QVX_EXPORT(qvx_lapack_ps_tq9_ssyr2k_nb, signature::blas::syr2k_nb<float>, syr2k_panel<false>)
QVX_EXPORT(qvx_lapack_ps_tq9_dsyr2k_nb, signature::blas::syr2k_nb<double>, syr2k_panel<false>)
QVX_EXPORT(qvx_lapack_ps_tq9_cher2k_nb, signature::blas::syr2k_nb<cfloat>, syr2k_panel<true>)
QVX_EXPORT(qvx_lapack_ps_tq9_zher2k_nb, signature::blas::syr2k_nb<cdouble>, syr2k_panel<true>)
