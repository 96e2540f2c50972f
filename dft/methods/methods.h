// Ways to run transforms beside the general one. Most of them leave the work to a descriptor of
// their own, which hangs at `method_data`.
#pragma once

#include <bit>

#include "dft/descriptor/descriptor.h"
#include "qvx/complex.h"

namespace qvx::dft {

// Takes a descriptor over. What fails after this is released by the reset that follows.
inline void take_charge(const dft_method* method, dft_descriptor* d, void* data,
                        dft_compute_routine* forward, dft_compute_routine* backward) {
  d->method = method;
  d->method_data = data;
  d->compute_forward = forward;
  d->compute_backward = backward;
  d->nioargs = is_in_place(d) ? 1 : 2;
  d->commit_status = committed;
}

inline dft_descriptor* inner(const dft_descriptor* d) {
  return static_cast<dft_descriptor*>(d->method_data);
}

// Commits a descriptor that does work of another one, with no more threads than that has.
inline std::int32_t commit_within(const dft_descriptor* d, dft_descriptor* inner) {
  inner->thread_limit = d->threads;
  inner->number_of_user_threads = d->number_of_user_threads;
  return inner->method_table->commit(inner);
}

// Takes charge and commits the inner descriptor.
inline std::int32_t commit_inner(const dft_method* method, dft_descriptor* d, dft_descriptor* inner,
                                 dft_compute_routine* forward, dft_compute_routine* backward) {
  take_charge(method, d, inner, forward, backward);
  return commit_within(d, inner);
}

inline void release_compute(dft_descriptor* d) {
  d->method_data = nullptr;
  d->compute_forward = d->compute_backward = nullptr;
  d->commit_status = uncommitted;
}

inline std::int32_t release_inner(const dft_method* method, dft_descriptor* d) {
  if (d->method != method) return other_method;
  if (d->method_data) inner(d)->free(inner(d));
  release_compute(d);
  return success;
}

// Whether it is a single line of neighbouring values.
inline bool is_single_line(const dft_descriptor* d) {
  return d->number_of_transforms == 1 && d->committed_howmany.count == 1 &&
         d->committed_rank == 1 && d->input_stride == 1 && d->output_stride == 1;
}

// Whether complex lines of this length are too long for the engine or, at other lengths than powers
// of two, for the size of its tables.
template <class R>
bool is_very_long(i64 n) {
  const i64 most_bytes = std::has_single_bit(std::uint64_t(n)) ? 1 << 30 : 1 << 28;
  return n > most_bytes / i64(sizeof(complex<R>));
}

// Complex lines of any length, as a convolution: large primes that the engine can't take.
template <class R>
std::int32_t commit_chirp_line(const dft_method* method, dft_descriptor* d);
template <class R>
std::int32_t release_chirp_line(const dft_method* method, dft_descriptor* d);
template <class R>
inline constexpr dft_method chirp_line = {&commit_chirp_line<R>, &release_chirp_line<R>};

// Real lines of even length, as complex ones of half the length: long ones and those for threads.
template <class R>
std::int32_t commit_halved_line(const dft_method* method, dft_descriptor* d);
template <class R>
inline constexpr dft_method halved_line = {&commit_halved_line<R>, &release_inner};

// Real lines of any length, as complex ones without imaginary parts.
template <class R>
std::int32_t commit_widened_line(const dft_method* method, dft_descriptor* d);
template <class R>
inline constexpr dft_method widened_line = {&commit_widened_line<R>, &release_inner};

// Real transforms of three dimensions with packed storage. They get a complex half spectrum all the
// same.
std::int32_t commit_real_solid(const dft_method* method, dft_descriptor* d);
inline constexpr dft_method real_solid = {&commit_real_solid, &release_inner};

}  // namespace qvx::dft
