// What the singular-value routines call in the core.
#pragma once

#include <cstdint>

#include "qvx/core.h"

extern "C" {

// The i-th root of the secular equation with two poles, as `lasd4` finds it for more: delta and
// work receive d(j) - sigma and d(j) + sigma.
#define QVX_LASD5(name, R)                                                                      \
  QVX_CORE_API void name(const std::int64_t* i, const R* d, const R* z, R* delta, const R* rho, \
                         R* sigma, R* work);
QVX_LASD5(qvx_lapack_slasd5, float)
QVX_LASD5(qvx_lapack_dlasd5, double)
#undef QVX_LASD5

// The root of rho + z(1) / (d(1) - x) + z(2) / (d(2) - x) + z(3) / (d(3) - x) between d(2) and d(3)
// if `upper` is 1, between d(1) and d(2) if it is 0. `value` is the function at zero, which lies in
// that interval. `info` becomes 0 when the root was found.
#define QVX_LAED6(name, R)                                                                       \
  QVX_CORE_API void name(const std::int64_t* iteration, const std::int64_t* upper, const R* rho, \
                         const R* d, const R* z, const R* value, R* root, std::int64_t* info);
QVX_LAED6(qvx_lapack_slaed6, float)
QVX_LAED6(qvx_lapack_dlaed6, double)
#undef QVX_LAED6
}
