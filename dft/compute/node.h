// One line of a committed dimension: what the nodes' routines do.
#pragma once

#include "fft_engine/fft.h"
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
  static constexpr dft_line_routine* dft_descriptor::*real_line[] = {
      &dft_descriptor::node_backward_r_d, &dft_descriptor::node_forward_r_d};
  static constexpr double dft_descriptor::*scale[] = {&dft_descriptor::committed_backward_scale,
                                                      &dft_descriptor::committed_forward_scale};
};
template <>
struct fields<float> {
  static constexpr dft_line_routine* dft_descriptor::*complex_line[] = {
      &dft_descriptor::node_backward_c, &dft_descriptor::node_forward_c};
  static constexpr dft_line_routine* dft_descriptor::*real_line[] = {
      &dft_descriptor::node_backward_r_s, &dft_descriptor::node_forward_r_s};
  static constexpr float dft_descriptor::*scale[] = {&dft_descriptor::committed_backward_scale_s,
                                                     &dft_descriptor::committed_forward_scale_s};
};

template <class R, bool Forward>
void engine_lines(const dft_descriptor* node, const fft_lines<R>& from, const fft_lines<R>& to,
                  std::int64_t count, void* work) {
  const auto& spec = *static_cast<const fft_dft_spec<R>*>(node->complex_spec);
  const R scale = node->*fields<R>::scale[Forward];
  (Forward ? fft_dft_fwd<R> : fft_dft_bwd<R>)(spec, from, to, count, scale, work);
}

// With split storage source and destination are each a pair of arrays.
template <class R, bool Forward>
std::int32_t complex_line(void* source, void* destination, dft_descriptor* node, void* work) {
  if (node->complex_storage == split) {
    const auto from = static_cast<R**>(source), to = static_cast<R**>(destination);
    engine_lines<R, Forward>(node, fft_values(from[0], from[1]), fft_values(to[0], to[1]), 1, work);
  } else {
    fft_dft_row<R>(*static_cast<const fft_dft_spec<R>*>(node->complex_spec),
                   static_cast<const complex<R>*>(source), static_cast<complex<R>*>(destination),
                   !Forward, node->*fields<R>::scale[Forward], work);
  }
  return success;
}

inline bool is_ccs(const dft_descriptor* d) {
  return d->conjugate_even_storage == half_spectrum || d->packed_format == ccs ||
         d->packed_format == ccs_alias;
}

inline fft_layout layout(const dft_descriptor* d) {
  return is_ccs(d)                  ? fft_layout::ccs
         : d->packed_format == pack ? fft_layout::pack
                                    : fft_layout::perm;
}

template <class R>
const fft_dft_spec<R>& real_spec(const dft_descriptor* node) {
  return *static_cast<const fft_dft_spec<R>*>(node->real_spec);
}

template <class R, bool Forward>
std::int32_t transform_real(void* source, void* destination, const dft_descriptor* node,
                            fft_layout spectrum, void* work) {
  (Forward ? fft_dft_fwd_r<R> : fft_dft_bwd_r<R>)(real_spec<R>(node), static_cast<const R*>(source),
                                                  static_cast<R*>(destination), spectrum,
                                                  node->*fields<R>::scale[Forward], work);
  return success;
}

// Out of place, the rows of several dimensions have only n reals in the destination, so a backward
// transform finds its half spectrum there in the layout `perm`.
template <class R>
std::int32_t permuted_line(void* source, void* destination, dft_descriptor* node, void* work) {
  return transform_real<R, false>(source, destination, node, fft_layout::perm, work);
}

template <class R, bool Forward>
std::int32_t real_line(void* source, void* destination, dft_descriptor* node, void* work) {
  const bool permuted = !Forward && node->backward_input_perm;
  return transform_real<R, Forward>(source, destination, node,
                                    permuted ? fft_layout::perm : layout(node), work);
}

}  // namespace qvx::dft
