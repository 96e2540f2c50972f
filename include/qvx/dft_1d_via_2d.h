// One long complex line, done as a matrix of N1 rows and N2 columns. A core that shares such a line
// among threads reads the record.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qvx {

struct dft_descriptor;

struct dft_1d_via_2d_data {
  std::uint64_t N1, N2;  // N1 <= N2; their product is the line's length N
  std::uint64_t ld1,
      ld2;  // distances that keep neighbouring columns or rows out of each other's way
  dft_descriptor *dft_n1, *dft_n2;  // committed transforms of these lengths; one if they are equal
  // N1 + N2 values exp(-2 pi i k^2 / (4 N)), k from 0, behind some mirrored ones, so that k may be
  // negative: 4 in double, 8 in single precision.
  void* chirp;
  std::uint32_t mode;  // 0: work memory as large as the data is welcome; 1: it isn't
};
static_assert(sizeof(dft_1d_via_2d_data) == 64);
static_assert(offsetof(dft_1d_via_2d_data, ld1) == 16);
static_assert(offsetof(dft_1d_via_2d_data, dft_n1) == 32);
static_assert(offsetof(dft_1d_via_2d_data, chirp) == 48);
static_assert(offsetof(dft_1d_via_2d_data, mode) == 56);

}  // namespace qvx
