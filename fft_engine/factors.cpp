#include "fft_engine/factors.h"

#include <algorithm>

namespace qvx::fft {
namespace {

struct search {
  factor_list now, best;
  float least = 1e9f;

  // Tries all sets of factors up to `most`, the largest first.
  void run(i64 rest, int most, float spent) {
    if (spent >= least) return;
    if (rest == 1) {
      least = spent;
      best = now;
      return;
    }
    for (int factor = most; factor > 1; factor--)
      if (has_stage(factor) && rest % factor == 0) {
        now.list[now.count++] = factor;
        run(rest / factor, factor, spent + stage_cycles[factor]);
        now.count--;
      }
  }
};

}  // namespace

factor_list choose_factors(i64 length, int most) {
  factor_list large;
  for (int prime : {17, 19, 23, 29, 31, 37, 41, 43, 47, 53, 59, 61, 67, 71, 73, 79, 83, 89})
    if (prime > most || !has_stage(prime))
      for (; length % prime == 0; length /= prime) large.list[large.count++] = prime;

  search small;
  small.run(length, std::max(most, 13), 0);
  factor_list& result = small.best;
  if (small.least == 1e9f || (large.count == 0 && result.count > 0)) return result;

  // Stages of large primes can't stand at either end: they neither read nor write callers' values.
  while (result.count < 2) result.list[result.count++] = 1;
  std::copy_backward(result.list + 1, result.list + result.count,
                     result.list + result.count + large.count);
  std::copy(large.list, large.list + large.count, result.list + 1);
  result.count += large.count;
  return result;
}

int choose_first_factor(i64 length, int most, int lanes) {
  const factor_list all = choose_factors(length, most);
  int best = 0;
  float most_filled = 0;
  for (int i = 0; i < all.count; i++) {
    const int factor = all.list[i], vectors = (factor + lanes - 1) / lanes;
    const float filled = float(factor) / float(vectors * lanes);
    if (factor < lanes || factor > largest_column_factor || filled <= most_filled) continue;
    best = factor;
    most_filled = filled;
  }
  return best;
}

}  // namespace qvx::fft
