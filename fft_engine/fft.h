// Fourier transforms of any length, of complex and real data in both precisions.
//
//   fft_dft_spec<double>* spec;
//   if (fft_dft_spec_init(&spec, fft_kind::complex, 360) != fft_status::done) ...
//   buffer<char> work(fft_dft_spec_buffer_size(*spec));
//   fft_dft_row(*spec, x, y, true, 1.0, work.get());
//   fft_dft_spec_free(spec);
//
// Forward: y[k] = scale * sum over n of x[n] exp(-2 pi i n k / N); backward: exp(+2 pi i n k / N).
//
// A spec is only read by the transforms, so any number of threads may share one, each with
// work memory of its own (any alignment; null when the size is 0). Transforms cannot fail. They
// give the same bits for every alignment, in place and out of place.
#pragma once

#include <cstdint>
#include <type_traits>

#include "common/integers.h"
#include "qvx/complex.h"

namespace qvx {

enum class fft_status : std::int32_t { done = 0, unsupported = -6, no_memory = -9 };

enum class fft_kind {
  complex,
  real,
  unordered,  // complex; long smooth lengths have their spectrum in the order of reversed digits
};

template <class R>
struct fft_dft_spec;

// How the lines will lie that a spec is made for.
struct fft_places {
  bool columns = false;  // neighbouring columns: their tables cost as much again
  bool rows = false;     // short real rows, several at a time
  // By direction (1 is forward): strided values drive each other out of the first cache. Neighbours
  // of such lines are better done together.
  bool crowded[2] = {};
  bool pages_apart = false;  // the reals that a backward transform writes in many columns
  bool in_memory = false;    // no cache holds them: each is fetched before its turn
};

// Stores the new spec only when the answer is `done`. Its tables cost about as much time as a
// transform.
template <class R>
fft_status fft_dft_spec_init(fft_dft_spec<R>** spec, fft_kind kind, i64 length,
                             const fft_places& places = {});
template <class R>
void fft_dft_spec_free(fft_dft_spec<R>* spec);  // null is allowed
// Bytes of work memory for one call, however many transforms it does.
template <class R>
i64 fft_dft_spec_buffer_size(const fft_dft_spec<R>& spec);
// The same for calls with a single line of neighbouring values. Short lengths need none.
template <class R>
i64 fft_dft_spec_line_size(const fft_dft_spec<R>& spec);

// Complex values of one or more transforms, wherever they lie: value n of transform t has its real
// part at re[n * stride + t * distance] and its imaginary part at the same place of im. Steps count
// reals, not complex values, and may be negative.
template <class R>
struct fft_lines {
  R *re, *im;
  i64 stride, distance;

  operator fft_lines<const R>() const { return {re, im, stride, distance}; }
};

// Interleaved values (steps count complex values here) and split ones.
template <class R>
fft_lines<R> fft_values(complex<R>* x, i64 stride = 1, i64 distance = 0) {
  return {&x->re, &x->im, 2 * stride, 2 * distance};
}
template <class R>
fft_lines<const R> fft_values(const complex<R>* x, i64 stride = 1, i64 distance = 0) {
  return {&x->re, &x->im, 2 * stride, 2 * distance};
}
template <class R>
fft_lines<R> fft_values(R* re, R* im, i64 stride = 1, i64 distance = 0) {
  return {re, im, stride, distance};
}

template <class R>
bool is_interleaved(const fft_lines<R>& lines) {
  return lines.im == lines.re + 1;
}
// At odd strides interleaved parts are no complex numbers, but two of the reals in each record.
template <class R>
bool are_complex_numbers(const fft_lines<R>& lines) {
  return is_interleaved(lines) && lines.stride % 2 == 0;
}
// Whether lines are rows of neighbouring values; neighbouring columns; or a single one.
template <class R>
bool are_rows(const fft_lines<R>& lines) {
  return is_interleaved(lines) && lines.stride == 2;
}
template <class R>
bool are_columns(const fft_lines<R>& lines) {
  return are_complex_numbers(lines) && lines.distance == 2;
}
template <class From, class To>
bool are_alone(const From& from, const To& to) {
  return from.distance == 0 && to.distance == 0;
}

// One complex transform of neighbouring values: the shortest way for short lengths. Several ones,
// wherever they lie, are done by fft_dft_lines in complex_lines.h.
template <class R>
void fft_dft_row(const fft_dft_spec<R>& spec, const complex<std::type_identity_t<R>>* source,
                 complex<std::type_identity_t<R>>* destination, bool forward,
                 std::type_identity_t<R> scale, void* work);

// The same of reals.
template <class R>
struct fft_reals {
  R* first;
  i64 stride, distance;

  operator fft_reals<const R>() const { return {first, stride, distance}; }
};
template <class R>
bool are_rows(const fft_reals<R>& lines) {
  return lines.stride == 1;
}

// What remains of lines after the first ones.
template <class R>
fft_reals<R> skip(const fft_reals<R>& lines, i64 count) {
  return {lines.first + count * lines.distance, lines.stride, lines.distance};
}
template <class R>
fft_lines<R> skip(const fft_lines<R>& lines, i64 count) {
  const i64 step = count * lines.distance;
  return {lines.re + step, lines.im + step, lines.stride, lines.distance};
}

// Rows of neighbouring reals as complex values: each pair is one.
template <class R>
fft_lines<R> pairs(const fft_reals<R>& rows) {
  return {rows.first, rows.first + 1, 2, rows.distance};
}

// Where the spectrum of real data keeps its real parts R and imaginary parts I, for even and odd N:
enum class fft_layout {
  perm,  // R0 R(N/2) R1 I1 R2 I2 ...       R0 R1 I1 R2 I2 ...     N reals
  pack,  // R0 R1 I1 R2 I2 ... R(N/2)       the same               N reals
  ccs,   // R0 0 R1 I1 R2 I2 ... R(N/2) 0   R0 0 R1 I1 R2 I2 ...   2 (N/2 + 1) reals
};

// `count` real transforms (kind `real`) of rows. Source and destination don't overlap, or each row
// lies under its spectrum. Backward doesn't read the places that `ccs` shows as 0.
template <class R>
void fft_dft_fwd_r(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                   fft_reals<std::type_identity_t<R>> spectrum, i64 count, fft_layout layout,
                   std::type_identity_t<R> scale, void* work);
template <class R>
void fft_dft_bwd_r(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> spectrum,
                   fft_reals<std::type_identity_t<R>> destination, i64 count, fft_layout layout,
                   std::type_identity_t<R> scale, void* work);

// Several real transforms with half spectra, as the lines lie: neighbouring columns, and short ones
// anywhere. False, and nothing is done, when they are better moved to rows.
template <class R>
bool fft_dft_fwd_half(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                      fft_lines<std::type_identity_t<R>> spectrum, i64 count,
                      std::type_identity_t<R> scale, void* work);
template <class R>
bool fft_dft_bwd_half(const fft_dft_spec<R>& spec,
                      fft_lines<const std::type_identity_t<R>> spectrum,
                      fft_reals<std::type_identity_t<R>> destination, i64 count,
                      std::type_identity_t<R> scale, void* work);

}  // namespace qvx
