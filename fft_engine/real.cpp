// Real transforms. Even lengths run as complex ones of half the length, odd ones as complex ones
// whose imaginary parts are zero.
#include <algorithm>

#include "fft_engine/spec.h"

namespace qvx {
namespace {

// With Z the spectrum of the h pairs x[0] + i x[1], x[2] + i x[3], ..., that of x is
//
//   X[k] = (Z[k] + conj Z[h-k]) / 2 + w (Z[k] - conj Z[h-k]) / 2,   w = -i exp(-pi i k / h),
//
// and the same with the conjugate of w leads from 2 X back to Z. This does both for k and h - k,
// without the halves. C is a complex value or a vector of them.
template <class C>
QVX_INLINE inline void recombine(C& a, C& b, C w) {
  const C even{a.re + b.re, a.im - b.im}, odd = C{a.re - b.re, a.im + b.im} * w;
  a = even + odd;
  b = C{even.re - odd.re, odd.im - even.im};
}

// Conjugates, and two single values change places: the other end of a row, as it is here.
QVX_INLINE inline __m128d mirrored(__m128d z) {
  return _mm_xor_pd(z, _mm_setr_pd(0, -0.0));
}
QVX_INLINE inline __m128 mirrored(__m128 z) {
  return _mm_xor_ps(_mm_shuffle_ps(z, z, 0x4E), _mm_setr_ps(0, -0.0f, 0, -0.0f));
}

QVX_INLINE inline __m128d product(__m128d a, __m128d b) {
  return _mm_addsub_pd(a * _mm_movedup_pd(b), exchanged(a) * _mm_unpackhi_pd(b, b));
}
QVX_INLINE inline __m128 product(__m128 a, __m128 b) {
  return _mm_addsub_ps(a * _mm_moveldup_ps(b), exchanged(a) * _mm_movehdup_ps(b));
}

// Between value 0 of Z and the real values 0 and h of X, kept as one complex number.
template <class R>
complex<R> real_ends(complex<R> z) {
  return {z.re + z.im, z.re - z.im};
}

// Values 1 to h - 1 of a line of neighbouring values.
template <class R, bool Backward>
void recombine_row(const complex<R>* from, complex<R>* to, std::int64_t h, const complex<R>* w) {
  constexpr int step = width<complex<R>>;
  const pack<R> signs = repeated<complex<R>>(R(1), R(Backward ? -1 : 1));
  std::int64_t k = 1, last = h - step;
  for (; k + step <= last; k += step, last -= step) {
    const pack<R> a = load(from + k), b = mirrored(load(from + last));
    const pack<R> even = a + b, odd = product(a - b, load(w + k) * signs);
    store(to + k, pack<R>(even + odd));
    store(to + last, mirrored(even - odd));
  }
  last += step - 1;
  for (; k <= last; k++, last--) {
    complex<R> a = from[k], b = from[last];
    recombine(a, b, conj<Backward>(w[k]));
    to[last] = b;
    to[k] = a;
  }
}

// The same for the transforms in a block: their values are `row` apart, the transforms side by
// side.
template <class R, bool Backward>
void recombine_block(complex<R>* z, std::int64_t row, std::int64_t h, const complex<R>* w) {
  if (row == 1) return recombine_row<R, Backward>(z, z, h, w);
  for (std::int64_t k = 1; k <= h / 2; k++) {
    const planar<R> turn = broadcast(conj<Backward>(w[k]));
    for (std::int64_t t = 0; t < row; t += width<R>) {
      complex<R>*const low = z + k * row + t, *const high = z + (h - k) * row + t;
      planar<R> a = load_interleaved<R>(low), b = load_interleaved<R>(high);
      recombine(a, b, turn);
      store_interleaved(high, b);
      store_interleaved(low, a);
    }
  }
}

// Lines that aren't rows of neighbouring values, and those of odd length, pass through a block in
// the work memory, several side by side. For even lengths n it holds pairs of reals, and of the
// spectrum the real value n / 2 as imaginary part of value 0.
template <class R>
class line_block {
 public:
  // With neighbours a line takes the same way whether or not they are in the same block.
  line_block(const fft_dft_spec<R>& spec, std::int64_t count, bool neighbours, void* work)
      : spec_(spec),
        odd_(spec.length % 2),
        count_(count),
        row_(neighbours && bool(spec.columns) ? (count + width - 1) / width * width : 1),
        z_(static_cast<complex<R>*>(work)),
        rest_(z_ + row_ * spec.served) {}

