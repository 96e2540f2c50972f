// How complex lines are transformed, by how they lie.
#pragma once

#include <type_traits>

#include "fft_engine/spec.h"

namespace qvx {

namespace fft {

// Those that no codelet takes.
template <class R>
bool transform_long_lines(const fft_dft_spec<R>& spec, const fft_lines<const R>& from,
                          const fft_lines<R>& to, i64 count, bool forward, R scale, void* work);

}  // namespace fft

// `count` transforms; a line that is alone has distances of 0. Source and destination are the same
// or don't overlap. False, and nothing is done, when the lines are better moved to rows, which are
// always taken. It is inlined because a call takes as long as a short line.
template <class R>
QVX_INLINE inline bool fft_dft_lines(const fft_dft_spec<R>& spec,
                                     const fft_lines<const std::type_identity_t<R>>& from,
                                     const fft_lines<std::type_identity_t<R>>& to, i64 count,
                                     bool forward, std::type_identity_t<R> scale, void* work) {
  const bool ready = is_interleaved(from) && is_interleaved(to) &&
                     (are_alone(from, to) || !spec.places.crowded[forward]);
  if (!spec.codelet || !(ready || (are_rows(from) && are_rows(to))))
    return fft::transform_long_lines<R>(spec, from, to, count, forward, scale, work);
  spec.codelet(from.re, from.stride, from.distance, to.re, to.stride, to.distance, count, forward,
               scale);
  return true;
}

}  // namespace qvx
