// Complex transforms of any rank, by the row-column algorithm: passes of lines along each
// dimension.
#pragma once

#include <cstdlib>
#include <utility>

#include "dft/compute/node.h"
#include "dft/compute/passes.h"

namespace qvx::dft {

// Where complex values lie: side by side, or their parts in two arrays.
template <class R>
struct values {
  R *re, *im;

  values operator+(i64 reals) const { return {re + reals, im + reals}; }
};

template <class R>
values<R> interleaved_values(void* data) {
  return {static_cast<R*>(data), static_cast<R*>(data) + 1};
}

// Our own routines have their way with many lines; others want each line for itself. Threads that
// are left over come with none, or fewer.
template <class R>
std::int32_t transform_lines(dft_line_routine* routine, dft_descriptor* node,
                             const fft_lines<R>& from, const fft_lines<R>& to, i64 count,
                             void* work) {
  if (count < 1) return success;
  if (routine == &complex_line<R, true>) return complex_lines<R, true>(node, from, to, count, work);
  if (routine == &complex_line<R, false>)
    return complex_lines<R, false>(node, from, to, count, work);
  return line_by_line(routine, node, from, node->length, to, node->length, count, work);
}

// All lines along axis k.
template <class R>
std::int32_t pass(const axes& a, int k, dft_line_routine* routine, values<R> from, values<R> to,
                  void* work, nest&& others = nest()) {
  const axis& line = a[k];
  const auto lines = [&](i64 in, i64 out, const loop& run) {
    return transform_lines<R>(routine, line.node, {from.re + in, from.im + in, line.in, run.in},
                              {to.re + out, to.im + out, line.out, run.out}, run.count, work);
  };
  return along(a, k, lines, std::move(others));
}

// The lines of one plane along `line`, with their neighbours along `next`.
template <class R>
std::int32_t plane_pass(const axis& line, const axis& next, dft_line_routine* routine,
                        values<R> from, values<R> to, void* work) {
  return transform_lines<R>(routine, line.node, {from.re, from.im, line.in, next.in},
                            {to.re, to.im, line.out, next.out}, next.length, work);
}

// Plane by plane the rows, which go to the destination, and the columns, while the plane is in the
// cache; then the further dimensions. rows(in, out) transforms the rows of one plane.
template <class R, class Rows>
std::int32_t by_planes(const axes& a, bool forward, const Rows& rows, values<R> to, void* work) {
  const axes inside = a.in_destination();
  const auto routine = [&](int k) { return a[k].node->*fields<R>::complex_line[forward]; };
  auto status = each_plane(a, [&](i64 in, i64 out) {
    const auto failed = rows(in, out);
    if (failed || a[1].length == 1) return failed;
    return plane_pass(inside[1], inside[0], routine(1), to + out, to + out, work);
  });
  for (int k = 2; k < a.rank() && !status; k++)
    if (a[k].length > 1) status = pass(inside, k, routine(k), to, to, work);
  return status;
}

// The dimensions of complex data, whose values are `unit` reals apart.
inline axes complex_axes(dft_descriptor* d, i64 unit, bool in_place) {
  axes a;
  for (dft_descriptor* node = d; node; node = node->next_node)
    a.add({node->length, unit * node->input_stride,
           unit * (in_place ? node->input_stride : node->output_stride), node});
  return a;
}

inline bool lie_side_by_side(const axes& a, const loop& batch) {
  i64 nearest = std::abs(a[0].out);
  for (int k = 1; k < a.rank(); k++) nearest = std::min(nearest, std::abs(a[k].out));
  return std::abs(batch.out) < nearest;
}

// How many transforms of a batch go through each dimension together: those whose points lie side by
// side, and small ones if that takes fewer calls. Otherwise 1.
inline i64 done_together(const axes& a, const loop& batch) {
  const i64 number = a[0].node->number_of_transforms, points = a.points();
  if (lie_side_by_side(a, batch)) {
    const i64 few = !is_complex_domain(a[0].node) ? 7 : points < 1000 ? 3 : 1;
    return number > few ? std::max<i64>(64, 16384 / points) : 1;  // a few are faster one by one
  }
  const i64 cached = 2048 / std::max({i64(1), std::abs(batch.in), std::abs(batch.out)});
  i64 calls = 0;
  for (int k = 0; k < a.rank(); k++) calls += points / a[k].length;
  // Alone, each takes two calls for every plane and one for each further dimension.
  const i64 planes = points / (a[0].length * a[1].length), alone = 2 * planes + a.rank() - 2;
  return 2 * calls < alone * std::min(number, cached) ? cached : 1;
}

// Has run(axes, others) pass along the first dimension, in the order that the rows lie in.
template <class Run>
std::int32_t pass_rows(const axes& a, const loop& batch, const Run& run) {
  if (lie_side_by_side(a, batch)) return run(a, nest(batch));
  axes all = a;
  all.add({batch.count, batch.in, batch.out, nullptr});
  return run(all, nest());
}

// The dimensions from k on.
template <class R>
std::int32_t pass_together(const axes& a, int k, const loop& batch, bool forward, values<R> data,
                           void* work) {
  std::int32_t status = success;
  for (; k < a.rank() && !status; k++)
    status =
        pass(a, k, a[k].node->*fields<R>::complex_line[forward], data, data, work, nest(batch));
  return status;
}

template <class R>
std::int32_t transform_complex(dft_descriptor* d, bool forward, bool in_place, i64 count,
                               values<R> from, values<R> to, void* work) {
  const i64 unit = is_split(d) ? 1 : 2;
  const loop batch = batch_of(d, count, unit * d->input_distance,
                              unit * (in_place ? d->input_distance : d->output_distance));
  const auto routine = d->*fields<R>::complex_line[forward];
  const axes a = complex_axes(d, unit, in_place);
  if (a.rank() == 1)
    return transform_lines<R>(routine, d, {from.re, from.im, a[0].in, batch.in},
                              {to.re, to.im, a[0].out, batch.out}, count, work);
  const i64 together = done_together(a, batch);
  for (i64 t = 0; t < count; t += together) {
    const values<R> x = from + t * batch.in, y = to + t * batch.out;
    std::int32_t status;
    if (together > 1) {
      const i64 now = std::min(together, count - t);
      status = pass_rows(a, {now, batch.in, batch.out}, [&](const axes& all, nest&& others) {
        return pass(all, 0, routine, x, y, work, std::move(others));
      });
      const loop inside = {now, batch.out, batch.out};
      if (!status) status = pass_together(a.in_destination(), 1, inside, forward, y, work);
    } else {
      const auto rows = [&](i64 in, i64 out) {
        return plane_pass(a[0], a[1], routine, x + in, y + out, work);
      };
      status = by_planes(a, forward, rows, y, work);
    }
    if (status) return status;
  }
  return success;
}

}  // namespace qvx::dft
