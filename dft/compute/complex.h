// Complex transforms of any rank: passes of lines along each dimension.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "dft/compute/lines.h"
#include "dft/compute/node.h"
#include "dft/compute/passes.h"

namespace qvx::dft {

// Where complex values lie: side by side, or their parts in two arrays.
template <class R>
struct values {
  R *re, *im;

  values operator+(std::int64_t reals) const { return {re + reals, im + reals}; }
};

template <class R>
values<R> interleaved_values(void* data) {
  return {static_cast<R*>(data), static_cast<R*>(data) + 1};
}

// The engine takes lines as they are; other routines want each line for itself.
template <class R>
std::int32_t transform_lines(dft_line_routine* routine, dft_descriptor* node,
                             const fft_lines<R>& from, const fft_lines<R>& to, std::int64_t count,
                             void* work) {
  if (routine == &complex_line<R, true>)
    engine_lines<R, true>(node, from, to, count, work);
  else if (routine == &complex_line<R, false>)
    engine_lines<R, false>(node, from, to, count, work);
  else
    return transform_lines(routine, node, from, node->length, to, node->length, count, work);
  return success;
}

// All lines along axis k of the first `end` axes.
template <class R>
std::int32_t pass(const axes& a, int k, int end, const loop& batch, dft_line_routine* routine,
                  values<R> from, values<R> to, void* work) {
  const axis& line = a[k];
  return along(a, k, end, batch, [&](std::int64_t in, std::int64_t out, const loop& lines) {
    return transform_lines<R>(routine, line.node, {from.re + in, from.im + in, line.in, lines.in},
                              {to.re + out, to.im + out, line.out, lines.out}, lines.count, work);
  });
}

// The passes that follow the first one stay inside the destination.
template <class R>
struct inner_passes {
  axes a;
  loop batch;
  values<R> data;
  void* work;

  inner_passes(const axes& all, const loop& all_batch, values<R> destination, void* work_area)
      : a(all.in_destination()),
        batch{all_batch.count, all_batch.out, all_batch.out},
        data(destination),
        work(work_area) {}

  std::int32_t operator()(int k, int end, std::int64_t offset, dft_line_routine* routine) const {
    if (a[k].length == 1) return success;
    return pass(a, k, end, batch, routine, data + offset, data + offset, work);
  }
};

// Calls body(in, out) for every plane of the first two dimensions.
template <class Body>
std::int32_t each_plane(const axes& a, const Body& body) {
  nest others;
  for (int k = 2; k < a.rank; k++) others.add({a[k].length, a[k].in, a[k].out});
  return others.each(body);
}

// Rows and columns plane by plane, while each is in the cache, and then the further dimensions.
// rows(in, out) transforms the rows of one plane, columns(k, end, out) what follows.
template <class Rows, class Columns>
std::int32_t by_planes(const axes& a, const Rows& rows, const Columns& columns) {
  auto status = each_plane(a, [&](std::int64_t in, std::int64_t out) {
    const auto failed = rows(in, out);
    return failed || a.rank < 2 ? failed : columns(1, 2, out);
  });
  for (int k = 2; k < a.rank && !status; k++) status = columns(k, a.rank, 0);
  return status;
}

// The dimensions of complex data, whose values are `unit` reals apart.
inline axes complex_axes(dft_descriptor* d, std::int64_t unit, bool in_place) {
  axes a;
  for (dft_descriptor* node = d; node; node = node->next_node)
    a[a.rank++] = {node->length, unit * node->input_stride,
                   unit * (in_place ? node->input_stride : node->output_stride), node};
  return a;
}

// One transform, or a batch of them whose points lie side by side.
template <class R>
std::int32_t transform_complex(const axes& a, const loop& batch, bool forward, values<R> from,
                               values<R> to, void* work) {
  const auto routine = [&](int k) { return a[k].node->*fields<R>::complex_line[forward]; };
  const inner_passes<R> inner(a, batch, to, work);
  return by_planes(
      a,
      [&](std::int64_t in, std::int64_t out) {
        return pass(a, 0, std::min(a.rank, 2), batch, routine(0), from + in, to + out, work);
      },
      [&](int k, int end, std::int64_t out) { return inner(k, end, out, routine(k)); });
}

// Batches are one more dimension: the innermost when their points lie side by side.
template <class Transform>
std::int32_t each_transform(const axes& a, const loop& batch, const Transform& transform) {
  if (a.rank == 1 || std::abs(batch.out) < std::abs(a[0].out)) return transform(0, 0, batch);
  for (std::int64_t t = 0; t < batch.count; t++)
    if (const auto status = transform(t * batch.in, t * batch.out, single)) return status;
  return success;
}

template <class R>
std::int32_t transform_complex_batch(dft_descriptor* d, bool forward, bool in_place,
                                     std::int64_t count, values<R> from, values<R> to, void* work) {
  const std::int64_t unit = d->complex_storage == split ? 1 : 2;
  const loop batch = batch_of(d, count, unit * d->input_distance,
                              unit * (in_place ? d->input_distance : d->output_distance));
  if (d->committed_rank == 1)
    return transform_lines<R>(
        d->*fields<R>::complex_line[forward], d,
        {from.re, from.im, unit * d->input_stride, batch.in},
        {to.re, to.im, unit * (in_place ? d->input_stride : d->output_stride), batch.out}, count,
        work);
  const axes a = complex_axes(d, unit, in_place);
  return each_transform(a, batch, [&](std::int64_t in, std::int64_t out, const loop& inside) {
    return transform_complex(a, inside, forward, from + in, to + out, work);
  });
}

}  // namespace qvx::dft
