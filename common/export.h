// Exported names. An exported name is a jump to a function, mostly a template's instance. Its type
// comes from include/qvx/, so that the compiler compares the function with what the core is told:
//
//   QVX_EXPORT(qvx_blas_tq9_xdgemv, signature::blas::gemv<double>, gemv)
//
// The compiler's manual allows no operands in the asm of a naked function, since it may need code
// to fetch one. Here there is no frame for that, and the registers hold the caller's arguments. An
// "i" operand needs none: it is a constant, printed into the instruction. An address that isn't
// one, such as that of a function in another library, doesn't compile.
#pragma once

#include "qvx/api.h"

namespace qvx {

template <class Type, Type* Function>
inline constexpr Type* exported = Function;

}  // namespace qvx

#define QVX_EXPORT(name, ...)                                  \
  extern "C" QVX_API __attribute__((naked)) void name() {      \
    asm volatile("jmp %P0" ::"i"(qvx::exported<__VA_ARGS__>)); \
  }
