// Real transforms whose spectrum is the complex half: rows of n reals and of n / 2 + 1 complex
// values. Along the further dimensions all is complex.
#pragma once

#include "dft/compute/real.h"
#include "dft/compute/scratch.h"

namespace qvx::dft {

// Steps of the real and the complex side; forward the reals are the source. The first axis counts
// the complex values of a row. A single dimension gets a second one of one point.
inline axes half_spectrum_axes(dft_descriptor* d, bool forward) {
  axes a;
  for (dft_descriptor* node = d; node; node = node->next_node)
    a.add({node->length, (forward ? 1 : 2) * node->input_stride,
           (forward ? 2 : 1) * node->output_stride, node});
  a[0].length = d->length / 2 + 1;
  if (a.rank() == 1) a.add({1, 0, 0, nullptr});
  return a;
}

inline loop half_spectrum_batch(const dft_descriptor* d, bool forward, i64 count) {
  return batch_of(d, count, (forward ? 1 : 2) * d->input_distance,
                  (forward ? 2 : 1) * d->output_distance);
}

// The rows of one plane.
template <class R>
std::int32_t rows_to_spectra(const axes& a, dft_line_routine* routine, R* from, R* to, void* work) {
  return to_spectra<R>(routine, a[0].node, {from, a[0].in, a[1].in},
                       {to, to + 1, a[0].out, a[1].out}, a[1].length, work);
}

template <class R>
std::int32_t to_half_spectrum(const axes& a, R* from, R* to, void* work) {
  const auto rows = [&](i64 in, i64 out) {
    return rows_to_spectra(a, a[0].node->*fields<R>::real_line[true], from + in, to + out, work);
  };
  return by_planes(a, true, rows, interleaved_values<R>(to), work);
}

// Backward, the complex passes come first, that of the last dimension at their head. It reads the
// source, the others stay in the destination. Both may be the same.
template <class R>
class backward_passes {
 public:
  backward_passes(const axes& a, R* from, R* to, void* work)
      : a_(a),
        inside_(a.in_destination()),
        from_(interleaved_values<R>(from)),
        to_(interleaved_values<R>(to)),
        work_(work) {}

  // All lines of the dimensions beyond the second.
  std::int32_t beyond_planes() const {
    std::int32_t status = success;
    for (int k = a_.rank() - 1; k >= 2 && !status; k--)
      if (is_needed(k)) status = pass(axes_of(k), k, routine(k), source(k), to_, work_);
    return status;
  }

  // The columns of the plane that begins `offset` reals into the destination.
  std::int32_t columns(i64 offset) const {
    if (!is_needed(1)) return success;
    const axes& a = axes_of(1);
    return plane_pass(a[1], a[0], routine(1), source(1) + offset, to_ + offset, work_);
  }

 private:
  bool reads_source(int k) const { return k == a_.rank() - 1 && from_.re != to_.re; }
  bool is_needed(int k) const { return a_[k].length > 1 || reads_source(k); }
  const axes& axes_of(int k) const { return reads_source(k) ? a_ : inside_; }
  values<R> source(int k) const { return reads_source(k) ? from_ : to_; }
  dft_line_routine* routine(int k) const { return a_[k].node->*fields<R>::complex_line[false]; }

  const axes &a_, inside_;
  const values<R> from_, to_;
  void* const work_;
};

// `half` is the destination of `spectrum` and the source of `rows`. It may be the place of the
// input.
template <class R>
std::int32_t from_half_spectrum(const axes& spectrum, const axes& rows, R* from, R* half, R* to,
                                void* work) {
  const backward_passes<R> passes(spectrum, from, half, work);
  if (const auto status = passes.beyond_planes()) return status;
  return each_plane(rows, [&](i64 in, i64 out) {
    if (const auto status = passes.columns(in)) return status;
    R* const spectra = half + in;
    return from_spectra<R>(rows[0].node, {spectra, spectra + 1, rows[0].in, rows[1].in},
                           {to + out, rows[0].out, rows[1].out}, rows[1].length, work);
  });
}

// A dense array of complex rows, whose values are `step` reals apart: the steps into it and out of
// it.
struct dense_half {
  axes into, out_of;
  i64 reals;

