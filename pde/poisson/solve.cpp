// Solves. The core does the work, in a few steps on one record.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "pde/poisson/sphere.h"
#include "qvx/poisson_solve_task.h"

namespace qvx::poisson {
namespace {

// The routines of a step by pair of sides: twice the lower one's code and once the upper one's.
struct step_routines {
  void (*s[7])(poisson_solve_task*);
  void (*d[7])(poisson_solve_task*);
};
constexpr i64 no_pair = -1, dirichlet_pair = 0, neumann_pair = 3, periodic_pair = 6;

#define BY_PAIR(step)                                                                           \
  {                                                                                             \
    qvx_pdepl_##step##_dd, qvx_pdepl_##step##_dn, qvx_pdepl_##step##_nd, qvx_pdepl_##step##_nn, \
        nullptr, nullptr, qvx_pdepl_##step##_pp                                                 \
  }
#define ROUTINES(step) constexpr step_routines step = {BY_PAIR(s_##step), BY_PAIR(d_##step)};
QVX_POISSON_STEPS(ROUTINES)
constexpr step_routines lu_sph_2d = {
    {qvx_pdepl_s_lu_sph_2d_dd, {}, {}, {}, {}, {}, qvx_pdepl_s_lu_sph_2d_pp},
    {qvx_pdepl_d_lu_sph_2d_dd, {}, {}, {}, {}, {}, qvx_pdepl_d_lu_sph_2d_pp}};

template <class R>
class solving {
 public:
  explicit solving(const stage<R>& s) : s_(s) {
    s.p.status = in_progress;
    task.grid = s.f;
    task.numbers = s.numbers;
    task.problem = &s.p;
    std::copy(s.p.sizes, s.p.sizes + 3, task.sizes);
  }

  // All steps are called, also after a failure.
  void run(const step_routines& step, i64 pair, i64 message_of_failure) {
    const auto& routines = sizeof(R) == 8 ? step.d : step.s;
    if (pair < 0 || pair > periodic_pair || !routines[pair]) {
      task.status = missing;
      return;
    }
    routines[pair](&task);
    if (task.status < 0) task.status = s_.refuse(message_of_failure, invalid);
  }

  i64 finish(i64 nodes) {
    if (task.status == missing) return s_.refuse(no_such_step, invalid);
    if (task.status || !task.singular) return task.status;
    report(solution_shifted, s_.p, s_.numbers);
    subtract_mean(s_.f, nodes);
    return warned;
  }

  alignas(64) poisson_solve_task task = {};

 private:
  static constexpr i64 missing = 7;

  // Sums of long rows of numbers lose digits, those of blocks don't.
  static void subtract_mean(R* f, i64 nodes) {
    constexpr i64 block = 1024;
    double sum = 0;
    for (i64 i = 0; i < nodes; i += block)
      sum += std::accumulate(f + i, f + std::min(i + block, nodes), 0.0);
    const R mean = R(sum / double(nodes));
    std::for_each(f, f + nodes, [=](R& value) { value -= mean; });
  }