  void take(const fft_reals<const R>& x) {
    for (std::int64_t i = 0; i < spec_.served; i++) {
      const R* const re = x.first + (odd_ ? i : 2 * i) * x.stride;
      complex<R>* const z = z_ + i * row_;
      std::int64_t t = 0;
      if (x.distance == 1 && !odd_)
        for (; t + width <= count_; t += width)
          store_interleaved(z + t, planar<R>{load(re + t), load(re + x.stride + t)});
      for (; t < row_; t++) {
        const R* const value = re + line(t) * x.distance;
        z[t] = {value[0], odd_ ? 0 : value[x.stride]};
      }
    }
  }

  void give(const fft_reals<R>& x) const {
    for (std::int64_t i = 0; i < spec_.served; i++) {
      R* const re = x.first + (odd_ ? i : 2 * i) * x.stride;
      const complex<R>* const z = z_ + i * row_;
      std::int64_t t = 0;
      if (x.distance == 1 && !odd_)
        for (; t + width <= count_; t += width) {
          const planar<R> values = load_interleaved<R>(z + t);
          store(re + t, values.re);
          store(re + x.stride + t, values.im);
        }
      for (; t < count_; t++) {
        re[t * x.distance] = z[t].re;
        if (!odd_) re[x.stride + t * x.distance] = z[t].im;
      }
    }
  }

  void take_spectrum(const fft_lines<const R>& x) {
    const std::int64_t n = spec_.length;
    for (std::int64_t t = 0; t < row_; t++) {
      const R* const first = x.re + line(t) * x.distance;
      const R middle = odd_ ? 0 : first[n / 2 * x.stride];
      z_[t] = {first[0] + middle, odd_ ? 0 : first[0] - middle};
    }
    for (std::int64_t k = 1; k <= (n - 1) / 2; k++)
      for (std::int64_t t = 0; t < row_; t++) {
        const std::int64_t at = k * x.stride + line(t) * x.distance;
        const complex<R> value = {x.re[at], x.im[at]};
        z_[k * row_ + t] = value;
        if (odd_) z_[(n - k) * row_ + t] = conj(value);
      }
  }

  void give_spectrum(const fft_lines<R>& x) const {
    const std::int64_t n = spec_.length;
    for (std::int64_t t = 0; t < count_; t++) {
      const std::int64_t first = t * x.distance, middle = first + n / 2 * x.stride;
      if (!odd_) x.re[middle] = z_[t].im, x.im[middle] = 0;
      x.re[first] = z_[t].re;
      x.im[first] = 0;
    }
    for (std::int64_t k = 1; k <= (n - 1) / 2; k++)
      for (std::int64_t t = 0; t < count_; t++) {
        const std::int64_t at = k * x.stride + t * x.distance;
        x.re[at] = z_[k * row_ + t].re;
        x.im[at] = z_[k * row_ + t].im;
      }
  }

  void forward(R scale) {
    fft_dft_fwd(spec_, lines(), lines(), row_, odd_ ? scale : scale / 2, rest_);
    if (odd_) return;
    recombine_block<R, false>(z_, row_, spec_.served, spec_.real_twiddles.get());
    for (std::int64_t t = 0; t < row_; t++) z_[t] = real_ends(R(2) * z_[t]);
  }

  void backward(R scale) {
    if (!odd_) recombine_block<R, true>(z_, row_, spec_.served, spec_.real_twiddles.get());
    fft_dft_bwd(spec_, lines(), lines(), row_, scale, rest_);
  }

 private:
  static constexpr int width = qvx::width<R>;

  // The last line is repeated to fill a vector.
  std::int64_t line(std::int64_t t) const { return std::min(t, count_ - 1); }
  fft_lines<R> lines() const { return fft_values(z_, row_, 1); }

