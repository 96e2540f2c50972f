// Trigonometric transforms, as their callers see them. A transform lives in two arrays of the
// caller, one of integers and one of numbers, and in a slot for the descriptor of a real transform.
#pragma once

#include <cstddef>
#include <cstdint>

#include "qvx/dft_descriptor.h"

namespace qvx {

// The integers.
struct trig_transform {
  std::int64_t size;  // n
  // 0: no messages, above 0: on the screen, below 0: in the log file
  std::int64_t error_messages, warning_messages;
  std::int64_t unused[2];
  std::int64_t type;  // trig::type
  std::int64_t status;
  std::int64_t with_tables;  // 0: commit only checks
  std::int64_t message_set;
  std::int64_t threads;
  std::int64_t raw;  // not 0: no boundary values, no scaling
};
static_assert(offsetof(trig_transform, type) == 5 * 8 && sizeof(trig_transform) == 11 * 8);

namespace trig {

// The line f has the places 0 to n; those of the last two types 0 to n - 1.
enum type : std::int64_t {
  dst1,
  dct1,
  dct3,  // backwards DCT-II
  dst3,  // backwards DST-II
  dct4,
  dst4,
};

enum status : std::int64_t {
  success = 0,
  boundary_not_zero = 1,  // the transform is committed, and these two add up
  corrected = 10,
  invalid = -100,
  zero_in_table = -200,
  core_failed = -1000,
  wrong_stage = -10000,
  in_progress = -99999,
};

}  // namespace trig

namespace signature::trig {

// qvx_pdett_tq9_{s,d}_init_trig_transform
template <class R>
using init = void(const std::int64_t* n, const std::int64_t* type, trig_transform*, R* numbers,
                  std::int64_t* status);

// qvx_pdett_tq9_{s,d}_{commit,forward,backward}_trig_transform
template <class R>
using run = void(R* f, dft_descriptor** handle, trig_transform*, R* numbers, std::int64_t* status);

// qvx_pdett_tq9_free_trig_transform
using free = void(dft_descriptor** handle, trig_transform*, std::int64_t* status);

}  // namespace signature::trig
}  // namespace qvx
