// Commit of a sphere or a part of one.
#include <cmath>

#include "pde/poisson/spectrum.h"
#include "pde/poisson/sphere.h"

namespace qvx::poisson {
namespace {

void place_tables(poisson_problem& p, bool periodic) {
  const sphere_tables places = sphere_tables_of(p, periodic);
  p.spectra[0] = places.spectrum, p.spectra[1] = places.sines;
  p.transforms[0] = places.transform;
  if (periodic)
    p.second_transforms[0] = places.second_transform;
  else
    p.transforms[1] = {};
}

template <class R>
i64 commit_transforms(const sphere_stage<R>& s) {
  poisson_problem& p = s.p;
  const i64 np = p.sizes[0];
  R* const line = s.table(p.spectra[0]);
  const i64 n = s.periodic ? np / 2 : np;
  if (!s.periodic) line[np + 1] = 0;  // The table of a patch ends with a zero.
  if (!s.commit_transform(0, p.transforms[0], n, trig::dst1, line, s.handles[0]))
    return s.refuse(first_transform_not_committed, transform_failed);
  if (s.periodic &&
      !s.commit_transform(2, p.second_transforms[0], n, trig::dct1, line, s.handles[1]))
    return s.refuse(second_transform_not_committed, transform_failed);
  return success;
}

template <class R>
i64 prepare(const sphere_stage<R>& s) {
  poisson_problem& p = s.p;
  const i64 np = p.sizes[0], nt = p.sizes[1];
  R* const lengths = s.numbers;
  if (p.warning_messages != 0 && p.warning_messages != 1)
    return s.refuse(wrong_warning_switch, invalid);

  place_tables(p, s.periodic);
  p.scaled_q = 0;
  const bool negative = s.numbers[q] < 0;
  if (negative) report(negative_q_of_sphere, p, s.numbers);
  if (const i64 failed = commit_transforms(s)) return failed;

  const double lower = s.numbers[lower_theta], step = double(lengths[1]) / double(nt);
  for (i64 j = 0; j <= nt; j++) s.table(p.spectra[1])[j] = R(std::sin(lower + double(j) * step));
  for (int d = 0; d < 2; d++) {
    if (!(lengths[d] > 0)) return s.refuse(length_of_sphere + d, invalid);
    lengths[d] /= R(p.sizes[d]);
  }
  if (lengths[0] == 0) return s.refuse(spectrum_of_sphere_failed, vanished);
  fill_spectrum(s.table(p.spectra[0]), np, s.periodic ? pair::periodic : pair::dirichlet,
                double(lengths[1]) / lengths[0], 0);
  return negative ? warned : success;
}

template <class R>
i64 commit(const sphere_stage<R>& s) {
  poisson_problem& p = s.p;
  const commit_steps steps(p.status);
  if (!steps.valid) return s.refuse(wrong_stage_of_sphere, wrong_stage);
  if (steps.none()) return success;
  for (int d = 0; d < 2; d++)
    if (p.sizes[d] < 1) return s.refuse(size_of_sphere + d, invalid);
  if (s.periodic && p.sizes[0] % 2) return s.refuse(odd_size, invalid);

  const i64 result = steps.tables ? prepare(s) : success;
  if (result < 0 || !steps.scaling) return result;

  const R step = s.numbers[1];
  if (!(step > 0)) return s.refuse(no_step_of_sphere, invalid);
  if (!has_tables(p)) return s.refuse(wrong_stage_of_sphere, wrong_stage);
  if (s.numbers[0] == 0) return s.refuse(scaling_of_sphere_failed, vanished);
  // A new right-hand side is scaled again, q only if the caller has set it again.
  if (p.scaled_q != double(s.numbers[q])) s.numbers[q] *= step * step;
  p.scaled_q = double(s.numbers[q]);
  const i64 row = p.sizes[0] + 1;
  for (i64 j = 0; j <= p.sizes[1]; j++) {
    const R factor = s.table(p.spectra[1])[j] * (step * step);
    for (i64 i = 0; i < row; i++) s.f[j * row + i] *= factor;
  }
  return result;
}

}  // namespace

template <class R>
i64 commit_sphere(const sphere_stage<R>& s) {
  return s.p.status = commit(s);
}
template i64 commit_sphere(const sphere_stage<float>&);
template i64 commit_sphere(const sphere_stage<double>&);

}  // namespace qvx::poisson
