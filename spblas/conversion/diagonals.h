// Where the stored diagonals of a triangle stand in a list of distances from the main diagonal.
#pragma once

#include <algorithm>

namespace qvx::spblas::conversion {

// The distances increase; positions count from 1. The status is -1 when the main diagonal is
// needed, but not stored.
template <bool Upper, bool Unit, class I>
void find_diagonals(const I* distances, const I* count, I* first_beside, I* last_beside, I* first,
                    I* last, I* status) {
  const I n = *count;
  const I* main = std::find_if(distances, distances + n, [](I distance) { return distance >= 0; });
  const bool stored = main != distances + n && *main == 0;
  const I position = I(main - distances) + 1;
  *first = Upper ? position : 1;
  *last = Upper ? n : position;
  // The unit solves do without the main diagonal, so the first distance above may stand in its
  // place. A position beyond the list would be read.
  *first_beside = Upper ? std::min<I>(Unit && !stored ? position : position + 1, n) : 1;
  *last_beside = Upper ? n : position - 1;
  *status = Unit || stored ? 0 : -1;
}

}  // namespace qvx::spblas::conversion
