// Real transforms whose spectrum is the complex half: rows of n reals and of n / 2 + 1 complex
// values. Along the further dimensions all is complex.
#pragma once

#include "dft/compute/real.h"

namespace qvx::dft {

// Steps of the real and the complex side. Forward the reals are the source.
inline axes half_spectrum_axes(dft_descriptor* d, bool forward) {
  axes a;
  for (dft_descriptor* node = d; node; node = node->next_node)
    a[a.rank++] = {node->length, (forward ? 1 : 2) * node->input_stride,
                   (forward ? 2 : 1) * node->output_stride, node};
  return a;
}

inline loop half_spectrum_batch(const dft_descriptor* d, bool forward, std::int64_t count) {
  return batch_of(d, count, (forward ? 1 : 2) * d->input_distance,
                  (forward ? 2 : 1) * d->output_distance);
}

// The complex side has fewer columns.
inline axes with_half_rows(axes a) {
  a[0].length = a[0].node->length / 2 + 1;
  return a;
}

// The rows of one plane, or of a transform of one dimension.
template <class R>
std::int32_t rows_to_spectra(const axes& a, const loop& batch, dft_line_routine* routine, R* from,
                             R* to, void* work) {
  const axis& row = a[0];
  return along(
      a, 0, std::min(a.rank, 2), batch, [&](std::int64_t in, std::int64_t out, const loop& rows) {
        return to_spectra<R>(routine, row.node, {from + in, row.in, rows.in},
                             {to + out, to + out + 1, row.out, rows.out}, rows.count, work);
      });
}

template <class R>
std::int32_t spectra_to_rows(const axes& a, const loop& batch, R* from, R* to, void* work) {
  const axis& row = a[0];
  return along(a, 0, std::min(a.rank, 2), batch,
               [&](std::int64_t in, std::int64_t out, const loop& rows) {
                 from_spectra<R>(row.node, {from + in, from + in + 1, row.in, rows.in},
                                 {to + out, row.out, rows.out}, rows.count, work);
                 return success;
               });
}

template <class R>
std::int32_t to_half_spectrum(const axes& a, const loop& batch, R* from, R* to, void* work) {
  const inner_passes<R> inner(with_half_rows(a), batch, interleaved_values<R>(to), work);
  return by_planes(
      a,
      [&](std::int64_t in, std::int64_t out) {
        const auto routine = a[0].node->*fields<R>::real_line[true];
        return rows_to_spectra(a, batch, routine, from + in, to + out, work);
      },
      [&](int k, int end, std::int64_t out) {
        return inner(k, end, out, a[k].node->*fields<R>::complex_line[true]);
      });
}

// Backward, the complex passes come first and need a place of their own. `half` is the destination
// of `spectrum` and the source of `rows`; it may be the place of the input.
template <class R>
std::int32_t from_half_spectrum(const axes& spectrum, const axes& rows, R* from, R* half, R* to,
                                void* work) {
  const auto routine = [&](int k) { return rows[k].node->*fields<R>::complex_line[false]; };
  const auto place = interleaved_values<R>(half);
  const axes complex_side = with_half_rows(spectrum);
  const inner_passes<R> inner(complex_side, single, place, work);
  const auto along_dimension = [&](int k, int end, std::int64_t offset) {
    if (from == half || k < rows.rank - 1) return inner(k, end, offset, routine(k));
    return pass(complex_side, k, end, single, routine(k), interleaved_values<R>(from), place, work);
  };
  for (int k = rows.rank - 1; k >= 2; k--)
    if (const auto status = along_dimension(k, rows.rank, 0)) return status;
  return each_plane(rows, [&](std::int64_t in, std::int64_t out) {
    const auto status = rows.rank > 1 ? along_dimension(1, 2, in) : success;
    if (status) return status;
    return spectra_to_rows(rows, single, half + in, to + out, work);
  });
}

// A dense array of complex rows: the steps into it and out of it.
struct dense_half {
  axes into, out_of;
  std::int64_t reals = 2;

