// Bailey's four-step algorithm: one long complex line as a matrix of N1 rows and N2 columns,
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
#include "fft_engine/kernels/planar.h"
#include "qvx/dft_1d_via_2d.h"

namespace qvx::dft {

// Lines that are done at a time, so that they are still in the cache for what follows.
template <class R>
inline constexpr i64 lines_at_once = 256 / sizeof(complex<R>);

template <class R>
const complex<R>* chirp_of(const dft_1d_via_2d_data& data) {
  return static_cast<const complex<R>*>(data.chirp) + 32 / sizeof(R);
}

// Calls body(x, run, fixed, moving) for runs of neighbouring values: those of a line, or the same
// value of all lines. One index is fixed, the other one counts from `moving`.
template <class R, class Body>
void each_run(const fft_lines<R>& lines, i64 length, i64 first, i64 count, const Body& body) {
  if (lines.stride == 2)
    for (i64 t = 0; t < count; t++)
      body(&pair(lines.re + t * lines.distance), length, first + t, 0);
  else
    for (i64 i = 0; i < length; i++) body(&pair(lines.re + i * lines.stride), count, i, first);
}

// c(k), c(k + 1), ... The table begins a little below 0, and c(-k) is c(k).
template <class R>
fft::planar<R> chirps(const complex<R>* chirp, i64 k) {
  constexpr int last = width<R> - 1;
  return k >= -last ? fft::load_interleaved<R>(chirp + k)
                    : fft::reversed(fft::load_interleaved<R>(chirp - k - last));
}

// Multiplies by the twiddles, for which rows and columns are alike.
template <class R>
void turn(const complex<R>* chirp, bool forward, complex<R>* x, i64 count, i64 fixed, i64 moving) {
  i64 i = 0;
  for (; i + width<R> <= count; i += width<R>) {
    const fft::planar<R> a = chirps(chirp, fixed + moving + i),
                         b = chirps(chirp, moving + i - fixed);
    fft::planar<R> w = a * fft::planar<R>{b.re, -b.im};
    if (!forward) w.im = -w.im;
    fft::store_interleaved(x + i, fft::load_interleaved<R>(x + i) * w);
  }
  for (; i < count; i++) {
    const complex<R> w = chirp[fixed + moving + i] * conj(chirp[std::abs(moving + i - fixed)]);
    x[i] *= forward ? w : conj(w);
  }
}

// The first half, for `count` columns from `first` on.
template <class R>
std::int32_t transform_columns(const dft_1d_via_2d_data& data, dft_line_routine* routine,
                               bool forward, fft_lines<R> from, fft_lines<R> to, i64 rows,
                               i64 first, i64 count, void* work) {
  for (const i64 end = first + count; first < end; first += lines_at_once<R>) {
    const i64 now = std::min(lines_at_once<R>, end - first);
    if (const auto status = transform_lines<R>(routine, data.dft_n1, from, to, now, work))
      return status;
    each_run(to, rows, first, now, [&](complex<R>* x, auto run, auto fixed, auto moving) {
      turn(chirp_of<R>(data), forward, x, run, fixed, moving);
    });
    from = skip(from, now);
    to = skip(to, now);
  }
  return success;
}

// The second half, for `count` rows.
template <class R>
std::int32_t transform_rows(dft_descriptor* node, dft_line_routine* routine, R scale,
                            fft_lines<R> from, fft_lines<R> to, i64 length, i64 count, void* work) {
  while (count > 0) {
    const i64 now = std::min(lines_at_once<R>, count);
    if (const auto status = transform_lines<R>(routine, node, from, to, now, work)) return status;
    if (scale != 1)
      each_run(to, length, 0, now, [&](complex<R>* x, i64 run, auto, auto) {
        i64 i = 0;
        for (; i + width<complex<R>> <= run; i += width<complex<R>>)
          store(x + i, load(x + i) * scale);
        for (; i < run; i++) x[i] *= scale;
      });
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
