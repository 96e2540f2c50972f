// Exported LAPACK routines, which take their scalars by value here. Most are called like their
// types in qvx/lapack.h:
//
//   LAPACK(dgtts2, gtts2<double>)
//   LAPACK_TYPED(xclanhe, lansy<cfloat>, lansy<true, cfloat>)
#pragma once

#include "common/by_address.h"
#include "common/export.h"
#include "qvx/lapack.h"

#define LAPACK(name, routine) LAPACK_TYPED(name, routine, routine)
#define LAPACK_TYPED(name, type, ...)                        \
  QVX_EXPORT(qvx_lapack_ps_tq9_##name, qvx::signature::type, \
             qvx::by_address<&qvx::lapack::__VA_ARGS__>)
