#include "fft_engine/fft.h"

#include <algorithm>
#include <new>

#include "fft_engine/kernels/codelets.h"
#include "fft_engine/kernels/roots.h"
#include "fft_engine/spec.h"

namespace qvx {

using namespace fft;

namespace {

template <class T>
T* aligned(void* work) {
  return reinterpret_cast<T*>((reinterpret_cast<std::uintptr_t>(work) + 63) / 64 * 64);
}

// Space for n values that leaves what follows aligned.
std::int64_t padded(std::int64_t n) {
  return (n + 7) / 8 * 8;
}

// False when there was no memory.
template <class R>
bool init(fft_dft_spec<R>& spec, bool columns) {
  const bool halved = spec.kind == fft_kind::real && spec.length % 2 == 0;
  spec.served = halved ? spec.length / 2 : spec.length;
  if (halved) {
    spec.real_twiddles = table<complex<R>>(spec.served / 2 + 1);
    if (!spec.real_twiddles) return false;
    const roots_of_unity root(4 * spec.length);
    for (std::int64_t k = 0; k <= spec.served / 2; k++)
      spec.real_twiddles[k] = complex<R>(root(4 * k + spec.length));
  }
  if (spec.kind == fft_kind::unordered)
    spec.digits =
        sizeof(R) == 8 ? digit_order(spec.length, 5000, 89) : digit_order(spec.length, 2000, 47);
  // Columns often lie whole pages apart: see row_transform.
  const std::int64_t n = spec.served;
  if (columns && !spec.digits && n <= column_transform<R>::longest &&
      !spec.columns.init(n, n % 16 ? largest_column_factor : 8))
    return false;
  return n <= longest_codelet || (spec.row.init(n) && (spec.row || spec.chirp.init(n)));
}

// A line in natural order.
template <class R>
void transform(const fft_dft_spec<R>& spec, const complex<R>* from, complex<R>* to, bool backward,
               R scale, void* work) {
  if (spec.served <= longest_codelet)
    run_row_codelet(spec.served, from, 1, to, 1, !backward, scale);
  else if (spec.row)
    spec.row.run(from, to, backward, scale, aligned<complex<R>>(work));
  else
    spec.chirp.run(from, to, backward, scale, aligned<complex<R>>(work));
}

template <class R>
std::int64_t rows_size(const fft_dft_spec<R>& spec) {
  if (spec.served <= longest_codelet) return 0;
  const std::int64_t ordered = spec.digits ? padded(spec.length) : 0;
  const std::int64_t rest = spec.row ? spec.row.work_size() : spec.chirp.work_size();
  return (ordered + rest) * std::int64_t(sizeof(complex<R>));
}

// Transforms neighbouring columns, `row` values from one value of a column to the next.
template <class R>
void transform_columns(const fft_dft_spec<R>& spec, const complex<R>* from, std::int64_t row,
                       complex<R>* to, std::int64_t to_row, std::int64_t vectors, bool backward,
                       R scale, planar<R>* work) {
  constexpr std::int64_t most = column_transform<R>::most_vectors, value = sizeof(complex<R>);
  const ends<R> ends(backward, scale);
  char* in = const_cast<char*>(reinterpret_cast<const char*>(from));
  const matrix source{in, row * value, form::interleaved};
  const matrix destination{reinterpret_cast<char*>(to), to_row * value, form::interleaved};
  for (std::int64_t i = 0; i < vectors; i += most)
    spec.columns.run(source.from_vector(i), destination.from_vector(i), std::min(most, vectors - i),
                     ends, work);
}

template <class R>
void run(const fft_dft_spec<R>& spec, const fft_lines<const R>& from, const fft_lines<R>& to,
         std::int64_t count, bool backward, R scale, void* work) {
  const std::int64_t n = spec.served;
  const auto* source = reinterpret_cast<const complex<R>*>(from.re);
  auto* destination = reinterpret_cast<complex<R>*>(to.re);
  if (from.stride == 2 && to.stride == 2) {
    if (const auto codelet = codelet_of<R>(n))
      return codelet(from.re, 2, from.distance, to.re, 2, to.distance, count, !backward, scale);
    for (std::int64_t t = 0; t < count; t++)
      fft_dft_row(spec, reinterpret_cast<const complex<R>*>(from.re + t * from.distance),
                  reinterpret_cast<complex<R>*>(to.re + t * to.distance), backward, scale, work);
    return;
  }
  // A last vector that isn't full goes through a block, where its last column is repeated.
  constexpr std::int64_t lanes = width<R>;
  auto* const rest = aligned<planar<R>>(work);
  auto* const block = reinterpret_cast<complex<R>*>(rest + spec.columns.work_size());
  const std::int64_t row = from.stride / 2, to_row = to.stride / 2, full = count / lanes * lanes;
  transform_columns(spec, source, row, destination, to_row, full / lanes, backward, scale, rest);
  if (full == count) return;
  for (std::int64_t i = 0; i < n; i++)
    for (std::int64_t t = 0; t < lanes; t++)
      block[i * lanes + t] = source[i * row + std::min(full + t, count - 1)];
  transform_columns(spec, block, lanes, block, lanes, 1, backward, scale, rest);
  for (std::int64_t i = 0; i < n; i++)
    std::copy_n(block + i * lanes, count - full, destination + i * to_row + full);
}

}  // namespace

template <class R>
fft_status fft_dft_spec_init(fft_dft_spec<R>** spec, fft_kind kind, std::int64_t length,
                             bool columns) {
  if (length < 1 || length > std::int64_t(1) << (sizeof(R) == 8 ? 26 : 27))
    return fft_status::unsupported;
  void* memory = qvx_dft_wvrMalloc(sizeof(fft_dft_spec<R>));
  if (!memory) return fft_status::no_memory;
  auto* made = new (memory) fft_dft_spec<R>{};
  made->kind = kind;
  made->length = length;
  if (!init(*made, columns)) {
    fft_dft_spec_free(made);
    return fft_status::no_memory;
  }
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
std::int64_t fft_dft_spec_buffer_size(const fft_dft_spec<R>& spec) {
  const std::int64_t line = fft_dft_spec_line_size(spec);
  if (!spec.columns) return line;
  const std::int64_t block = spec.kind == fft_kind::real ? most_columns<R> : width<R>;
  const std::int64_t columns = spec.columns.work_size() * std::int64_t(sizeof(planar<R>)) +
                               padded(block * spec.served) * std::int64_t(sizeof(complex<R>));
  return std::max(line, columns + 64);
}

template <class R>
bool fft_dft_takes_columns(const fft_dft_spec<R>& spec) {
  return bool(spec.columns);
}

template <class R>
std::int64_t fft_dft_spec_line_size(const fft_dft_spec<R>& spec) {
  const bool odd = spec.kind == fft_kind::real && spec.length % 2;
  const std::int64_t size =
      rows_size(spec) + (odd ? padded(spec.length) * std::int64_t(sizeof(complex<R>)) : 0);
  return size ? size + 64 : 0;
}

template <class R>
void fft_dft_fwd(const fft_dft_spec<R>& spec, fft_lines<const std::type_identity_t<R>> source,
                 fft_lines<std::type_identity_t<R>> destination, std::int64_t count,
                 std::type_identity_t<R> scale, void* work) {
  run(spec, source, destination, count, false, scale, work);
}

template <class R>
void fft_dft_bwd(const fft_dft_spec<R>& spec, fft_lines<const std::type_identity_t<R>> source,
                 fft_lines<std::type_identity_t<R>> destination, std::int64_t count,
                 std::type_identity_t<R> scale, void* work) {
  run(spec, source, destination, count, true, scale, work);
}

template <class R>
void fft_dft_row(const fft_dft_spec<R>& spec, const complex<std::type_identity_t<R>>* source,
                 complex<std::type_identity_t<R>>* destination, bool backward,
                 std::type_identity_t<R> scale, void* work) {
  if (!spec.digits) return transform(spec, source, destination, backward, scale, work);
  const std::int64_t n = spec.length;
  auto* const ordered = aligned<complex<R>>(work);
  void* const rest = ordered + padded(n);
  if (backward) {
    spec.digits.each(n, [&](auto at, auto frequency) { ordered[frequency] = source[at]; });
    transform(spec, ordered, destination, backward, scale, rest);
  } else {
    transform(spec, source, ordered, backward, scale, rest);
    spec.digits.each(n, [&](auto at, auto frequency) { destination[at] = ordered[frequency]; });
  }
}

#define INSTANTIATE(R)                                                                    \
  template fft_status fft_dft_spec_init(fft_dft_spec<R>**, fft_kind, std::int64_t, bool); \
  template void fft_dft_spec_free(fft_dft_spec<R>*);                                      \
  template std::int64_t fft_dft_spec_buffer_size(const fft_dft_spec<R>&);                 \
  template std::int64_t fft_dft_spec_line_size(const fft_dft_spec<R>&);                   \
  template bool fft_dft_takes_columns(const fft_dft_spec<R>&);                            \
  template void fft_dft_fwd(const fft_dft_spec<R>&, fft_lines<const R>, fft_lines<R>,     \
                            std::int64_t, R, void*);                                      \
  template void fft_dft_bwd(const fft_dft_spec<R>&, fft_lines<const R>, fft_lines<R>,     \
                            std::int64_t, R, void*);                                      \
  template void fft_dft_row(const fft_dft_spec<R>&, const complex<R>*, complex<R>*, bool, R, void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
