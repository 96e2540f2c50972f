// The core passes every argument by address, and first of all an address for a complex result.
// Routines that take and return values are exported through this:
//
//   QVX_EXPORT(name, type, by_address<&routine>)
#pragma once

#include <type_traits>

#include "qvx/complex.h"

namespace qvx {

template <class A>
using passed = std::conditional_t<std::is_pointer_v<A>, A, const A*>;

template <class A>
A unpack(passed<A> argument) {
  if constexpr (std::is_pointer_v<A>)
    return argument;
  else
    return *argument;
}

template <auto Routine, class Result, class... A>
Result call(passed<A>... arguments) {
  return Routine(unpack<A>(arguments)...);
}

template <auto Routine, class Result, class... A>
void call_and_store(Result* result, passed<A>... arguments) {
  *result = Routine(unpack<A>(arguments)...);
}

template <auto Routine>
constexpr auto by_address = []<class Result, class... A>(Result (*)(A...)) {
  if constexpr (is_complex<Result>)
    return &call_and_store<Routine, Result, A...>;
  else
    return &call<Routine, Result, A...>;
}(Routine);

}  // namespace qvx
