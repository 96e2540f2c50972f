// Which factors a length is transformed by, one in each stage.
#pragma once

#include "common/integers.h"

namespace qvx::fft {

inline constexpr int most_factors = 32;
inline constexpr int largest_factor = 89;

// Factors that have code of their own, and the cycles that a stage takes for a value. Transforms
// side by side use those up to 16.
inline constexpr int largest_row_factor = 31, largest_column_factor = 16;
inline constexpr float stage_cycles[largest_row_factor + 1] = {
    0,    0, 2.4f, 2.6f, 2.4f, 3.1f, 2.8f, 3.7f, 2.9f, 4.1f, 3.5f, 5.9f, 3.3f, 6.2f, 4.4f, 4.3f,
    3.7f, 8, 4.2f, 9,    4.3f, 0,    0,    11,   4.3f, 0,    0,    0,    0,    10,   0,    10};
constexpr bool has_stage(int factor) {
  return factor <= largest_row_factor && stage_cycles[factor] > 0;
}

struct factor_list {
  int count = 0;  // 0: the length has a larger prime
  int list[most_factors];
};

// `most`: the largest factor to try, if more than 13.
factor_list choose_factors(i64 length, int most);

// The factor to begin with when its results are to fill vectors of `lanes`, at least one. 0: none.
int choose_first_factor(i64 length, int most, int lanes);

}  // namespace qvx::fft