  dense_half(const axes& source, const axes& destination) : into(source), out_of(destination) {
    for (int k = 0; k < into.rank; k++) {
      into[k].out = out_of[k].in = reals;
      reals *= k == 0 ? into[0].node->length / 2 + 1 : into[k].length;
    }
  }
};

// In place, every row of reals can lie exactly under its spectrum.
inline bool rows_coincide(const axes& a, const loop& batch, const void* from, const void* to) {
  bool same = from == to && a[0].in > 0 && a[0].in * a[0].out == 2 &&
              (batch.count < 2 || batch.in == batch.out);
  for (int k = 1; k < a.rank; k++) same &= a[k].in == a[k].out;
  return same;
}

// Backward to rows of an even number n of neighbouring reals. They have room for their half
// spectrum but for value n / 2. That column has a place of its own, until all passes but the last
// are done: then its real parts are the imaginary parts of value 0, as the layout `perm` has it.
template <class R>
std::int32_t from_half_spectrum_in_rows(const axes& a, R* from, R* to, void* work) {
  const std::int64_t n = a[0].node->length;
  const int last = a.rank - 1;
  axes columns = a, middle = a, rows = a;
  columns[0].length = n / 2;
  columns[0].out = 2;
  middle[0].length = 1;
  std::int64_t size = 2;
  for (int k = 1; k < a.rank; k++) {
    rows[k].in = middle[k].out = size;
    size *= a[k].length;
  }
  const scratch<R> own(size);
  if (!own) return no_memory;

  // The first pass takes the columns from the source.
  const auto routine = [&](int k) { return a[k].node->*fields<R>::complex_line[false]; };
  const auto x = interleaved_values<R>(from), y = interleaved_values<R>(to),
             z = interleaved_values<R>(own.get());
  const inner_passes<R> inner(columns, single, y, work), inner_middle(middle, single, z, work);
  auto status = pass(middle, last, a.rank, single, routine(last), x + n / 2 * a[0].in, z, work);
  for (int k = last - 1; k >= 1 && !status; k--) status = inner_middle(k, a.rank, 0, routine(k));
  for (int k = last; k >= 2 && !status; k--)
    status = k < last ? inner(k, a.rank, 0, routine(k))
                      : pass(columns, k, a.rank, single, routine(k), x, y, work);
  if (status) return status;

  return each_plane(rows, [&](std::int64_t in, std::int64_t out) {
    const auto failed = last > 1 ? inner(1, 2, out, routine(1))
                                 : pass(columns, 1, 2, single, routine(1), x, y, work);
    if (failed) return failed;
    const fft_reals<R> plane = {to + out, 1, a[1].out};
    for (std::int64_t i = 0; i < a[1].length; i++)
      plane.first[i * plane.distance + 1] = own.get()[in + i * rows[1].in];
    return transform_lines(&permuted_line<R>, a[0].node, plane, n, plane, n, a[1].length, work);
  });
}

template <class R>
std::int32_t from_half_spectrum(const axes& a, R* from, R* to, void* work) {
  if (rows_coincide(a, single, from, to))
    return from_half_spectrum(a.in_source(), a, from, from, to, work);
  if (a[0].node->length % 2 == 0 && a[0].out == 1)
    return from_half_spectrum_in_rows(a, from, to, work);
  const dense_half dense(a, a);
  const buffer<R> half(dense.reals);
  if (!half) return no_memory;
  return from_half_spectrum(dense.into, dense.out_of, from, half.get(), to, work);
}

// Source and destination don't overlap, or their rows coincide.
template <class R>
std::int32_t transform_half_spectrum(dft_descriptor* d, bool forward, std::int64_t count, R* from,
                                     R* to, void* work) {
  const axes a = half_spectrum_axes(d, forward);
  const loop batch = half_spectrum_batch(d, forward, count);
  if (a.rank == 1)
    return forward ? rows_to_spectra(a, batch, d->*fields<R>::real_line[true], from, to, work)
                   : spectra_to_rows(a, batch, from, to, work);
  if (forward)
    return each_transform(a, batch, [&](std::int64_t in, std::int64_t out, const loop& inside) {
      return to_half_spectrum(a, inside, from + in, to + out, work);
    });
  for (std::int64_t t = 0; t < count; t++)
    if (const auto status = from_half_spectrum(a, from + t * batch.in, to + t * batch.out, work))
      return status;
  return success;
}

// Copies complex points.
template <class R>
void copy_points(const axes& a, const loop& batch, const R* from, R* to) {
  nest points;
  for (int k = 0; k < a.rank; k++) points.add({a[k].length, a[k].in, a[k].out});
  points.add(batch);
  points.each([&](std::int64_t in, std::int64_t out) {
    to[out] = from[in];
    to[out + 1] = from[in + 1];
    return success;
  });
}

// Whether the transforms can be done one after the other: no output reaches a later input.
template <class R>
bool one_after_the_other(const axes& a, bool forward, const loop& batch, const R* from,
                         const R* to) {
  std::int64_t lowest_input = 0, highest_output = forward ? 1 : 0;
  for (int k = 0; k < a.rank; k++) {
    const std::int64_t n = a[k].node->length, half = k == 0 ? n / 2 + 1 : n;
    lowest_input += std::min<std::int64_t>(0, ((forward ? n : half) - 1) * a[k].in);
    highest_output += std::max<std::int64_t>(0, ((forward ? half : n) - 1) * a[k].out);
  }
  const auto clear = [&](std::int64_t t) {
    return to + t * batch.out + highest_output < from + (t + 1) * batch.in + lowest_input;
  };
  return batch.count < 2 || (batch.in > 0 && clear(0) && clear(batch.count - 2));
}

// Both sides in one array, which the descriptor's strides may lay out in any way. Unless the rows
// coincide, the complex side goes through a place of its own: for one transform or, where outputs
// reach later inputs, for the whole batch.
template <class R>
std::int32_t transform_half_spectrum_in_place(dft_descriptor* d, bool forward, std::int64_t count,
                                              R* from, R* to, void* work) {
  const axes a = half_spectrum_axes(d, forward);
  const loop batch = half_spectrum_batch(d, forward, count);
  if (rows_coincide(a, batch, from, to))
    return transform_half_spectrum(d, forward, count, from, to, work);

  const std::int64_t chunk = one_after_the_other(a, forward, batch, from, to) ? 1 : count;
  const dense_half dense(a, a);
  const buffer<R> half(chunk * dense.reals);
  if (!half) return no_memory;
  for (std::int64_t first = 0; first < count; first += chunk) {
    R* const input = from + first * batch.in;
    R* const output = to + first * batch.out;
    if (!forward)
      copy_points(with_half_rows(dense.into), {chunk, batch.in, dense.reals}, input, half.get());
    for (std::int64_t t = 0; t < chunk; t++) {
      R* const place = half.get() + t * dense.reals;
      R *const x = input + t * batch.in, *const y = output + t * batch.out;
      const auto status = forward
                              ? to_half_spectrum(dense.into, single, x, place, work)
                              : from_half_spectrum(dense.into, dense.out_of, place, place, y, work);
      if (status) return status;
    }
    if (forward)
      copy_points(with_half_rows(dense.out_of), {chunk, dense.reals, batch.out}, half.get(),
                  output);
  }
  return success;
}

}  // namespace qvx::dft