  const fft_dft_spec<R>& spec_;
  const bool odd_;
  const std::int64_t count_, row_;
  complex<R>* const z_;
  void* const rest_;
};

template <class R>
fft_lines<R> pairs(const fft_reals<R>& row) {
  return {row.first, row.first + 1, 2, row.distance};
}

template <class R>
void next(fft_reals<R>& lines, std::int64_t count) {
  lines.first += count * lines.distance;
}
template <class R>
void next(fft_lines<R>& lines, std::int64_t count) {
  lines.re += count * lines.distance;
  lines.im += count * lines.distance;
}

// Calls body(first lines of source and destination, how many) for the lines in turn.
template <class From, class To, class Body>
void in_turn(From from, To to, std::int64_t count, std::int64_t most, const Body& body) {
  for (; count > 0; count -= most) {
    const std::int64_t now = std::min(most, count);
    body(from, to, now);
    next(from, now);
    next(to, now);
  }
}

// Rows of neighbouring values, as many at a time as stay in the cache for their second half. The
// engine doesn't know rows of pairs that are an odd number of reals apart.
template <class R, class Reals, class Lines>
std::int64_t rows_at_once(const fft_dft_spec<R>& spec, const Reals& reals, const Lines& spectrum) {
  const bool rows = spec.length % 2 == 0 && reals.stride == 1 && spectrum.stride == 2 &&
                    spectrum.im == spectrum.re + 1;
  if (!rows) return 0;
  return (reals.distance | spectrum.distance) % 2 ? 1
                                                  : std::max<std::int64_t>(1, 4096 / spec.length);
}

}  // namespace

template <class R>
void fft_dft_fwd_half(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                      fft_lines<std::type_identity_t<R>> spectrum, std::int64_t count,
                      std::type_identity_t<R> scale, void* work) {
  using reals = fft_reals<const R>;
  using values = fft_lines<R>;
  const std::int64_t h = spec.length / 2;
  if (const std::int64_t rows = rows_at_once(spec, source, spectrum)) {
    in_turn(source, spectrum, count, rows, [&](const reals& x, const values& y, std::int64_t now) {
      fft_dft_fwd(spec, pairs(x), y, now, scale / 2, work);
      for (std::int64_t t = 0; t < now; t++) {
        auto* const z = reinterpret_cast<complex<R>*>(y.re + t * y.distance);
        recombine_row<R, false>(z, z, h, spec.real_twiddles.get());
        const complex<R> both = real_ends(R(2) * z[0]);
        z[0] = both.re;
        z[h] = both.im;
      }
    });
    return;
  }
  const bool neighbours = source.distance != 0 || spectrum.distance != 0;
  in_turn(source, spectrum, count, spec.block_lines(),
          [&](const reals& x, const values& y, std::int64_t now) {
            line_block<R> block(spec, now, neighbours, work);
            block.take(x);
            block.forward(scale);
            block.give_spectrum(y);
          });
}

template <class R>
void fft_dft_bwd_half(const fft_dft_spec<R>& spec,
                      fft_lines<const std::type_identity_t<R>> spectrum,
                      fft_reals<std::type_identity_t<R>> destination, std::int64_t count,
                      std::type_identity_t<R> scale, void* work) {
  using reals = fft_reals<R>;
  using values = fft_lines<const R>;
  const std::int64_t h = spec.length / 2;
  if (const std::int64_t rows = rows_at_once(spec, destination, spectrum)) {
    in_turn(spectrum, destination, count, rows,
            [&](const values& x, const reals& y, std::int64_t now) {
              for (std::int64_t t = 0; t < now; t++) {
                const auto* const from = reinterpret_cast<const complex<R>*>(x.re + t * x.distance);
                auto* const z = reinterpret_cast<complex<R>*>(y.first + t * y.distance);
                z[0] = real_ends(complex<R>(from[0].re, from[h].re));
                recombine_row<R, true>(from, z, h, spec.real_twiddles.get());
              }
              fft_dft_bwd(spec, pairs(y), pairs(y), now, scale, work);
            });
    return;
  }
  const bool neighbours = spectrum.distance != 0 || destination.distance != 0;
  in_turn(spectrum, destination, count, spec.block_lines(),
          [&](const values& x, const reals& y, std::int64_t now) {
            line_block<R> block(spec, now, neighbours, work);
            block.take_spectrum(x);
            block.backward(scale);
            block.give(y);
          });
}

// Spectra of even length are made as n reals in the layout `perm`. Those of odd n are a half
// spectrum without the imaginary part of value 0.
template <class R>
void fft_dft_fwd_r(const fft_dft_spec<R>& spec, const std::type_identity_t<R>* source,
                   std::type_identity_t<R>* spectrum, fft_layout layout,
                   std::type_identity_t<R> scale, void* work) {
  const std::int64_t n = spec.length;
  auto* const z = reinterpret_cast<complex<R>*>(spectrum);
  if (n % 2) {
    auto* const line = static_cast<complex<R>*>(work);
    for (std::int64_t i = 0; i < n; i++) line[i] = source[i];
    fft_dft_row(spec, line, line, false, scale, line + n);
    const int parts = layout == fft_layout::ccs ? 2 : 1;
    spectrum[0] = line[0].re;
    if (parts == 2) spectrum[1] = 0;
    std::copy_n(&line[1].re, n - 1, spectrum + parts);
    return;
  }
  fft_dft_row(spec, reinterpret_cast<const complex<R>*>(source), z, false, scale / 2, work);
  recombine_row<R, false>(z, z, n / 2, spec.real_twiddles.get());
  const complex<R> both = real_ends(R(2) * z[0]);
  if (layout == fft_layout::ccs) {
    z[0] = both.re;
    z[n / 2] = both.im;
  } else {
    z[0] = both;
    if (layout == fft_layout::pack) std::rotate(spectrum + 1, spectrum + 2, spectrum + n);
  }
}

template <class R>
void fft_dft_bwd_r(const fft_dft_spec<R>& spec, const std::type_identity_t<R>* spectrum,
                   std::type_identity_t<R>* destination, fft_layout layout,
                   std::type_identity_t<R> scale, void* work) {
  const std::int64_t n = spec.length;
  const auto* from = reinterpret_cast<const complex<R>*>(spectrum);
  if (n % 2) {
    auto* const line = static_cast<complex<R>*>(work);
    const R* next = spectrum + (layout == fft_layout::ccs ? 2 : 1);
    line[0] = spectrum[0];
    for (std::int64_t k = 1; k <= n / 2; k++, next += 2) {
      line[k] = {next[0], next[1]};
      line[n - k] = {next[0], -next[1]};
    }
    fft_dft_row(spec, line, line, true, scale, line + n);
    for (std::int64_t i = 0; i < n; i++) destination[i] = line[i].re;
    return;
  }
  auto* const z = reinterpret_cast<complex<R>*>(destination);
  complex<R> both = from[0];
  if (layout == fft_layout::ccs) {
    both.im = from[n / 2].re;
  } else if (layout == fft_layout::pack) {
    if (spectrum != destination) std::copy_n(spectrum, n, destination);
    std::rotate(destination + 1, destination + n - 1, destination + n);
    both = z[0];
    from = z;
  }
  z[0] = real_ends(both);
  recombine_row<R, true>(from, z, n / 2, spec.real_twiddles.get());
  fft_dft_row(spec, z, z, true, scale, work);
}

#define INSTANTIATE(R)                                                                     \
  template void fft_dft_fwd_half(const fft_dft_spec<R>&, fft_reals<const R>, fft_lines<R>, \
                                 std::int64_t, R, void*);                                  \
  template void fft_dft_bwd_half(const fft_dft_spec<R>&, fft_lines<const R>, fft_reals<R>, \
                                 std::int64_t, R, void*);                                  \
  template void fft_dft_fwd_r(const fft_dft_spec<R>&, const R*, R*, fft_layout, R, void*); \
  template void fft_dft_bwd_r(const fft_dft_spec<R>&, const R*, R*, fft_layout, R, void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
