// Code that is written out by the compiler.
#pragma once

#include <utility>

// For the small functions and lambdas that unrolled code consists of. Left to itself the compiler
// calls some of them, at several times the cost.
#define QVX_INLINE __attribute__((always_inline))

namespace qvx {

template <int Value>
using constant = std::integral_constant<int, Value>;

// body(constant<0>), body(constant<1>), ...
template <int Count, class Body>
QVX_INLINE inline void unroll(Body&& body) {
  [&]<int... I>(std::integer_sequence<int, I...>) QVX_INLINE {
    (body(constant<I>{}), ...);
  }
  (std::make_integer_sequence<int, Count>{});
}

}  // namespace qvx
