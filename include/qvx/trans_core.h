// What matrix copies call in the core.
#pragma once

#include "qvx/complex.h"
#include "qvx/core.h"
#include "qvx/trans.h"

extern "C" {

// The first copies a matrix by calls of the library's ...omatcopy2_seq for parts of it.
#define QVX_TRANS_DRIVERS(p, T)                                               \
  QVX_CORE_API qvx::signature::omatcopy2<T> qvx_trans_qvx_##p##omatcopy2_par; \
  QVX_CORE_API qvx::signature::square_driver<T> qvx_trans_qvx_##p##imatcopy_square_t_par;
QVX_TRANS_DRIVERS(s, float)
QVX_TRANS_DRIVERS(d, double)
QVX_TRANS_DRIVERS(c, qvx::cfloat)
QVX_TRANS_DRIVERS(z, qvx::cdouble)
#undef QVX_TRANS_DRIVERS
}
