// One long complex line as a matrix of N1 rows and N2 columns:
//
//   X[a + N1 b] = sum over k of exp(-2 pi i b k / N2) exp(-2 pi i a k / N)
//                 sum over j of exp(-2 pi i a j / N1) x[j N2 + k]
//
// that is transforms of the columns, twiddles, and transforms of the rows. The twiddles are
// products of two values of a short table, c(k) = exp(-2 pi i k^2 / (4 N)): that of a k is c(a + k)
// conj(c(a - k)).
#pragma once

#include <algorithm>
#include <cstdlib>

#include "dft/compute/complex.h"
#include "qvx/dft_1d_via_2d.h"

namespace qvx::dft {

// Lines that are done at a time, so that they are still in the cache for what follows.
template <class R>
inline constexpr std::int64_t lines_at_once = 256 / sizeof(complex<R>);

template <class R>
const complex<R>* chirp_of(const dft_1d_via_2d_data& data) {
  return static_cast<const complex<R>*>(data.chirp) + 32 / sizeof(R);
}

// Multiplies value r of columns first, first + 1, ... by the twiddle.
template <class R>
void turn_columns(const complex<R>* chirp, bool forward, const fft_lines<R>& columns,
                  std::int64_t rows, std::int64_t first, std::int64_t count) {
  const auto turn = [&](std::int64_t r, std::int64_t c) QVX_INLINE {
    const complex<R> w = chirp[first + c + r] * conj(chirp[std::abs(first + c - r)]);
    complex<R>& z = pair(columns.re + r * columns.stride + c * columns.distance);
    z *= forward ? w : conj(w);
  };
  if (columns.stride < columns.distance)
    for (std::int64_t c = 0; c < count; c++)
      for (std::int64_t r = 0; r < rows; r++) turn(r, c);
  else
    for (std::int64_t r = 0; r < rows; r++)
      for (std::int64_t c = 0; c < count; c++) turn(r, c);
}

// The first half, for `count` columns from `first` on.
template <class R>
std::int32_t transform_columns(const dft_1d_via_2d_data& data, dft_line_routine* routine,
                               bool forward, fft_lines<R> from, fft_lines<R> to, std::int64_t rows,
                               std::int64_t first, std::int64_t count, void* work) {
  for (const std::int64_t end = first + count; first < end; first += lines_at_once<R>) {
    const std::int64_t now = std::min(lines_at_once<R>, end - first);
    if (const auto status = transform_lines<R>(routine, data.dft_n1, from, to, now, work))
      return status;
    turn_columns(chirp_of<R>(data), forward, to, rows, first, now);
    from = skip(from, now);
    to = skip(to, now);
  }
  return success;
}

// The second half, for `count` rows.
template <class R>
std::int32_t transform_rows(dft_descriptor* node, dft_line_routine* routine, R scale,
                            fft_lines<R> from, fft_lines<R> to, std::int64_t length,
                            std::int64_t count, void* work) {
  while (count > 0) {
    const std::int64_t now = std::min(lines_at_once<R>, count);
    if (const auto status = transform_lines<R>(routine, node, from, to, now, work)) return status;
    if (scale != 1)
      for (std::int64_t i = 0; i < length; i++)
        for (std::int64_t t = 0; t < now; t++)
          pair(to.re + i * to.stride + t * to.distance) *= scale;
    from = skip(from, now);
    to = skip(to, now);
    count -= now;
  }
  return success;
}

// Makes the node do its lines this way: it gets a record in `aux_object`. Otherwise the node is
// left as it was; 102 says that the length has no factors.
template <class R>
std::int32_t init_four_step(dft_descriptor* node, const dft_descriptor* root);

// The routine of such a node.
template <class R, bool Forward>
std::int32_t four_step_line(void* source, void* destination, dft_descriptor* node, void* work);

}  // namespace qvx::dft
