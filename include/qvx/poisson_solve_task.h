// What a solve hands to the core, and the core's steps of a solve.
#pragma once

#include <cstddef>
#include <cstdint>

#include "qvx/core.h"
#include "qvx/poisson.h"

namespace qvx {

// An array of either precision; the other pointer is null.
struct either_array {
  double* d;
  float* s;

  either_array& operator=(double* array) { return d = array, *this; }
  either_array& operator=(float* array) { return s = array, *this; }
  operator double*() const { return d; }
  operator float*() const { return s; }
};

// Aligned to 64 bytes.
struct poisson_solve_task {
  either_array grid;  // the right-hand side, then the solution
  either_array numbers;
  either_array spectrum;    // of a rectangle or sphere
  either_array spectra[2];  // of a box
  poisson_problem* problem;
  either_array sines;  // of a sphere
  double q;            // of a sphere, in its precision's place
  float q_s;
  std::int64_t sizes[3];
  std::int64_t singular;  // the solution is free up to a constant
  std::int64_t status;    // negative after a failure
  dft_descriptor* descriptor;
  dft_descriptor* descriptors[2];  // of a box
  std::int64_t unused;
  std::int64_t work[14];  // zeros for the steps to use
};
static_assert(offsetof(poisson_solve_task, problem) == 80);
static_assert(offsetof(poisson_solve_task, q) == 104);
static_assert(offsetof(poisson_solve_task, sizes) == 120);
static_assert(offsetof(poisson_solve_task, singular) == 144);
static_assert(offsetof(poisson_solve_task, descriptor) == 160);
static_assert(offsetof(poisson_solve_task, work) == 192);
static_assert(sizeof(poisson_solve_task) == 304);

}  // namespace qvx

extern "C" {

QVX_CORE_API void qvx_pdepl_pl_get_max_thread(std::int64_t* threads, std::int64_t* status);

// Each step has a routine for every pair of sides of its direction, named by the letters of the
// lower and the upper one.
#define QVX_POISSON_STEPS(step)                                                   \
  step(ft_2d) step(lu_2d) step(inv_ft_2d) step(ft_3d_x) step(ft_3d_y) step(lu_3d) \
      step(inv_ft_3d_y) step(inv_ft_3d_x)
#define QVX_POISSON_ROUTINE(name)                                 \
  QVX_CORE_API void qvx_pdepl_s_##name(qvx::poisson_solve_task*); \
  QVX_CORE_API void qvx_pdepl_d_##name(qvx::poisson_solve_task*);
#define QVX_POISSON_STEP(name)   \
  QVX_POISSON_ROUTINE(name##_dd) \
  QVX_POISSON_ROUTINE(name##_dn) \
  QVX_POISSON_ROUTINE(name##_nd) QVX_POISSON_ROUTINE(name##_nn) QVX_POISSON_ROUTINE(name##_pp)
QVX_POISSON_STEPS(QVX_POISSON_STEP)
QVX_POISSON_ROUTINE(lu_sph_2d_dd)
QVX_POISSON_ROUTINE(lu_sph_2d_pp)
#undef QVX_POISSON_STEP
#undef QVX_POISSON_ROUTINE
}