  explicit dense_half(const axes& a, i64 step = 2) : into(a), out_of(a), reals(step) {
    for (int k = 0; k < a.rank(); k++) {
      into[k].out = out_of[k].in = reals;
      reals *= a[k].length;
    }
  }
};

// In place, every row of reals can lie exactly under its spectrum.
inline bool rows_coincide(const axes& a, const loop& batch, const void* from, const void* to) {
  bool same = from == to && a[0].in > 0 && a[0].in * a[0].out == 2 &&
              (batch.count < 2 || batch.in == batch.out);
  for (int k = 1; k < a.rank(); k++) same &= a[k].in == a[k].out;
  return same;
}

// Backward to rows of an even number n of neighbouring reals. They have room for their half
// spectrum but for value n / 2. That column has a place of its own until all passes but the last
// are done: then its real parts are the imaginary parts of value 0, as the layout `perm` has it.
template <class R>
std::int32_t from_half_spectrum_in_rows(const axes& a, R* from, R* to, void* work) {
  dft_descriptor* const node = a[0].node;
  const i64 n = node->length;
  axes columns = a, middle = a, rows = a;
  columns[0].length = n / 2;
  columns[0].out = 2;
  middle[0].length = 1;
  middle[0].out = 2;
  i64 size = 4;  // neighbours would be a row, whose last bits are others
  for (int k = 1; k < a.rank(); k++) {
    rows[k].in = middle[k].out = size;
    size *= a[k].length;
  }
  const scratch<R> own(size);
  if (!own) return no_memory;

  const backward_passes<R> passes(columns, from, to, work);
  const backward_passes<R> middle_passes(middle, from + n / 2 * a[0].in, own.get(), work);
  if (const auto status = passes.beyond_planes()) return status;
  if (const auto status = middle_passes.beyond_planes()) return status;
  return each_plane(rows, [&](i64 in, i64 out) {
    if (const auto status = passes.columns(out)) return status;
    if (const auto status = middle_passes.columns(in)) return status;
    R* const plane = to + out;
    const i64 distance = a[1].out, count = a[1].length;
    for (i64 i = 0; i < count; i++) plane[i * distance + 1] = own.get()[in + i * rows[1].in];
    const fft_reals<R> both{plane, 1, distance};
    return real_rows<R, false>(node, fft_layout::perm, both, both, count, work);
  });
}

template <class R>
std::int32_t from_half_spectrum(const axes& a, R* from, R* to, void* work) {
  if (rows_coincide(a, single, from, to))
    return from_half_spectrum(a.in_source(), a, from, from, to, work);
  const dense_half dense(a);
  bool pairs = a[0].node->length % 2 == 0 && a[0].out == 1;  // that the engine takes as columns
  for (int k = 1; k < a.rank(); k++) pairs &= a[k].out % 2 == 0;
  constexpr i64 much_memory = 1 << 20;
  if (pairs && dense.reals > much_memory) return from_half_spectrum_in_rows(a, from, to, work);
  const scratch<R> half(dense.reals);
  if (!half) return no_memory;
  return from_half_spectrum(dense.into, dense.out_of, from, half.get(), to, work);
}

// A batch that goes through each dimension as a whole.
template <class R>
std::int32_t to_half_spectra_together(const axes& a, const loop& batch, R* from, R* to,
                                      void* work) {
  dft_descriptor* const node = a[0].node;
  const auto rows = [&](i64 in, i64 out, const loop& run) {
    return to_spectra<R>(node->*fields<R>::real_line[true], node, {from + in, a[0].in, run.in},
                         {to + out, to + out + 1, a[0].out, run.out}, run.count, work);
  };
  const auto status = pass_rows(a, batch, [&](const axes& all, nest&& others) {
    return along(all, 0, rows, std::move(others));
  });
  if (status) return status;
  const loop inside = {batch.count, batch.out, batch.out};
  return pass_together(a.in_destination(), 1, inside, true, interleaved_values<R>(to), work);
}

// Backward, its values are neighbours in between.
template <class R>
std::int32_t from_half_spectra_together(const axes& a, const loop& batch, R* from, R* to,
                                        void* work) {
  const loop into = {batch.count, batch.in, 2}, inside = {batch.count, 2, 2};
  const loop out_of = {batch.count, 2, batch.out};
  const dense_half dense(a, 2 * std::max<i64>(batch.count, 2));  // one alone would look like rows
  const scratch<R> half(dense.reals);
  if (!half) return no_memory;
  const auto values = interleaved_values<R>(half.get());
  auto status = pass(dense.into, 1, a[1].node->*fields<R>::complex_line[false],
                     interleaved_values<R>(from), values, work, nest(into));
  if (!status) status = pass_together(dense.into.in_destination(), 2, inside, false, values, work);
  if (status) return status;
  const auto rows = [&](i64 in, i64 out, const loop& run) {
    return from_spectra<R>(a[0].node, {values.re + in, values.im + in, dense.out_of[0].in, run.in},
                           {to + out, a[0].out, run.out}, run.count, work);
  };
  return along(dense.out_of, 0, rows, nest(out_of));
}

// Source and destination don't overlap, or their rows coincide.
template <class R>
std::int32_t half_spectra(const axes& a, const loop& batch, bool forward, R* from, R* to,
                          void* work) {
  const axis& row = a[0];
  if (!a[1].node) {
    if (forward)
      return to_spectra<R>(row.node->*fields<R>::real_line[true], row.node,
                           {from, row.in, batch.in}, {to, to + 1, row.out, batch.out}, batch.count,
                           work);
    return from_spectra<R>(row.node, {from, from + 1, row.in, batch.in}, {to, row.out, batch.out},
                           batch.count, work);
  }
  i64 together = done_together(a, batch);
  if (!forward)  // All their spectra need memory.
    together = std::min(together, std::max<i64>(8, (1 << 20) / a.points()));
  for (i64 t = 0; t < batch.count; t += together) {
    R *const x = from + t * batch.in, *const y = to + t * batch.out;
    const loop part = {std::min(together, batch.count - t), batch.in, batch.out};
    const auto status = together > 1
                            ? (forward ? to_half_spectra_together<R>
                                       : from_half_spectra_together<R>)(a, part, x, y, work)
                        : forward ? to_half_spectrum(a, x, y, work)
                                  : from_half_spectrum(a, x, y, work);
    if (status) return status;
  }
  return success;
}

template <class R>
std::int32_t transform_half_spectrum(dft_descriptor* d, bool forward, i64 count, R* from, R* to,
                                     void* work) {
  return half_spectra(half_spectrum_axes(d, forward), half_spectrum_batch(d, forward, count),
                      forward, from, to, work);
}

// Copies complex points.
template <class R>
void copy_points(const axes& a, const loop& batch, const R* from, R* to) {
  nest points;
  const bool batch_first = batch.count > a[0].length;  // long loops are faster inside
  if (batch_first) points.add(batch);
  for (int k = 0; k < a.rank(); k++) points.add({a[k].length, a[k].in, a[k].out});
  if (!batch_first) points.add(batch);
  points.each_run([&](i64 in, i64 out, const loop& run) {
    for (i64 i = 0; i < run.count; i++) pair(to + out + i * run.out) = pair(from + in + i * run.in);
    return success;
  });
}

// Whether the transforms can be done one after the other: no output reaches a later input.
template <class R>
bool one_after_the_other(const axes& a, bool forward, const loop& batch, const R* from,
                         const R* to) {
  i64 lowest_input = 0, highest_output = forward ? 1 : 0;
  for (int k = 0; k < a.rank(); k++) {
    const i64 half = a[k].length, n = k == 0 ? a[0].node->length : half;
    lowest_input += std::min<i64>(0, ((forward ? n : half) - 1) * a[k].in);
    highest_output += std::max<i64>(0, ((forward ? half : n) - 1) * a[k].out);
  }
  const auto clear = [&](i64 t) {
    return to + t * batch.out + highest_output < from + (t + 1) * batch.in + lowest_input;
  };
  return batch.count < 2 || (batch.in > 0 && clear(0) && clear(batch.count - 2));
}

// Both sides in one array, which the descriptor's strides may lay out in any way. Unless the rows
// coincide, the complex side goes through a place of its own: for one transform or, where outputs
// reach later inputs, for the whole batch. There, many that lie side by side do so, too.
template <class R>
std::int32_t transform_half_spectrum_in_place(dft_descriptor* d, bool forward, i64 count, R* from,
                                              R* to, void* work) {
  const axes a = half_spectrum_axes(d, forward);
  const loop batch = half_spectrum_batch(d, forward, count);
  if (rows_coincide(a, batch, from, to)) return half_spectra(a, batch, forward, from, to, work);

  const i64 chunk = one_after_the_other(a, forward, batch, from, to) ? 1 : count;
  const bool side_by_side = lie_side_by_side(a, batch) && done_together(a, batch) > 1;
  const dense_half dense(a, side_by_side ? 2 * std::max<i64>(chunk, 2) : 2);
  const scratch<R> half(side_by_side ? dense.reals : chunk * dense.reals);
  if (!half) return no_memory;
  const i64 next = side_by_side ? 2 : dense.reals;
  const loop in = batch_of(d, chunk, batch.in, next), out = batch_of(d, chunk, next, batch.out);
  for (i64 first = 0; first < count; first += chunk) {
    R *const input = from + first * batch.in, *const output = to + first * batch.out;
    if (!forward) copy_points(dense.into, in, input, half.get());
    const auto status = forward ? half_spectra(dense.into, in, true, input, half.get(), work)
                                : half_spectra(dense.out_of, out, false, half.get(), output, work);
    if (status) return status;
    if (forward) copy_points(dense.out_of, out, half.get(), output);
  }
  return success;
}

}  // namespace qvx::dft
