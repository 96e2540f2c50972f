// Commit of a rectangle or box.
#include <algorithm>

#include "pde/poisson/boundary.h"
#include "pde/poisson/spectrum.h"
#include "pde/poisson/stage.h"

namespace qvx::poisson {
namespace {

// The sphere's flag only has to be small here.
template <class R>
i64 check_sides(const grid_stage<R>& s, bool flag) {
  const bool box = s.g.rank == 3;
  if (flag && std::uint64_t(s.p.has_edges) > (box ? 63 : 15))
    return s.refuse(box ? wrong_flag_of_box : wrong_flag_of_rectangle, invalid);
  for (int side = 0; side < 2 * s.g.rank; side++)
    if (s.p.sides[side] < dirichlet || s.p.sides[side] > periodic)
      return s.refuse(messages_of[side / 2].sides[side % 2], invalid);
  return success;
}

// Fixed: callers make their arrays just long enough.
void place_tables(const grid& g, poisson_problem& p) {
  const i64 nx = p.sizes[0], ny = p.sizes[1];
  i64 next = nx + 7;
  const auto place = [&](i64 extent) {
    const poisson_table t = {next, next + extent};
    next = t.last + 1;
    return t;
  };
  p.spectra[0] = {tables + 1, nx + 6};
  if (g.rank == 3) {
    p.spectra[1] = place(ny);
  } else if (pair_of(p.sides) == pair::periodic) {
    p.spectra[0] = {tables + 1, next++};
    p.spectra[1] = place(ny + 1);
  }
  for (int d = 0; d < g.last(); d++) {
    const i64 n = p.sizes[d];
    const pair ends = pair_of(p.sides + 2 * d);
    if (ends == pair::periodic) {
      p.transforms[d] = place(3 * n / 4);
      p.second_transforms[d] = place(3 * n / 4);
    } else if (g.rank == 3) {
      p.transforms[d] = place(3 * n / 2 + 1);
      if (d == 0) p.second_transforms[d] = {next - 1, next - 1};
    } else {
      p.transforms[d] = place(3 * n / 2);
      // This type needs a place more. It shares the one of the spectrum's last value, which mixed
      // sides never use.
      if (ends == pair::mixed) p.transforms[d].first--;
    }
  }
}

template <class R>
i64 commit_transforms(const grid_stage<R>& s, int d) {
  poisson_problem& p = s.p;
  const i64 n = p.sizes[d];
  R* const line = s.table(p.spectra[d]);
  const pair ends = pair_of(p.sides + 2 * d);
  if (ends != pair::periodic) {
    const i64 type = ends == pair::dirichlet ? trig::dst1
                     : ends == pair::neumann ? trig::dct1
                                             : trig::dct3;
    if (s.commit_transform(d, p.transforms[d], n, type, line, s.handles[d])) return success;
    return s.refuse(transform_not_committed, transform_failed);
  }
  // Of the first one only the tables are kept.
  if (!s.commit_transform(d, p.transforms[d], n / 2, trig::dst1, line, s.handles[d]) ||
      trig::free(s.handles[d], p.blocks[d].transform))
    return s.refuse(first_transform_not_committed, transform_failed);
  if (!s.commit_transform(2 + d, p.second_transforms[d], n / 2, trig::dct1, line, s.handles[d]))
    return s.refuse(second_transform_not_committed, transform_failed);
  return success;
}

template <class R>
i64 prepare(const grid_stage<R>& s) {
  const auto& [rank, sizes, strides] = s.g;
  const int last = s.g.last();
  R* const steps = s.numbers;
  if (const i64 failed = check_sides(s, rank == 3)) return failed;
  for (int d = 0; d < rank; d++)
    if ((s.p.sides[2 * d] == periodic) != (s.p.sides[2 * d + 1] == periodic))
      return s.refuse(messages_of[d].pair, invalid);
  for (int d = 0; d < rank; d++) {
    if (!(steps[d] > 0)) return s.refuse(messages_of[d].length, invalid);
    steps[d] /= R(sizes[d]);
  }
  const double q = s.numbers[number::q];
  if (q < 0) report(negative_q, s.p, s.numbers);

  place_tables(s.g, s.p);
  for (int d = 0; d < last; d++)
    if (const i64 failed = commit_transforms(s, d)) return failed;
  for (int d = 0; d < last; d++) {
    if (steps[d] == 0) return s.refuse(spectrum_failed, vanished);
    // Together the spectra make the diagonal of the tridiagonal systems.
    const double constant = 2.0 / last + (d == 0 ? q * steps[last] * steps[last] : 0);
    fill_spectrum(s.table(s.p.spectra[d]), sizes[d], pair_of(s.p.sides + 2 * d),
                  double(steps[last]) / steps[d], constant);
  }
  return q < 0 ? warned : success;
}

template <class R>
i64 commit(const grid_stage<R>& s) {
  const bool box = s.g.rank == 3;
  const commit_steps steps(s.p.status);
  if (!steps.valid) return s.refuse(wrong_stage_of_grid, wrong_stage);
  if (steps.none()) return success;
  for (int d = 0; d < s.g.rank; d++)
    if (s.p.sizes[d] < 1) return s.refuse(messages_of[d].size, invalid);

  const i64 result = steps.tables ? prepare(s) : success;
  if (result < 0) return result;
  if (steps.scaling) {
    const R step = s.numbers[s.g.last()], factor = step * step;
    if (!(step > 0)) return s.refuse(box ? no_step_of_box : no_step_of_rectangle, invalid);
    std::for_each(s.f, s.f + s.g.nodes(), [=](R& value) { value *= factor; });
  }
  if (steps.boundary) {
    if (const i64 failed = steps.tables ? success : check_sides(s, true)) return failed;
    fold_boundary(s.g, s.p, s.numbers, s.sides, s.f);
  }
  return result;
}

}  // namespace

template <class R>
i64 commit_grid(const grid_stage<R>& s) {
  return s.p.status = commit(s);
}
template i64 commit_grid(const grid_stage<float>&);
template i64 commit_grid(const grid_stage<double>&);

}  // namespace qvx::poisson
