// The integer for sizes, strides and offsets.
#pragma once

#include <cstdint>

namespace qvx {

using i64 = std::int64_t;

// A size without which a routine has nothing to do: by_address only calls it if there is one.
struct extent {
  i64 value;

  constexpr extent(i64 value) : value(value) {}
  constexpr operator i64() const { return value; }
};

}  // namespace qvx
