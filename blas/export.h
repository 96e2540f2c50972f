// Exported BLAS routines: BLAS(name, type from qvx/blas.h, routine). The type chooses the instance
// of a template that has no other parameters.
#pragma once

#include "common/export.h"
#include "qvx/blas.h"

#define BLAS(name, ...) QVX_EXPORT(qvx_blas_tq9_##name, qvx::signature::blas::__VA_ARGS__)
