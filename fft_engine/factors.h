// Which factors a length is transformed by, one in each stage.
#pragma once

#include <cstdint>

namespace qvx {

inline constexpr int most_factors = 32;
inline constexpr int largest_factor = 89;
inline constexpr int largest_kernel = 16;  // of those with code of their own

struct fft_factors {
  int count = 0;  // 0: the length has a larger prime
  int list[most_factors];
};

// `most`: the largest factor that may be no prime.
fft_factors choose_factors(std::int64_t length, int most);

// The factor to begin with when its results are to fill vectors of `lanes`, at least one. 0: none.
int first_factor(std::int64_t length, int most, int lanes);

}  // namespace qvx
