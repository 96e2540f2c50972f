// Exported names. An exported name is a jump to a function, mostly a template's instance. Its type
// comes from include/qvx/, so that the compiler compares the function with what a core is told, and
// no argument list is written twice:
//
//   QVX_EXPORT(qvx_blas_tq9_xdgemv, signature::blas::gemv<double>, &gemv<double>)
//
// The compiler's manual warns of operands in a naked function: to fetch one it may need a frame or
// a register, and here there is no frame, and the registers hold the caller's arguments. An "i"
// operand never needs code. It is a constant that is printed into the instruction, and an address
// that isn't one, such as that of another library's function, is an error.
#pragma once

#include "qvx/api.h"

namespace qvx {

template <class Type, Type* Function>
consteval Type* exported() {
  return Function;
}
template <auto Function>
consteval auto exported() {
  return Function;
}

}  // namespace qvx

#define QVX_EXPORT(name, ...)                                    \
  extern "C" QVX_API __attribute__((naked)) void name() {        \
    asm volatile("jmp %P0" ::"i"(qvx::exported<__VA_ARGS__>())); \
  }
