// The core's own vector routines with 32-bit integers. They call the kernels, whose integers have
// 64 bits.
#include <type_traits>

#include "core/core.h"
#include "qvx/complex.h"

using namespace qvx;

namespace {

using i32 = std::int32_t;
using i64 = std::int64_t;

struct widened {
  i64 number;
  operator const i64*() const { return &number; }
};

widened widen(const i32* number) {
  return {*number};
}
template <class T>
T* widen(T* argument) {
  return argument;
}

template <class A>
using wide = std::conditional_t<std::is_same_v<A, const i32*>, const i64*, A>;

template <class Result, class... A>
Result forward(void* kernel, A... arguments) {
  return reinterpret_cast<Result (*)(wide<A>...)>(kernel)(widen(arguments)...);
}

}  // namespace

#define FORWARD(Result, name, kernel, parameters, ...)                      \
  extern "C" QVX_CORE_API Result qvx_blas_lp64_##name parameters {          \
    static void* const routine = core::find_entry("qvx_blas_tq9_" #kernel); \
    return forward<Result>(routine, __VA_ARGS__);                           \
  }

#define ALL_TYPES(p, T)                                                                            \
  FORWARD(void, p##axpy, x##p##axpy,                                                               \
          (const i32* n, const T* a, const T* x, const i32* incx, T* y, const i32* incy), n, a, x, \
          incx, y, incy)                                                                           \
  FORWARD(void, p##copy, x##p##copy,                                                               \
          (const i32* n, const T* x, const i32* incx, T* y, const i32* incy), n, x, incx, y, incy) \
  FORWARD(void, p##scal, p##scal, (const i32* n, const T* a, T* x, const i32* incx), n, a, x, incx)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

#define REAL_DOT(p, T)                                                                             \
  FORWARD(T, p##dot, x##p##dot,                                                                    \
          (const i32* n, const T* x, const i32* incx, const T* y, const i32* incy), n, x, incx, y, \
          incy)
REAL_DOT(s, float)
REAL_DOT(d, double)

#define COMPLEX_DOT(p, T)                                                                       \
  FORWARD(void, p##dotu, p##dotu,                                                               \
          (T * result, const i32* n, const T* x, const i32* incx, const T* y, const i32* incy), \
          result, n, x, incx, y, incy)
COMPLEX_DOT(c, cfloat)
COMPLEX_DOT(z, cdouble)
