// The core's own vector routines with 32-bit integers. They call the kernels, whose integers have
// 64 bits.
#include "qvx/blas.h"

#include <type_traits>

#include "common/export.h"
#include "core/core.h"

using namespace qvx;
namespace blas = signature::blas;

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

template <const char* Kernel, class Result, class... A>
Result forward(A... arguments) {
  static const auto kernel = core::entry<Result(wide<A>...)>(Kernel);
  return kernel(widen(arguments)...);
}

}  // namespace

#define FORWARD(name, kernel, ...)                             \
  constexpr char kernel_of_##name[] = "qvx_blas_tq9_" #kernel; \
  QVX_EXPORT(qvx_blas_lp64_##name, __VA_ARGS__, forward<kernel_of_##name>)

#define ALL_TYPES(p, T)                            \
  FORWARD(p##axpy, x##p##axpy, blas::axpy<T, i32>) \
  FORWARD(p##copy, x##p##copy, blas::copy<T, i32>) \
  FORWARD(p##scal, p##scal, blas::scal<T, T, i32>)
ALL_TYPES(s, float)
ALL_TYPES(d, double)
ALL_TYPES(c, cfloat)
ALL_TYPES(z, cdouble)

FORWARD(sdot, xsdot, blas::dot<float, float, i32>)
FORWARD(ddot, xddot, blas::dot<double, double, i32>)
FORWARD(cdotu, cdotu, blas::complex_dot<cfloat, i32>)
FORWARD(zdotu, zdotu, blas::complex_dot<cdouble, i32>)
