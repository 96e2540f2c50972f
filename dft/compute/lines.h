// Lines of values wherever they lie, moved to rows of neighbouring values and back.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "common/cache.h"
#include "dft/compute/scratch.h"
#include "fft_engine/fft.h"
#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// Lines that are rows already, as reals.
template <class R>
fft_reals<R> rows(const fft_reals<R>& lines) {
  return lines;
}
template <class R>
fft_reals<R> rows(const fft_lines<R>& lines) {
  return {lines.re, 1, lines.distance};
}

template <class R>
i64 reals(const fft_reals<R>&, i64 n) {
  return n;
}
template <class R>
i64 reals(const fft_lines<R>&, i64 n) {
  return 2 * n;
}

// Calls copy(row, place) for each value: where it is in the rows, and in the lines.
template <class Lines, class Copy>
void each_value(const Lines& lines, i64 n, i64 count, i64 pitch, const Copy& copy) {
  const i64 size = reals(lines, 1), stride = lines.stride, distance = lines.distance;
  if (count == 1)
    for (i64 i = 0; i < n; i++) copy(i * size, i * stride);
  else
    for (i64 i = 0; i < n; i++)
      for (i64 j = 0; j < count; j++) copy(j * pitch + i * size, i * stride + j * distance);
}

template <class R>
void gather(const fft_reals<R>& from, i64 n, i64 count, R* rows, i64 pitch) {
  const R* const first = from.first;
  each_value(from, n, count, pitch, [=](auto row, auto place) { rows[row] = first[place]; });
}
template <class R>
void scatter(const R* rows, i64 pitch, i64 n, i64 count, const fft_reals<R>& to) {
  R* const first = to.first;
  each_value(to, n, count, pitch, [=](auto row, auto place) { first[place] = rows[row]; });
}

template <class R>
complex<R>& pair(R* data) {
  return *reinterpret_cast<complex<R>*>(data);
}
template <class R>
const complex<R>& pair(const R* data) {
  return *reinterpret_cast<const complex<R>*>(data);
}

template <class R>
void gather(const fft_lines<R>& from, i64 n, i64 count, R* rows, i64 pitch) {
  R *const re = from.re, *const im = from.im;
  if (is_interleaved(from))
    each_value(from, n, count, pitch,
               [=](auto row, auto place) { pair(rows + row) = pair(re + place); });
  else
    each_value(from, n, count, pitch, [=](auto row, auto place) {
      pair(rows + row) = {re[place], im[place]};
    });
}
template <class R>
void scatter(const R* rows, i64 pitch, i64 n, i64 count, const fft_lines<R>& to) {
  R *const re = to.re, *const im = to.im;
  if (is_interleaved(to))
    each_value(to, n, count, pitch,
               [=](auto row, auto place) { pair(re + place) = pair(rows + row); });
  else
    each_value(to, n, count, pitch, [=](auto row, auto place) {
      re[place] = rows[row];
      im[place] = rows[row + 1];
    });
}

// Strided lines up to this length are moved several at a time.
inline constexpr i64 longest_moved_together = 32;

// Strided lines pass through a block, several at a time where they are short or share cache lines.
// A block with a failed line is not stored.
template <template <class> class From, template <class> class To, class R, class Transform>
__attribute__((noinline)) std::int32_t through_block(From<R> from, i64 n_in, To<R> to, i64 n_out,
                                                     i64 count, const Transform& transform) {
  const bool from_there = are_rows(from), to_there = are_rows(to);
  constexpr i64 cache_line = 64 / sizeof(R);
  const auto shared = [](i64 distance) { return std::abs(distance) < cache_line; };
  const i64 longest = std::max(n_in, n_out), size = sizeof(R);
  const i64 cached = std::min(cached_at(from.stride * size), cached_at(to.stride * size));
  const bool several = longest <= std::min(longest_moved_together, cached) ||
                       shared(from.distance) || shared(to.distance);
  const i64 most = several ? cache_line : 1;
  // An odd number of cache lines from row to row, so that long rows don't compete for the same
  // ones.
  const i64 pitch =
      ((std::max(reals(from, n_in), reals(to, n_out)) + cache_line - 1) / cache_line | 1) *
      cache_line;
  const scratch<R> block(std::min(most, count) * pitch);
  if (!block) return no_memory;

  while (count > 0) {
    const i64 now = std::min(most, count);
    const fft_reals<R> own{block.get(), 1, are_alone(from, to) ? 0 : pitch};
    if (!from_there) gather(from, n_in, now, own.first, pitch);
    const auto status = transform(from_there ? rows(from) : own, to_there ? rows(to) : own, now);
    if (status) return status;
    if (!to_there) scatter(own.first, pitch, n_out, now, to);
    from = skip(from, now);
    to = skip(to, now);
    count -= now;
  }
  return success;
}

// Has transform(from, to, count) do `count` lines, which it gets as rows of neighbouring reals:
// n_in values of each go in, n_out come out.
template <class From, class To, class Transform>
std::int32_t through_rows(const From& from, i64 n_in, const To& to, i64 n_out, i64 count,
                          const Transform& transform) {
  return are_rows(from) && are_rows(to) ? transform(rows(from), rows(to), count)
                                        : through_block(from, n_in, to, n_out, count, transform);
}

// The same with a routine that takes one line at a time.
template <class From, class To>
std::int32_t line_by_line(dft_line_routine* routine, dft_descriptor* node, const From& from,
                          i64 n_in, const To& to, i64 n_out, i64 count, void* work) {
  return through_rows(from, n_in, to, n_out, count, [&](auto x, auto y, i64 lines) {
    for (i64 t = 0; t < lines; t++)
      if (const auto status =
              routine(x.first + t * x.distance, y.first + t * y.distance, node, work))
        return status;
    return std::int32_t(success);
  });
}

}  // namespace qvx::dft
