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

BLAS(xssyr, syr<float>, syr)
BLAS(xdsyr, syr<double>, syr)
BLAS(cher, syr<cfloat>, syr)
BLAS(zher, syr<cdouble>, syr)

BLAS(sspr, spr<float>, spr)
BLAS(dspr, spr<double>, spr)
BLAS(chpr, spr<cfloat>, spr)
BLAS(zhpr, spr<cdouble>, spr)
QVX_EXPORT(qvx_lapack_ps_tq9_cspr, signature::blas::spr<cfloat, cfloat>, spr<cfloat, false>)

BLAS(xssyr2, syr2<float>, syr2)
BLAS(xdsyr2, syr2<double>, syr2)
BLAS(cher2, syr2<cfloat>, syr2)
BLAS(zher2, syr2<cdouble>, syr2)

BLAS(sspr2, spr2<float>, spr2)
BLAS(dspr2, spr2<double>, spr2)
BLAS(chpr2, spr2<cfloat>, spr2)
BLAS(zhpr2, spr2<cdouble>, spr2)

BLAS(xssyr_in_thread, syr_in_thread<float>, syr_slice)
BLAS(xdsyr_in_thread, syr_in_thread<double>, syr_slice)

BLAS(xssyr2_in_thread, syr2_in_thread<float>, syr2_slice)
BLAS(xdsyr2_in_thread, syr2_in_thread<double>, syr2_slice)

QVX_EXPORT(qvx_lapack_ps_tq9_ssyr2_nb, signature::blas::syr2_nb<float>, syr2_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_dsyr2_nb, signature::blas::syr2_nb<double>, syr2_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_cher2_nb, signature::blas::syr2_nb<cfloat>, syr2_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_zher2_nb, signature::blas::syr2_nb<cdouble>, syr2_panel)

QVX_EXPORT(qvx_lapack_ps_tq9_ssyr2k_nb, signature::blas::syr2k_nb<float>, syr2k_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_dsyr2k_nb, signature::blas::syr2k_nb<double>, syr2k_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_cher2k_nb, signature::blas::syr2k_nb<cfloat>, syr2k_panel)
QVX_EXPORT(qvx_lapack_ps_tq9_zher2k_nb, signature::blas::syr2k_nb<cdouble>, syr2k_panel)
