#include "fft_engine/fft.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "common/cache.h"
#include "common/roots.h"
#include "fft_engine/complex_lines.h"
#include "fft_engine/kernels/real_line_codelets.h"

namespace qvx {

using namespace fft;

namespace {

template <class T>
T* aligned(void* work) {
  return reinterpret_cast<T*>((reinterpret_cast<std::uintptr_t>(work) + 63) / 64 * 64);
}

// Space for n values that leaves what follows aligned.
i64 padded(i64 n) {
  return (n + 7) / 8 * 8;
}

// Into how many rows a real line of odd length is cut (real.cpp). Numbers near 15 are the fastest.
i64 odd_factor(i64 length) {
  i64 best = 1;
  for (i64 factor = 3; factor <= 27; factor += 2)
    if (length % factor == 0 && std::abs(factor - 15) <= std::abs(best - 15)) best = factor;
  return best;
}

// These three answer false when there was no memory.
template <class R>
bool init_even_twiddles(fft_dft_spec<R>& spec) {
  spec.real_twiddles = table<complex<R>>(spec.served / 2 + 1);
  if (!spec.real_twiddles) return false;
  const roots_of_unity root(4 * spec.length);
  for (i64 k = 0; k <= spec.served / 2; k++)
    spec.real_twiddles[k] = complex<R>(root(4 * k + spec.length));
  return true;
}

// Those of row 0 would be ones.
template <class R>
bool init_odd_twiddles(fft_dft_spec<R>& spec) {
  const i64 m = spec.served, rows = spec.length / m / 2;
  spec.real_twiddles = table<complex<R>>(rows * m);
  if (!spec.real_twiddles) return false;
  const roots_of_unity root(spec.length);
  for (i64 k = 1; k <= rows; k++)
    for (i64 i = 0; i < m; i++) spec.real_twiddles[(k - 1) * m + i] = complex<R>(root(i * k));
  return true;
}

template <class R>
bool init(fft_dft_spec<R>& spec) {
  const bool real = spec.kind == fft_kind::real, odd = spec.length % 2;
  bool columns = spec.places.columns;
  const i64 factor = !real ? 1 : odd ? odd_factor(spec.length) : 2;
  spec.served = spec.length / factor;
  spec.work_values = (factor + 1) / 2 * spec.served;
  spec.codelet = codelet_of<R>(spec.served);
  if (real && !(odd ? init_odd_twiddles(spec) : init_even_twiddles(spec))) return false;
  if (spec.kind == fft_kind::unordered)  // fixed: callers see which lengths have this order
    spec.digits =
        sizeof(R) == 8 ? digit_order(spec.length, 5000, 89) : digit_order(spec.length, 2000, 47);
  // Short complex columns that aren't crowded have a codelet. Others often lie whole pages apart:
  // see row_transform. Reals that can't be cut go as rows, which is faster for primes. Very long
  // columns would need too much work memory.
  const i64 n = spec.served;
  const bool crowded = spec.places.crowded[0] || spec.places.crowded[1];
  if (real ? factor == 1 : spec.codelet && !crowded) columns = false;
  if (columns && !spec.digits && spec.work_values <= column_transform<R>::longest &&
      !spec.columns.init(n, n % 16 ? largest_column_factor : 8))
    return false;
  return has_row_codelet<R>(n) || (spec.row.init(n) && (spec.row || spec.chirp.init(n)));
}

// A line in natural order.
template <class R>
void transform(const fft_dft_spec<R>& spec, const complex<R>* from, complex<R>* to, bool forward,
               R scale, void* work) {
  if (has_row_codelet<R>(spec.served))
    run_row_codelet(spec.served, from, 1, to, 1, forward, scale);
  else if (spec.row)
    spec.row.run(from, to, forward, scale, aligned<complex<R>>(work));
  else
    spec.chirp.run(from, to, forward, scale, aligned<complex<R>>(work));
}

template <class R>
i64 line_size(const fft_dft_spec<R>& spec) {
  i64 values = spec.digits ? padded(spec.length) : 0;
  if (!has_row_codelet<R>(spec.served))
    values += spec.row ? spec.row.work_size() : spec.chirp.work_size();
  if (spec.kind == fft_kind::real && spec.length % 2) values += padded(spec.work_values);
  return values ? values * i64(sizeof(complex<R>)) + 64 : 0;
}

// Transforms vectors of neighbouring columns, `row` values from one value of a column to the next.
template <class R>
void transform_vectors(const fft_dft_spec<R>& spec, const complex<R>* from, i64 row, complex<R>* to,
                       i64 to_row, i64 vectors, bool forward, R scale, planar<R>* work) {
  constexpr i64 most = column_transform<R>::most_vectors, value = sizeof(complex<R>);
  const ends<R> ends(forward, scale);
  char* in = const_cast<char*>(reinterpret_cast<const char*>(from));
  const bool in_memory = spec.places.in_memory;
  const matrix source{in, row * value, form::interleaved, in_memory};
  // In place it is still in the cache when its turn comes.
  const matrix destination{reinterpret_cast<char*>(to), to_row * value, form::interleaved,
                           in_memory && from != to};
  for (i64 i = 0; i < vectors; i += most)
    spec.columns.run(source.from_vector(i), destination.from_vector(i), std::min(most, vectors - i),
                     ends, work);
}

// Rows of neighbouring values. From memory, each is fetched while the one before is done. Those
// that take two steps have the places of their results fetched before the first one and the next
// row before the second: both at once would hold the processor up.
template <class R>
void transform_rows(const fft_dft_spec<R>& spec, const fft_lines<const R>& from,
                    const fft_lines<R>& to, i64 count, bool forward, R scale, void* work) {
  const i64 bytes = spec.served * i64(sizeof(complex<R>));
  const bool ahead = spec.fetches_rows();
  const auto* const steps = ahead && !spec.digits ? spec.row.strided() : nullptr;
  auto* const between = aligned<complex<R>>(work);
  for (i64 t = 0; t < count; t++) {
    const R* const row = from.re + t * from.distance;
    const auto* const source = reinterpret_cast<const complex<R>*>(row);
    auto* const destination = reinterpret_cast<complex<R>*>(to.re + t * to.distance);
    if (steps) {
      if (source != destination) fetch(destination, bytes);
      steps->first_step(source, 1, between, forward);
    }
    if (ahead) fetch(row + from.distance, bytes);
    if (steps)
      steps->second_step(between, destination, 1, forward, scale);
    else
      fft_dft_row(spec, source, destination, forward, scale, work);
  }
}

template <class R>
void transform_columns(const fft_dft_spec<R>& spec, const fft_lines<const R>& from,
                       const fft_lines<R>& to, i64 count, bool forward, R scale, void* work) {
  const i64 n = spec.served, row = from.stride / 2, to_row = to.stride / 2;
  const auto* source = reinterpret_cast<const complex<R>*>(from.re);
  auto* destination = reinterpret_cast<complex<R>*>(to.re);
  // A last vector that isn't full goes through a block, where its last column is repeated.
  constexpr i64 lanes = width<R>;
  auto* const rest = aligned<planar<R>>(work);
  auto* const block = reinterpret_cast<complex<R>*>(rest + spec.columns.work_size());
  const i64 full = count / lanes * lanes;
  transform_vectors(spec, source, row, destination, to_row, full / lanes, forward, scale, rest);
  if (full == count) return;
  for (i64 i = 0; i < n; i++)
    for (i64 t = 0; t < lanes; t++)
      block[i * lanes + t] = source[i * row + std::min(full + t, count - 1)];
  transform_vectors(spec, block, lanes, block, lanes, 1, forward, scale, rest);
  for (i64 i = 0; i < n; i++)
    std::copy_n(block + i * lanes, count - full, destination + i * to_row + full);
}

}  // namespace

template <class R>
bool fft::transform_long_lines(const fft_dft_spec<R>& spec, const fft_lines<const R>& from,
                               const fft_lines<R>& to, i64 count, bool forward, R scale,
                               void* work) {
  const auto* const strided = spec.row.strided();
  if (are_rows(from) && are_rows(to))
    transform_rows(spec, from, to, count, forward, scale, work);
  else if (spec.columns && are_columns(from) && are_columns(to))
    transform_columns(spec, from, to, count, forward, scale, work);
  else if (strided && count == 1 && are_alone(from, to) && are_complex_numbers(from) &&
           are_complex_numbers(to) && !spec.places.crowded[forward])
    strided->run(reinterpret_cast<const complex<R>*>(from.re), from.stride / 2,
                 reinterpret_cast<complex<R>*>(to.re), to.stride / 2, forward, scale,
                 aligned<complex<R>>(work));
  else
    return false;
  return true;
}

template <class R>
fft_status fft_dft_spec_init(fft_dft_spec<R>** spec, fft_kind kind, i64 length,
                             const fft_places& places) {
  if (length < 1 || length > i64(1) << (sizeof(R) == 8 ? 26 : 27)) return fft_status::unsupported;
  void* memory = qvx_dft_wvrMalloc(sizeof(fft_dft_spec<R>));
  if (!memory) return fft_status::no_memory;
  auto* made = new (memory) fft_dft_spec<R>{};
  made->kind = kind;
  made->length = length;
  made->places = places;
  made->rows_side_by_side = places.rows && are_better_side_by_side<R>(length);
  if (!init(*made)) {
    fft_dft_spec_free(made);
    return fft_status::no_memory;
  }
  // A codelet takes a few columns at a time. Where there are more and their reals are whole pages
  // apart, the cache would lose the lines of long ones before they are full.
  made->block_backward = places.pages_apart && made->columns && length > 32;
  made->line_size = line_size(*made);
  *spec = made;
  return fft_status::done;
}

template <class R>
void fft_dft_spec_free(fft_dft_spec<R>* spec) {
  if (!spec) return;
  spec->~fft_dft_spec();
  qvx_dft_wvrFree(spec);
}

template <class R>
i64 fft_dft_spec_buffer_size(const fft_dft_spec<R>& spec) {
  const i64 line = fft_dft_spec_line_size(spec);
  if (!spec.columns) return line;
  const i64 block = spec.kind == fft_kind::real ? most_columns<R> : width<R>;
  const i64 columns = spec.columns.work_size() * i64(sizeof(planar<R>)) +
                      padded(block * spec.work_values) * i64(sizeof(complex<R>));
  return std::max(line, columns + 64);
}

template <class R>
i64 fft_dft_spec_line_size(const fft_dft_spec<R>& spec) {
  return spec.line_size;
}

template <class R>
void fft_dft_row(const fft_dft_spec<R>& spec, const complex<std::type_identity_t<R>>* source,
                 complex<std::type_identity_t<R>>* destination, bool forward,
                 std::type_identity_t<R> scale, void* work) {
  if (!spec.digits) return transform(spec, source, destination, forward, scale, work);
  const i64 n = spec.length;
  auto* const ordered = aligned<complex<R>>(work);
  void* const rest = ordered + padded(n);
  if (forward) {
    transform(spec, source, ordered, forward, scale, rest);
    spec.digits.each(n, [&](auto at, auto frequency) { destination[at] = ordered[frequency]; });
  } else {
    spec.digits.each(n, [&](auto at, auto frequency) { ordered[frequency] = source[at]; });
    transform(spec, ordered, destination, forward, scale, rest);
  }
}

#define INSTANTIATE(R)                                                                        \
  template bool fft::transform_long_lines(const fft_dft_spec<R>&, const fft_lines<const R>&,  \
                                          const fft_lines<R>&, i64, bool, R, void*);          \
  template fft_status fft_dft_spec_init(fft_dft_spec<R>**, fft_kind, i64, const fft_places&); \
  template void fft_dft_spec_free(fft_dft_spec<R>*);                                          \
  template i64 fft_dft_spec_buffer_size(const fft_dft_spec<R>&);                              \
  template i64 fft_dft_spec_line_size(const fft_dft_spec<R>&);                                \
  template void fft_dft_row(const fft_dft_spec<R>&, const complex<R>*, complex<R>*, bool, R, void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
