// Lines of one committed dimension: many of them, and the nodes' routines, which take one line of
// neighbouring values.
#pragma once

#include "dft/compute/lines.h"
#include "dft/descriptor/descriptor.h"
#include "fft_engine/complex_lines.h"
#include "fft_engine/kernels/real_codelets.h"
#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// The fields of a descriptor for one precision: routines are indexed by the direction, 1 is
// forward.
template <class R>
struct fields;
template <>
struct fields<double> {
  static constexpr dft_line_routine* dft_descriptor::*complex_line[] = {
      &dft_descriptor::node_backward_z, &dft_descriptor::node_forward_z};
  static constexpr dft_line_routine* dft_descriptor::*parallel_line[] = {
      &dft_descriptor::parallel_backward_z, &dft_descriptor::parallel_forward_z};
  static constexpr dft_line_routine* dft_descriptor::*real_line[] = {
      &dft_descriptor::node_backward_r_d, &dft_descriptor::node_forward_r_d};
  static constexpr double dft_descriptor::*scale[] = {&dft_descriptor::committed_backward_scale,
                                                      &dft_descriptor::committed_forward_scale};
};
template <>
struct fields<float> {
  static constexpr dft_line_routine* dft_descriptor::*complex_line[] = {
      &dft_descriptor::node_backward_c, &dft_descriptor::node_forward_c};
  static constexpr dft_line_routine* dft_descriptor::*parallel_line[] = {
      &dft_descriptor::parallel_backward_c, &dft_descriptor::parallel_forward_c};
  static constexpr dft_line_routine* dft_descriptor::*real_line[] = {
      &dft_descriptor::node_backward_r_s, &dft_descriptor::node_forward_r_s};
  static constexpr float dft_descriptor::*scale[] = {&dft_descriptor::committed_backward_scale_s,
                                                     &dft_descriptor::committed_forward_scale_s};
};

template <class R>
const fft_dft_spec<R>& complex_spec(const dft_descriptor* node) {
  return *static_cast<const fft_dft_spec<R>*>(node->complex_spec);
}
template <class R>
const fft_dft_spec<R>& real_spec(const dft_descriptor* node) {
  return *static_cast<const fft_dft_spec<R>*>(node->real_spec);
}

// Runs the engine with the caller's work area or, where it has none, with one for this call.
template <class R, class Run>
std::int32_t with_work(const fft_dft_spec<R>& spec, void* work, const Run& run) {
  buffer<char> own;
  if (!work)
    if (const i64 size = fft_dft_spec_buffer_size(spec)) {
      own = buffer<char>(size);
      if (!own) return no_memory;
      work = own.get();
    }
  return run(work);
}

// What the engine doesn't take as it lies goes through rows. Only that way needs a closure, which
// captures values: with references short lines would have to wait for it, too.
template <class R, bool Forward>
std::int32_t complex_lines(const dft_descriptor* node, const fft_lines<R>& from,
                           const fft_lines<R>& to, i64 count, void* work) {
  const auto& spec = complex_spec<R>(node);
  if (const i64 missing = work ? 0 : fft_dft_spec_buffer_size(spec)) {
    const buffer<char> own(missing);
    return own ? complex_lines<R, Forward>(node, from, to, count, own.get()) : no_memory;
  }
  const R scale = node->*fields<R>::scale[Forward];
  if (fft_dft_lines(spec, from, to, count, Forward, scale, work)) return success;
  const i64 n = node->length;
  return through_block(from, n, to, n, count, [=, &spec](auto x, auto y, i64 lines) {
    fft_dft_lines(spec, pairs(x), pairs(y), lines, Forward, scale, work);
    return std::int32_t(success);
  });
}

// With split storage source and destination are each a pair of arrays.
template <class R, bool Forward>
std::int32_t complex_line(void* source, void* destination, dft_descriptor* node, void* work) {
  if (is_split(node)) {
    const auto from = static_cast<R**>(source), to = static_cast<R**>(destination);
    return complex_lines<R, Forward>(node, fft_values(from[0], from[1]), fft_values(to[0], to[1]),
                                     1, work);
  }
  const auto& spec = complex_spec<R>(node);
  return with_work(spec, work, [&](void* area) {
    fft_dft_row<R>(spec, static_cast<complex<R>*>(source), static_cast<complex<R>*>(destination),
                   Forward, node->*fields<R>::scale[Forward], area);
    return std::int32_t(success);
  });
}

inline bool is_packed_format(const dft_descriptor* d) {
  return d->packed_format >= ccs && d->packed_format <= ccs_alias;
}

inline bool is_ccs(const dft_descriptor* d) {
  return d->conjugate_even_storage == half_spectrum || d->packed_format == ccs ||
         d->packed_format == ccs_alias;
}

// For odd lengths `pack` is `perm`.
inline fft_layout layout(const dft_descriptor* d) {
  return is_ccs(d)                                        ? fft_layout::ccs
         : d->packed_format == pack && d->length % 2 == 0 ? fft_layout::pack
                                                          : fft_layout::perm;
}

// Rows of reals, and their spectra in rows of as many or two more. The distance of a single row
// that has no neighbours is 0.
template <class R, bool Forward>
std::int32_t real_rows(const dft_descriptor* node, fft_layout spectrum, fft_reals<R> from,
                       fft_reals<R> to, i64 count, void* work) {
  const auto& spec = real_spec<R>(node);
  const R scale = node->*fields<R>::scale[Forward];
  return with_work(spec, work, [&](void* area) {
    (Forward ? fft_dft_fwd_r<R> : fft_dft_bwd_r<R>)(spec, from, to, count, spectrum, scale, area);
    return std::int32_t(success);
  });
}

// The layout of spectra that the node's own routine reads or writes. Out of place, the rows of
// several dimensions have only n reals in the destination, so a backward transform finds its half
// spectrum there in the layout `perm`.
inline fft_layout line_layout(const dft_descriptor* node, bool forward) {
  return !forward && node->backward_input_perm ? fft_layout::perm : layout(node);
}

template <class R, bool Forward>
std::int32_t real_line(void* source, void* destination, dft_descriptor* node, void* work) {
  return real_rows<R, Forward>(node, line_layout(node, Forward), {static_cast<R*>(source), 1, 0},
                               {static_cast<R*>(destination), 1, 0}, 1, work);
}

}  // namespace qvx::dft
