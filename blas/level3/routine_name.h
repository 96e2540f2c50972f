// The name under which the core reports that a routine's work memory is missing.
#pragma once

#include "qvx/complex.h"

namespace qvx::level3 {

template <class T>
constexpr const char* routine_name(const char* s, const char* d, const char* c, const char* z) {
  constexpr bool single = sizeof(real_of<T>) == sizeof(float);
  return is_complex<T> ? (single ? c : z) : (single ? s : d);
}

}  // namespace qvx::level3
