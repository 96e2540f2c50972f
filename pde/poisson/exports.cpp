// Commits and solves by name.
#include "pde/poisson/export.h"
#include "pde/poisson/stage.h"

namespace qvx::poisson {
namespace {

template <class R, auto Run>
void run_helmholtz_2d(R* f, const R* ax, const R* bx, const R* ay, const R* by, dft_descriptor** x,
                      poisson_problem* p, R* numbers, i64* status) {
  *status = Run(grid_stage<R>{{*p, numbers, f}, grid(2, *p), {ax, bx, ay, by}, {x}});
}

template <class R, auto Run>
void run_helmholtz_3d(R* f, const R* ax, const R* bx, const R* ay, const R* by, const R* az,
                      const R* bz, dft_descriptor** x, dft_descriptor** y, poisson_problem* p,
                      R* numbers, i64* status) {
  *status = Run(grid_stage<R>{{*p, numbers, f}, grid(3, *p), {ax, bx, ay, by, az, bz}, {x, y}});
}

template <class R, auto Run>
void run_sph_np(R* f, dft_descriptor** handle, poisson_problem* p, R* numbers, i64* status) {
  *status = Run(sphere_stage<R>{{*p, numbers, f}, false, {handle}});
}

template <class R, auto Run>
void run_sph_p(R* f, dft_descriptor** first, dft_descriptor** second, poisson_problem* p,
               R* numbers, i64* status) {
  *status = Run(sphere_stage<R>{{*p, numbers, f}, true, {first, second}});
}

}  // namespace

#define EXPORTS(R, name, run)                                                \
  POISSON(name##helmholtz_2d, run_2d<R>, run_helmholtz_2d<R, run##_grid<R>>) \
  POISSON(name##helmholtz_3d, run_3d<R>, run_helmholtz_3d<R, run##_grid<R>>) \
  POISSON(name##sph_np, run_sph_np<R>, run_sph_np<R, run##_sphere<R>>)       \
  POISSON(name##sph_p, run_sph_p<R>, run_sph_p<R, run##_sphere<R>>)
EXPORTS(float, s_commit_, commit)
EXPORTS(double, d_commit_, commit)
EXPORTS(float, s_, solve)
EXPORTS(double, d_, solve)

}  // namespace qvx::poisson
