// What goes wrong with a problem, or deserves a warning, as messages for the user.
#pragma once

#include "common/integers.h"
#include "qvx/poisson.h"

namespace qvx::poisson {

enum message : i64 {
  wrong_flag_of_rectangle = 5,
  wrong_stage_of_grid = 12,
  no_such_step = 13,
  rectangle_not_released = 14,
  no_step_of_rectangle = 15,
  wrong_flag_of_box = 19,
  transform_not_committed = 24,
  transform_step_failed = 25,
  spectrum_failed = 26,
  tridiagonal_step_failed = 26,
  transform_step_of_box_failed = 31,
  box_not_released = 32,
  no_step_of_box = 33,
  solution_shifted = 900,
  tables_moved = 903,
  negative_q = 904,
  size_of_sphere = 10000,    // and the next one for theta
  length_of_sphere = 10003,  // the same
  wrong_warning_switch = 10009,
  wrong_stage_of_sphere = 10012,
  sphere_not_released = 10014,
  no_step_of_sphere = 10015,
  scaling_of_sphere_failed = 10016,
  first_transform_not_committed = 10024,
  spectrum_of_sphere_failed = 10026,
  second_transform_not_committed = 10030,
  periodic_sphere_not_released = 10032,
  odd_size = 10202,
  negative_q_of_sphere = 10904,
};

// Those about a direction of a rectangle or box.
struct direction_messages {
  i64 size, length, sides[2], pair;
};
constexpr direction_messages messages_of[] = {
    {0, 3, {6, 7}, 10067}, {1, 4, {8, 9}, 10089}, {11, 18, {20, 21}, 10020}};

// Prints where the problem's switches say, if anywhere.
template <class R>
void report(i64 code, const poisson_problem&, const R* numbers);

// For routines without a precision, whose messages show no numbers.
inline void report(i64 code, const poisson_problem& problem) {
  report<double>(code, problem, nullptr);
}

}  // namespace qvx::poisson
