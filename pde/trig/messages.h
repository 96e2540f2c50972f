// What goes wrong with a trigonometric transform, or is put right, as messages for the user.
#pragma once

#include "common/integers.h"
#include "qvx/trig.h"

namespace qvx::trig {

enum class message : i64 {
  commit_at_wrong_stage = 0,
  size_too_small = 1,
  unknown_type = 3,
  zero_in_table = 4,
  run_at_wrong_stage = 5,
  size_lost = 6,
  negative_tolerance = 300,
  dst1_first_not_zero = 302,
  dst1_last_not_zero = 303,
  dct3_last_not_zero = 307,
  negative_threads = 308,
  dst3_first_not_zero = 309,
  core_failed = 1001,
};

// Prints where the transform's switches say. The tolerance and the text are needed only by messages
// that show them.
template <class R>
void report(message, const trig_transform&, R tolerance = 0, const char* text = "");

}  // namespace qvx::trig
