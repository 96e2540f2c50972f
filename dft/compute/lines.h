// Transforming many lines of values, wherever they lie, along one dimension.
#pragma once

#include <algorithm>
#include <cstdint>

#include "dft/compute/scratch.h"
#include "fft_engine/fft.h"
#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// A routine of the node takes one line of neighbouring values. These say whether lines are that
// already, where they begin, and what remains of them after the first ones.
template <class R>
bool contiguous(const fft_reals<R>& lines) {
  return lines.stride == 1;
}
template <class R>
bool contiguous(const fft_lines<R>& lines) {
  return lines.im == lines.re + 1 && lines.stride == 2;
}
template <class R>
R* start(const fft_reals<R>& lines) {
  return lines.first;
}
template <class R>
R* start(const fft_lines<R>& lines) {
  return lines.re;
}
template <class R>
fft_reals<R> skip(const fft_reals<R>& lines, std::int64_t count) {
  return {lines.first + count * lines.distance, lines.stride, lines.distance};
}
template <class R>
fft_lines<R> skip(const fft_lines<R>& lines, std::int64_t count) {
  const std::int64_t step = count * lines.distance;
  return {lines.re + step, lines.im + step, lines.stride, lines.distance};
}

// Moves lines of n values to the rows of a block, and back.
template <class R>
void gather(const fft_reals<R>& from, std::int64_t n, std::int64_t count, R* rows,
            std::int64_t pitch) {
  for (std::int64_t i = 0; i < n; i++)
    for (std::int64_t j = 0; j < count; j++)
      rows[j * pitch + i] = from.first[i * from.stride + j * from.distance];
}
template <class R>
void scatter(const R* rows, std::int64_t pitch, std::int64_t n, std::int64_t count,
             const fft_reals<R>& to) {
  for (std::int64_t i = 0; i < n; i++)
    for (std::int64_t j = 0; j < count; j++)
      to.first[i * to.stride + j * to.distance] = rows[j * pitch + i];
}
template <class R>
void gather(const fft_lines<R>& from, std::int64_t n, std::int64_t count, R* rows,
            std::int64_t pitch) {
  for (std::int64_t i = 0; i < n; i++)
    for (std::int64_t j = 0; j < count; j++) {
      rows[j * pitch + 2 * i] = from.re[i * from.stride + j * from.distance];
      rows[j * pitch + 2 * i + 1] = from.im[i * from.stride + j * from.distance];
    }
}
template <class R>
void scatter(const R* rows, std::int64_t pitch, std::int64_t n, std::int64_t count,
             const fft_lines<R>& to) {
  for (std::int64_t i = 0; i < n; i++)
    for (std::int64_t j = 0; j < count; j++) {
      to.re[i * to.stride + j * to.distance] = rows[j * pitch + 2 * i];
      to.im[i * to.stride + j * to.distance] = rows[j * pitch + 2 * i + 1];
    }
}

template <class R>
std::int64_t reals(const fft_reals<R>&, std::int64_t n) {
  return n;
}
template <class R>
std::int64_t reals(const fft_lines<R>&, std::int64_t n) {
  return 2 * n;
}

// Runs the routine on `count` lines: n_in values of each go in, n_out come out. Strided lines pass
// through a block, several at a time where they share cache lines. A block with a failed line is
// not stored.
template <template <class> class From, template <class> class To, class R>
std::int32_t transform_lines(dft_line_routine* routine, dft_descriptor* node, From<R> from,
                             std::int64_t n_in, To<R> to, std::int64_t n_out, std::int64_t count,
                             void* work) {
  const bool from_there = contiguous(from), to_there = contiguous(to);
  if (from_there && to_there) {
    for (; count > 0; count--, from = skip(from, 1), to = skip(to, 1))
      if (const auto status = routine(start(from), start(to), node, work)) return status;
    return dft::success;
  }

  constexpr std::int64_t cache_line = 64 / sizeof(R);
  const auto shared = [](std::int64_t distance) { return std::abs(distance) < cache_line; };
  const std::int64_t most = shared(from.distance) || shared(to.distance) ? cache_line : 1;
  // An odd number of cache lines from row to row, so that long rows don't compete for the same
  // ones.
  const std::int64_t pitch =
      ((std::max(reals(from, n_in), reals(to, n_out)) + cache_line - 1) / cache_line | 1) *
      cache_line;
  const scratch<R> block(std::min(most, count) * pitch);
  if (!block) return dft::no_memory;

  while (count > 0) {
    const std::int64_t now = std::min(most, count);
    if (!from_there) gather(from, n_in, now, block.get(), pitch);
    for (std::int64_t j = 0; j < now; j++) {
      R* const row = block.get() + j * pitch;
      R* const source = from_there ? start(skip(from, j)) : row;
      R* const destination = to_there ? start(skip(to, j)) : row;
      if (const auto status = routine(source, destination, node, work)) return status;
    }
    if (!to_there) scatter(block.get(), pitch, n_out, now, to);
    from = skip(from, now);
    to = skip(to, now);
    count -= now;
  }
  return dft::success;
}

}  // namespace qvx::dft
