// Exported names of routines that exist for every element type and integer width.
#pragma once

#include <cstdint>

#include "qvx/complex.h"
#include "qvx/export.h"

// The eight names of a template over the element type and the integer. The type's letter stands
// between `before` and `after`.
#define EXPORT_ALL_TYPES(before, after, routine)                     \
  EXPORT_FOUR(qvx_spblas_tq9_##before, after, routine, std::int64_t) \
  EXPORT_FOUR(qvx_spblas_lp64_tq9_##before, after, routine, std::int32_t)

#define EXPORT_FOUR(before, after, routine, integer)           \
  QVX_EXPORT(before##s##after, &routine<float, integer>)       \
  QVX_EXPORT(before##d##after, &routine<double, integer>)      \
  QVX_EXPORT(before##c##after, &routine<qvx::cfloat, integer>) \
  QVX_EXPORT(before##z##after, &routine<qvx::cdouble, integer>)
