// Exported LAPACK routines: LAPACK(name, type from qvx/lapack.h, routine that takes its scalars by
// value).
#pragma once

#include "common/by_address.h"
#include "common/export.h"
#include "qvx/lapack.h"

#define LAPACK(name, type, ...)        \
  QVX_EXPORT(qvx_lapack_ps_tq9_##name, \
             static_cast<qvx::signature::type*>(qvx::by_address<&__VA_ARGS__>))
