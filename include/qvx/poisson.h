// Helmholtz and Poisson problems, as their callers see them. A problem lives in two arrays of the
// caller, one of integers and one of numbers, and in slots for the descriptors of its transforms.
#pragma once

#include <cstddef>
#include <cstdint>

#include "qvx/trig.h"

namespace qvx {

// Where a table lies among the numbers, counted from 1.
struct poisson_table {
  std::int64_t first, last;
  bool operator==(const poisson_table&) const = default;
};

// The integers. Directions are x, y and z, or the angles phi and theta of a sphere. Shapes that
// need no second or third transform have shorter arrays.
struct poisson_problem {
  // That of the last stage. Before a commit the caller may set the steps to skip: 9 the tables, 90
  // the boundary values, 900 the scaling, or a sum of them.
  std::int64_t status;
  // 0: no messages, above 0: on the screen, below 0: in the log file
  std::int64_t error_messages, warning_messages;
  std::int64_t has_edges;    // of a sphere: 0 when theta covers all of it
  std::int64_t sides[6];     // poisson::side of the lower and the upper end of each direction
  std::int64_t sizes[3];     // intervals of the mesh
  poisson_table spectra[2];  // a sphere has the sines of theta in the second one
  poisson_table transforms[2];
  std::int64_t message_set;
  std::int64_t threads;
  poisson_table second_transforms[2];  // a periodic direction has two
  double scaled_q;                     // of a sphere: q as the last commit left it
  std::int64_t unused[12];
  // The transforms' own integers: the first ones of both directions, then the second ones.
  struct {
    trig_transform transform;
    std::int64_t unused[9];
  } blocks[4];
};
static_assert(offsetof(poisson_problem, spectra) == 13 * 8);
static_assert(offsetof(poisson_problem, second_transforms) == 23 * 8);
static_assert(offsetof(poisson_problem, blocks) == 40 * 8);
static_assert(sizeof(poisson_problem) == 120 * 8);

namespace poisson {

enum side : std::int64_t { dirichlet, neumann, periodic, unknown = -1 };

// Places in the array of numbers. Commit turns the lengths into steps of the mesh.
enum number { length = 0, lower_theta = 2, q = 3, tolerance = 4, tables = 5 };

enum status : std::int64_t {
  success = 0,
  warned = 1,
  vanished = -2,  // a step of the mesh is zero
  invalid = -100,
  transform_failed = -1000,
  wrong_stage = -10000,
  in_progress = -99999,
};

}  // namespace poisson

namespace signature::poisson {

// qvx_pdepl_tq9_{s,d}_init_helmholtz_{2d,3d}
template <class R>
using init_2d = void(const R* ax, const R* bx, const R* ay, const R* by, const std::int64_t* nx,
                     const std::int64_t* ny, const char* sides, const R* q, poisson_problem*,
                     R* numbers, std::int64_t* status);
template <class R>
using init_3d = void(const R* ax, const R* bx, const R* ay, const R* by, const R* az, const R* bz,
                     const std::int64_t* nx, const std::int64_t* ny, const std::int64_t* nz,
                     const char* sides, const R* q, poisson_problem*, R* numbers,
                     std::int64_t* status);
// qvx_pdepl_tq9_{s,d}_init_sph_{np,p}
template <class R>
using init_sphere = void(const R* phi_a, const R* phi_b, const R* theta_a, const R* theta_b,
                         const std::int64_t* np, const std::int64_t* nt, const R* q,
                         poisson_problem*, R* numbers, std::int64_t* status);

// qvx_pdepl_tq9_{s,d}_{commit_,}helmholtz_{2d,3d}
template <class R>
using run_2d = void(R* f, const R* ax, const R* bx, const R* ay, const R* by, dft_descriptor** x,
                    poisson_problem*, R* numbers, std::int64_t* status);
template <class R>
using run_3d = void(R* f, const R* ax, const R* bx, const R* ay, const R* by, const R* az,
                    const R* bz, dft_descriptor** x, dft_descriptor** y, poisson_problem*,
                    R* numbers, std::int64_t* status);
// qvx_pdepl_tq9_{s,d}_{commit_,}sph_{np,p}
template <class R>
using run_sph_np = void(R* f, dft_descriptor** handle, poisson_problem*, R* numbers,
                        std::int64_t* status);
template <class R>
using run_sph_p = void(R* f, dft_descriptor** first, dft_descriptor** second, poisson_problem*,
                       R* numbers, std::int64_t* status);

// qvx_pdepl_tq9_free_{helmholtz_2d,sph_np} and {helmholtz_3d,sph_p}
using free_one = void(dft_descriptor** handle, poisson_problem*, std::int64_t* status);
using free_two = void(dft_descriptor** first, dft_descriptor** second, poisson_problem*,
                      std::int64_t* status);

// qvx_pdepl_tq9_{s,d}_pl_print_diagnostics_{c,f}
template <class R>
using print = void(const std::int64_t* code, const poisson_problem*, const R* numbers, const char*,
                   std::int64_t);

}  // namespace signature::poisson
}  // namespace qvx
