// The integer for sizes, strides and offsets.
#pragma once

#include <cstdint>

namespace qvx {

using i64 = std::int64_t;

}  // namespace qvx
