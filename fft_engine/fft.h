// Fourier transforms of any length, of complex and real data in both precisions.
//
//   fft_dft_spec<double>* spec;
//   if (fft_dft_spec_init(&spec, fft_kind::complex, 360, false) != fft_status::done) ...
//   buffer<char> work(fft_dft_spec_buffer_size(*spec));
//   fft_dft_fwd(*spec, fft_values(x), fft_values(y), 1, 1.0, work.get());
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

// Stores the new spec only when the answer is `done`. Its tables cost about as much time as a
// transform, and those for columns as much again: they are only made when columns will come.
// `rows`: short real rows will come several at a time.
template <class R>
fft_status fft_dft_spec_init(fft_dft_spec<R>** spec, fft_kind kind, i64 length, bool columns,
                             bool rows = false);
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

// Whether neighbouring columns can be transformed as they lie.
template <class R>
bool fft_dft_takes_columns(const fft_dft_spec<R>& spec);

// Whether a single line can be, whatever its stride is.
template <class R>
bool fft_dft_takes_strides(const fft_dft_spec<R>& spec);

// `count` complex transforms of interleaved values, in rows (of neighbouring values) or in
// neighbouring columns; or a single line of any stride, whose distances are 0. Source and
// destination are the same or don't overlap.
template <class R>
void fft_dft_fwd(const fft_dft_spec<R>& spec, fft_lines<const std::type_identity_t<R>> source,
                 fft_lines<std::type_identity_t<R>> destination, i64 count,
                 std::type_identity_t<R> scale, void* work);
template <class R>
void fft_dft_bwd(const fft_dft_spec<R>& spec, fft_lines<const std::type_identity_t<R>> source,
                 fft_lines<std::type_identity_t<R>> destination, i64 count,
                 std::type_identity_t<R> scale, void* work);

// One complex transform of neighbouring values: the shortest way for short lengths.
template <class R>
void fft_dft_row(const fft_dft_spec<R>& spec, const complex<std::type_identity_t<R>>* source,
                 complex<std::type_identity_t<R>>* destination, bool backward,
                 std::type_identity_t<R> scale, void* work);

// The same of reals.
template <class R>
struct fft_reals {
  R* first;
  i64 stride, distance;

  operator fft_reals<const R>() const { return {first, stride, distance}; }
};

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

// Whether real lines can be transformed wherever they and their half spectra lie.
template <class R>
bool fft_dft_takes_lines(const fft_dft_spec<R>& spec);

// The same of such lines, or of neighbouring columns, with the first N/2 + 1 complex values of
// their spectra.
template <class R>
void fft_dft_fwd_half(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                      fft_lines<std::type_identity_t<R>> spectrum, i64 count,
                      std::type_identity_t<R> scale, void* work);
template <class R>
void fft_dft_bwd_half(const fft_dft_spec<R>& spec,
                      fft_lines<const std::type_identity_t<R>> spectrum,
                      fft_reals<std::type_identity_t<R>> destination, i64 count,
                      std::type_identity_t<R> scale, void* work);

}  // namespace qvx
