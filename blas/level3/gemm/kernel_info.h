// The constants of the packed multiply, one record per element type. Fixed: the core finds them in
// its descriptors. The library's own multiply has another tile (tile.h).
#pragma once

#include <cstdint>

#include "common/integers.h"
#include "qvx/complex.h"

namespace qvx::gemm {

struct kernel_info {
  i64 m_r, n_r, k_u;        // register tile; packed depths are multiples of k_u
  std::uint32_t w_mult;     // size of the kernel's work buffer, in panels of B
  i64 min_m, min_n, min_k;  // smaller shapes aren't worth packing
  std::uint32_t mode_mask;  // supported partition modes, bit value = mode
  // Block sizes: rows for a cache of up to 4 MiB and above, most columns.
  i64 small_mb, large_mb, most_nb;
};

template <class T>
inline constexpr kernel_info info = {};
template <>
inline constexpr kernel_info info<float> = {4, 8, 4, 2, 4, 4, 4, 0x7e, 768, 1280, 5000};
template <>
inline constexpr kernel_info info<double> = {2, 8, 4, 1, 4, 4, 4, 0x7e, 384, 640, 5000};
template <>
inline constexpr kernel_info info<cfloat> = {2, 4, 4, 2, 2, 4, 4, 0x6a, 320, 512, 5000};
template <>
inline constexpr kernel_info info<cdouble> = {1, 4, 4, 1, 2, 4, 4, 0x6a, 160, 256, 2000};

constexpr i64 round_up(i64 x, i64 step) {
  return (x + step - 1) / step * step;
}

}  // namespace qvx::gemm
