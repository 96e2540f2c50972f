// Real transforms whose spectrum is packed into reals, of one or two dimensions.
#pragma once

#include "dft/compute/complex.h"

namespace qvx::dft {

// Where a packed spectrum of n reals lies: how many reals it has, where its first complex value
// begins, and where the real one of index n / 2 is (for even n).
struct packed_places {
  std::int64_t reals, pairs, middle;

  packed_places(fft_layout layout, std::int64_t n) {
    if (layout == fft_layout::ccs)
      *this = {2 * (n / 2 + 1), 2, n};
    else if (layout == fft_layout::pack)
      *this = {n, 1, n - 1};
    else
      *this = {n, n % 2 ? 1 : 2, 1};
  }

 private:
  packed_places(std::int64_t all, std::int64_t first, std::int64_t half)
      : reals(all), pairs(first), middle(half) {}
};

// Steps from column to column and from row to row.
struct steps {
  std::int64_t column, row;
};

// One plane. Its columns 0 and (for even n) n / 2 are real and get packed spectra of their own; the
// others are complex.
template <class R>
struct packed_plane {
  dft_descriptor* root;
  void* work;
  dft_descriptor* next = root->next_node;
  std::int64_t n = root->length, m = next->length;

  std::int32_t complex_columns(bool forward, std::int64_t from_pairs, std::int64_t to_pairs,
                               R* from, steps in, R* to, steps out) const {
    const auto columns = [](R* data, std::int64_t place, steps by) {
      R* const first = data + place * by.column;
      return fft_lines<R>{first, first + by.column, by.row, 2 * by.column};
    };
    return transform_lines<R>(next->*fields<R>::complex_line[forward], next,
                              columns(from, from_pairs, in), columns(to, to_pairs, out),
                              (n - 1) / 2, work);
  }

  std::int32_t forward(R* from, steps in, R* to, steps out) const {
    const packed_places row(layout(root), n), column(layout(root), m);
    const auto status = transform_lines(root->*fields<R>::real_line[true], root,
                                        real_lines<R>{from, in.column, in.row}, n,
                                        real_lines<R>{to, out.column, out.row}, row.reals, m, work);
    if (status || m == 1) return status;
    const std::int64_t real_columns[] = {0, row.middle};
    for (int i = 0; i < 2 - n % 2; i++) {
      const real_lines<R> reals = {to + real_columns[i] * out.column, out.row, 0};
      if (const auto failed = transform_lines(next->*fields<R>::real_line[true], next, reals, m,
                                              reals, column.reals, 1, work))
        return failed;
    }
    return complex_columns(true, row.pairs, row.pairs, to, out, to, out);
  }

  // Out of place the rows in between have n reals, in the layout that the row routine reads.
  std::int32_t backward(R* from, steps in, R* to, steps out) const {
    const packed_places row(layout(root), n), column(layout(root), m);
    const auto reals = [](R* data, steps by) { return real_lines<R>{data, by.column, by.row}; };
    if (m == 1)
      return transform_lines(&stored_line<R>, root, reals(from, in), row.reals, reals(to, out), n,
                             1, work);
    const packed_places between(root->backward_input_perm ? fft_layout::perm : layout(root), n);
    if (const auto status = complex_columns(false, row.pairs, between.pairs, from, in, to, out))
      return status;
    const std::int64_t real_columns[][2] = {{0, 0}, {row.middle, between.middle}};
    for (int i = 0; i < 2 - n % 2; i++) {
      const real_lines<R> spectrum = {from + real_columns[i][0] * in.column, in.row, 0};
      const real_lines<R> result = {to + real_columns[i][1] * out.column, out.row, 0};
      if (const auto status =
              transform_lines(&stored_line<R>, next, spectrum, column.reals, result, m, 1, work))
        return status;
    }
    return transform_lines(root->*fields<R>::real_line[false], root, reals(to, out), between.reals,
                           reals(to, out), n, m, work);
  }
};

template <class R>
std::int32_t transform_packed(dft_descriptor* d, bool forward, bool in_place, std::int64_t count,
                              R* from, R* to, void* work) {
  const auto stride = [&](const dft_descriptor* node) {
    return in_place ? node->input_stride : node->output_stride;
  };
  const std::int64_t distance = in_place ? d->input_distance : d->output_distance;
  if (d->committed_rank == 1) {
    const std::int64_t reals = packed_places(layout(d), d->length).reals;
    return transform_lines(d->*fields<R>::real_line[forward], d,
                           real_lines<R>{from, d->input_stride, d->input_distance},
                           forward ? d->length : reals, real_lines<R>{to, stride(d), distance},
                           forward ? reals : d->length, count, work);
  }
  for (std::int64_t t = 0; t < count; t++) {
    if (d->committed_rank != 2) return unsupported;
    const packed_plane<R> plane{d, work};
    R *const x = from + t * d->input_distance, *const y = to + t * distance;
    const steps in = {d->input_stride, d->next_node->input_stride};
    const steps out = {stride(d), stride(d->next_node)};
    if (const auto status = forward ? plane.forward(x, in, y, out) : plane.backward(x, in, y, out))
      return status;
  }
  return success;
}

}  // namespace qvx::dft
