// The core passes every argument by address, and first of all an address for a complex result.
// Routines that take and return values are exported through this:
//
//   QVX_EXPORT(name, type, by_address<&routine>)
//
// If an argument of type `extent` is below 1, the result is 0, and only such arguments are read.
#pragma once

#include <type_traits>

#include "common/integers.h"
#include "qvx/complex.h"

namespace qvx {

template <class A>
using number = std::conditional_t<std::is_same_v<A, extent>, i64, A>;
template <class A>
using passed = std::conditional_t<std::is_pointer_v<A>, A, const number<A>*>;

template <class A>
bool is_empty([[maybe_unused]] passed<A> argument) {
  if constexpr (std::is_same_v<A, extent>)
    return *argument < 1;
  else
    return false;
}

template <class A>
A unpack(passed<A> argument) {
  if constexpr (std::is_pointer_v<A>)
    return argument;
  else
    return *argument;
}

template <auto Routine, class Result, class... A>
Result call(passed<A>... arguments) {
  if ((is_empty<A>(arguments) || ...)) return Result();
  return Routine(unpack<A>(arguments)...);
}

template <auto Routine, class Result, class... A>
void call_and_store(Result* result, passed<A>... arguments) {
  *result = call<Routine, Result, A...>(arguments...);
}

template <auto Routine>
constexpr auto by_address = []<class Result, class... A>(Result (*)(A...)) {
  if constexpr (is_complex<Result>)
    return &call_and_store<Routine, Result, A...>;
  else
    return &call<Routine, Result, A...>;
}(Routine);

}  // namespace qvx
