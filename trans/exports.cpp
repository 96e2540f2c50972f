// The exported copies, transpositions and sums of matrices.
#include "common/export.h"
#include "qvx/trans_core.h"
#include "trans/in_place.h"
#include "trans/out_of_place.h"

using namespace qvx;
using namespace qvx::trans;

QVX_EXPORT(qvx_trans_tq9_qvx_somatcopy, &omatcopy<float, &qvx_trans_qvx_somatcopy2_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_domatcopy, &omatcopy<double, &qvx_trans_qvx_domatcopy2_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_comatcopy, &omatcopy<cfloat, &qvx_trans_qvx_comatcopy2_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_zomatcopy, &omatcopy<cdouble, &qvx_trans_qvx_zomatcopy2_par>)

QVX_EXPORT(qvx_trans_tq9_qvx_somatcopy2, &omatcopy2<float, &qvx_trans_qvx_somatcopy2_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_domatcopy2, &omatcopy2<double, &qvx_trans_qvx_domatcopy2_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_comatcopy2, &omatcopy2<cfloat, &qvx_trans_qvx_comatcopy2_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_zomatcopy2, &omatcopy2<cdouble, &qvx_trans_qvx_zomatcopy2_par>)

QVX_EXPORT(qvx_trans_tq9_qvx_somatcopy2_seq, &omatcopy2_seq<float>)
QVX_EXPORT(qvx_trans_tq9_qvx_domatcopy2_seq, &omatcopy2_seq<double>)
QVX_EXPORT(qvx_trans_tq9_qvx_comatcopy2_seq, &omatcopy2_seq<cfloat>)
QVX_EXPORT(qvx_trans_tq9_qvx_zomatcopy2_seq, &omatcopy2_seq<cdouble>)

QVX_EXPORT(qvx_trans_tq9_qvx_simatcopy, &imatcopy<float, &qvx_trans_qvx_simatcopy_square_t_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_dimatcopy, &imatcopy<double, &qvx_trans_qvx_dimatcopy_square_t_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_cimatcopy, &imatcopy<cfloat, &qvx_trans_qvx_cimatcopy_square_t_par>)
QVX_EXPORT(qvx_trans_tq9_qvx_zimatcopy, &imatcopy<cdouble, &qvx_trans_qvx_zimatcopy_square_t_par>)

QVX_EXPORT(qvx_trans_tq9_qvx_somatadd, &omatadd<float>)
QVX_EXPORT(qvx_trans_tq9_qvx_domatadd, &omatadd<double>)
QVX_EXPORT(qvx_trans_tq9_qvx_comatadd, &omatadd<cfloat>)
QVX_EXPORT(qvx_trans_tq9_qvx_zomatadd, &omatadd<cdouble>)