  const stage<R>& s_;
};

// `slots` are those whose transforms the solve needs. A free leaves them empty.
bool is_committed(const poisson_problem& p, dft_descriptor** const* slots, int count) {
  return (p.status == success || p.status == warned) && has_tables(p) &&
         std::all_of(slots, slots + count, [](dft_descriptor** slot) { return *slot; });
}

template <class R>
i64 solve(const grid_stage<R>& s) {
  const poisson_problem& p = s.p;
  const int last = s.g.last();
  if (!is_committed(p, s.handles, last)) return s.refuse(wrong_stage_of_grid, wrong_stage);
  for (int d = 0; d <= last; d++)
    if (p.sizes[d] < 1) return s.refuse(messages_of[d].size, invalid);

  solving<R> work(s);
  i64 pairs[3] = {};
  bool open = true;  // without a Dirichlet side
  for (int d = 0; d <= last; d++) {
    pairs[d] = 2 * p.sides[2 * d] + p.sides[2 * d + 1];
    open &= pairs[d] == neumann_pair || pairs[d] == periodic_pair;
  }
  R diagonal = 0;  // of the constant's tridiagonal system, beside which there is -1 twice
  for (int d = 0; d < last; d++) diagonal += *s.table(p.spectra[d]);
  work.task.singular = open && std::fabs(double(diagonal) - 2) <= double(s.numbers[tolerance]);

  if (s.g.rank == 2) {
    work.task.spectrum = s.table(p.spectra[0]);
    work.task.descriptor = *s.handles[0];
    work.run(ft_2d, pairs[0], transform_step_failed);
    work.run(lu_2d, pairs[1], tridiagonal_step_failed);
    work.run(inv_ft_2d, pairs[0], transform_step_failed);
  } else {
    for (int d = 0; d < 2; d++) {
      work.task.spectra[d] = s.table(p.spectra[d]);
      work.task.descriptors[d] = *s.handles[d];
    }
    work.run(ft_3d_x, pairs[0], transform_step_of_box_failed);
    work.run(ft_3d_y, pairs[1], transform_step_of_box_failed);
    work.run(lu_3d, pairs[2], tridiagonal_step_failed);
    work.run(inv_ft_3d_y, pairs[1], transform_step_of_box_failed);
    work.run(inv_ft_3d_x, pairs[0], transform_step_of_box_failed);
  }
  const i64 status = work.finish(s.g.nodes());
  if (status != success && status != warned) return status;
  for (int side = 0; side < 2 * s.g.rank; side++)
    if (p.sides[side] == dirichlet)
      s.g.on_side(side, s.f, [&](R& node, i64, i64 k) { node = s.sides[side][k]; });
  return status;
}

template <class R>
i64 solve(const sphere_stage<R>& s) {
  const poisson_problem& p = s.p;
  dft_descriptor** const* const slot = s.handles + s.periodic;
  if (!is_committed(p, slot, 1)) return s.refuse(wrong_stage_of_sphere, wrong_stage);
  for (int d = 0; d < 2; d++)
    if (p.sizes[d] < 1) return s.refuse(size_of_sphere + d, invalid);

  const sphere_tables stored = {p.spectra[0], p.spectra[1], p.transforms[0],
                                s.periodic ? p.second_transforms[0] : poisson_table{}};
  const bool moved = stored != sphere_tables_of(p, s.periodic);
  if (moved) report(tables_moved, p, s.numbers);

  solving<R> work(s);
  work.task.spectrum = s.table(p.spectra[0]);
  work.task.sines = s.table(p.spectra[1]);
  work.task.q = s.numbers[q], work.task.q_s = float(s.numbers[q]);
  work.task.descriptor = **slot;
  // Only the whole sphere has no boundary.
  work.task.singular = s.periodic && !p.has_edges && std::fabs(s.numbers[q]) < s.numbers[tolerance];

  const i64 phi = s.periodic ? periodic_pair : dirichlet_pair;
  i64 theta = dirichlet_pair;
  if (s.periodic && p.has_edges != 1) theta = p.has_edges ? no_pair : periodic_pair;
  work.run(ft_2d, phi, transform_step_failed);
  work.run(lu_sph_2d, theta, tridiagonal_step_failed);
  work.run(inv_ft_2d, phi, transform_step_failed);
  const i64 status = work.finish((p.sizes[0] + 1) * (p.sizes[1] + 1));
  return status == success && moved ? warned : status;
}

}  // namespace

// The warning about a rectangle or box is only for this call.
template <class R>
i64 solve_grid(const grid_stage<R>& s) {
  const i64 status = solve(s);
  s.p.status = status == warned ? success : status;
  return status;
}
template i64 solve_grid(const grid_stage<float>&);
template i64 solve_grid(const grid_stage<double>&);

template <class R>
i64 solve_sphere(const sphere_stage<R>& s) {
  return s.p.status = solve(s);
}
template i64 solve_sphere(const sphere_stage<float>&);
template i64 solve_sphere(const sphere_stage<double>&);

}  // namespace qvx::poisson
