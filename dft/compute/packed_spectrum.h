// Real transforms whose spectrum is packed into reals, of one or two dimensions.
#pragma once

#include "dft/compute/real.h"

namespace qvx::dft {

// Steps from column to column and from row to row.
struct steps {
  i64 column, row;
};

// Complex columns, each of which takes two columns of reals.
template <class R>
fft_lines<R> packed_columns(R* data, i64 column, i64 row) {
  return {data, data + column, row, 2 * column};
}

// One plane. Its columns 0 and (for even n) n / 2 are real and get packed spectra of their own; the
// others are complex.
template <class R>
struct packed_plane {
  dft_descriptor* root;
  void* work;
  dft_descriptor* next = root->next_node;
  i64 n = root->length, m = next->length;

  std::int32_t complex_columns(bool forward, i64 from_pairs, i64 to_pairs, R* from, steps in, R* to,
                               steps out) const {
    const auto columns = [](R* data, i64 place, steps by) {
      return packed_columns(data + place * by.column, by.column, by.row);
    };
    return transform_lines<R>(next->*fields<R>::complex_line[forward], next,
                              columns(from, from_pairs, in), columns(to, to_pairs, out),
                              (n - 1) / 2, work);
  }

  std::int32_t forward(R* from, steps in, R* to, steps out) const {
    const packed_places row = places_of(layout(root), n);
    const auto status = to_packed<R>(root->*fields<R>::real_line[true], root,
                                     {from, in.column, in.row}, {to, out.column, out.row}, m, work);
    if (status || m == 1) return status;
    const i64 real_columns[] = {0, row.middle};
    for (int i = 0; i < 2 - n % 2; i++) {
      const fft_reals<R> reals = {to + real_columns[i] * out.column, out.row, 0};
      const auto failed = to_packed(next->*fields<R>::real_line[true], next, reals, reals, 1, work);
      if (failed) return failed;
    }
    return complex_columns(true, row.pairs, row.pairs, to, out, to, out);
  }

  // Out of place the rows in between have n reals, in the layout that the row routine reads.
  std::int32_t backward(R* from, steps in, R* to, steps out) const {
    const fft_reals<R> result = {to, out.column, out.row};
    if (m == 1) return from_packed(root, {from, in.column, in.row}, result, 1, work);
    const bool permuted = root->backward_input_perm;
    const packed_places row = places_of(layout(root), n);
    const packed_places between = permuted ? places_of(fft_layout::perm, n) : row;
    if (const auto status = complex_columns(false, row.pairs, between.pairs, from, in, to, out))
      return status;
    const i64 real_columns[][2] = {{0, 0}, {row.middle, between.middle}};
    for (int i = 0; i < 2 - n % 2; i++) {
      const auto [place, new_place] = real_columns[i];
      const auto status = from_packed<R>(next, {from + place * in.column, in.row, 0},
                                         {to + new_place * out.column, out.row, 0}, 1, work);
      if (status) return status;
    }
    if (!permuted) return from_packed(root, result, result, m, work);
    return packed_lines<R, false>(root->*fields<R>::real_line[false], root, result, n, result, n, m,
                                  work);
  }
};

template <class R>
std::int32_t transform_packed(dft_descriptor* d, bool forward, bool in_place, i64 count, R* from,
                              R* to, void* work) {
  const auto stride = [&](const dft_descriptor* node) {
    return in_place ? node->input_stride : node->output_stride;
  };
  const loop batch =
      batch_of(d, count, d->input_distance, in_place ? d->input_distance : d->output_distance);
  if (d->committed_rank == 1) {
    const fft_reals<R> x = {from, d->input_stride, batch.in}, y = {to, stride(d), batch.out};
    return forward ? to_packed(d->*fields<R>::real_line[true], d, x, y, count, work)
                   : from_packed(d, x, y, count, work);
  }
  for (i64 t = 0; t < count; t++) {
    if (d->committed_rank != 2) return unsupported;
    const packed_plane<R> plane{d, work};
    R *const x = from + t * batch.in, *const y = to + t * batch.out;
    const steps in = {d->input_stride, d->next_node->input_stride};
    const steps out = {stride(d), stride(d->next_node)};
    if (const auto status = forward ? plane.forward(x, in, y, out) : plane.backward(x, in, y, out))
      return status;
  }
  return success;
}

}  // namespace qvx::dft
