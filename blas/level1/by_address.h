// The core passes every argument by address, and first of all an address for a complex result.
// Routines that take and return values are exported through this:
//
//   QVX_EXPORT(name, &by_address<&routine>::call)
#pragma once

#include <type_traits>

#include "qvx/complex.h"

namespace qvx {

template <class A>
using passed = std::conditional_t<std::is_pointer_v<A>, A, const A*>;

template <class A>
A value(passed<A> argument) {
  if constexpr (std::is_pointer_v<A>)
    return argument;
  else
    return *argument;
}

template <auto Routine>
struct by_address;

template <class Result, class... A, Result (*Routine)(A...)>
requires(!is_complex<Result>) struct by_address<Routine> {
  static Result call(passed<A>... arguments) { return Routine(value<A>(arguments)...); }
};

template <class R, class... A, complex<R> (*Routine)(A...)>
struct by_address<Routine> {
  static void call(complex<R>* result, passed<A>... arguments) {
    *result = Routine(value<A>(arguments)...);
  }
};

}  // namespace qvx
