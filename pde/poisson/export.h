// Exported routines of the Poisson solver: POISSON(name, type from qvx/poisson.h, routine).
#pragma once

#include "common/export.h"
#include "qvx/poisson.h"

#define POISSON(name, ...) QVX_EXPORT(qvx_pdepl_tq9_##name, qvx::signature::poisson::__VA_ARGS__)
