// The exported copies, transpositions and sums of matrices.
#include "common/export.h"
#include "qvx/trans_core.h"
#include "trans/in_place.h"
#include "trans/out_of_place.h"

using namespace qvx;
using namespace qvx::trans;

#define TRANS(name, type, ...) QVX_EXPORT(qvx_trans_tq9_qvx_##name, signature::type, __VA_ARGS__)

#define ALL_TYPES(p, T)                                                                   \
  TRANS(p##omatcopy, omatcopy<T>, omatcopy<T, &qvx_trans_qvx_##p##omatcopy2_par>)         \
  TRANS(p##omatcopy2, omatcopy2<T>, omatcopy2<T, &qvx_trans_qvx_##p##omatcopy2_par>)      \
  TRANS(p##omatcopy2_seq, omatcopy2<T>, omatcopy2_seq)                                    \
  TRANS(p##imatcopy, imatcopy<T>, imatcopy<T, &qvx_trans_qvx_##p##imatcopy_square_t_par>) \
  TRANS(p##omatadd, omatadd<T>, omatadd)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)
