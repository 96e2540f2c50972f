// Code that is written out by the compiler.
#pragma once

#include <utility>

// For the small functions and lambdas that unrolled code consists of. Left to itself the compiler
// calls some of them, at several times the cost.
#define QVX_INLINE __attribute__((always_inline))

namespace qvx {

template <int Value>
using constant = std::integral_constant<int, Value>;

template <class Steps>
struct each_step;
template <int... I>
struct each_step<std::integer_sequence<int, I...>> {
  template <class Body>
  QVX_INLINE void operator()(Body&& body) const {
    (body(constant<I>{}), ...);
  }
};

// unroll<Count>(body) is body(constant<0>), body(constant<1>), ... As a function it would need a
// second one for the steps, and long code would take an eighth more time to compile.
template <int Count>
inline constexpr each_step<std::make_integer_sequence<int, Count>> unroll;

}  // namespace qvx
