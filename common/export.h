// Exported names. An exported name is a jump to a function, mostly a template's instance, so that
// no argument list is written twice:
//
//   QVX_EXPORT(qvx_blas_tq9_xdaxpy, &axpy<double>)
#pragma once

#include "qvx/api.h"

#define QVX_EXPORT(name, ...)                             \
  extern "C" QVX_API __attribute__((naked)) void name() { \
    asm volatile("jmp %P0" ::"i"(__VA_ARGS__));           \
  }
