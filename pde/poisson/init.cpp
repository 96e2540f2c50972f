// The beginning of a problem. It checks nothing, that is the commit's affair.
#include <cmath>
#include <numbers>

#include "common/integers.h"
#include "common/letters.h"
#include "pde/poisson/export.h"
#include "qvx/poisson_solve_task.h"

namespace qvx::poisson {
namespace {

// What all inits have in common. A message is switched on until the caller says otherwise. The
// tolerances are fixed, also the one that a box has in single precision: callers read them.
template <class R>
void init(poisson_problem& p, R* numbers, R q, R tolerance, i64* status) {
  p.error_messages = p.warning_messages = 1;
  p.message_set = 1;
  p.spectra[0].first = 0;  // until the commit, there are no tables
  numbers[number::q] = q;
  numbers[number::tolerance] = tolerance;
  qvx_pdepl_pl_get_max_thread(&p.threads, status);
  *status = p.status = success;
}

void set_sides(poisson_problem& p, const char* letters, int count) {
  p.has_edges = 0;
  for (int i = 0; i < count; i++)
    p.sides[i] = is_letter(letters + i, 'D')   ? dirichlet
                 : is_letter(letters + i, 'N') ? neumann
                 : is_letter(letters + i, 'P') ? periodic
                                               : unknown;
}

template <class R>
void init_helmholtz_2d(const R* ax, const R* bx, const R* ay, const R* by, const i64* nx,
                       const i64* ny, const char* sides, const R* q, poisson_problem* p, R* numbers,
                       i64* status) {
  set_sides(*p, sides, 4);
  p->sizes[0] = *nx, p->sizes[1] = *ny;
  numbers[0] = *bx - *ax, numbers[1] = *by - *ay;
  init(*p, numbers, *q, R(sizeof(R) == 8 ? 1e-10 : 1e-4), status);
}

template <class R>
void init_helmholtz_3d(const R* ax, const R* bx, const R* ay, const R* by, const R* az, const R* bz,
                       const i64* nx, const i64* ny, const i64* nz, const char* sides, const R* q,
                       poisson_problem* p, R* numbers, i64* status) {
  set_sides(*p, sides, 6);
  p->sizes[0] = *nx, p->sizes[1] = *ny, p->sizes[2] = *nz;
  numbers[0] = *bx - *ax, numbers[1] = *by - *ay, numbers[2] = *bz - *az;
  init(*p, numbers, *q, R(1e-10), status);
}

template <class R, bool Periodic>
void init_sphere(const R* phi_a, const R* phi_b, const R* theta_a, const R* theta_b, const i64* np,
                 const i64* nt, const R* q, poisson_problem* p, R* numbers, i64* status) {
  const R near = R(sizeof(R) == 8 ? 1e-10 : 1e-4);
  const bool whole =
      std::fabs(*theta_a) <= near && std::fabs(std::numbers::pi_v<R> - *theta_b) <= near;
  p->has_edges = !(Periodic && whole);
  p->sizes[0] = *np, p->sizes[1] = *nt;
  numbers[0] = *phi_b - *phi_a, numbers[1] = *theta_b - *theta_a;
  numbers[lower_theta] = *theta_a;
  init(*p, numbers, *q, near, status);
}

}  // namespace

#define INITS(R, letter)                                               \
  POISSON(letter##_init_helmholtz_2d, init_2d<R>, init_helmholtz_2d)   \
  POISSON(letter##_init_helmholtz_3d, init_3d<R>, init_helmholtz_3d)   \
  POISSON(letter##_init_sph_np, init_sphere<R>, init_sphere<R, false>) \
  POISSON(letter##_init_sph_p, init_sphere<R>, init_sphere<R, true>)
INITS(float, s)
INITS(double, d)

}  // namespace qvx::poisson
