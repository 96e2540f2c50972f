// Real transforms. Even lengths run as complex ones of half the length, odd ones as complex ones
// whose imaginary parts are zero.
#include <algorithm>

#include "fft_engine/kernels/codelets.h"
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

// Neighbouring columns pass through a block in the work memory, up to `most_columns` at a time.
template <class R>
class column_block {
 public:
  column_block(const fft_dft_spec<R>& spec, std::int64_t count, void* work)
      : spec_(spec),
        odd_(spec.length % 2),
        count_(count),
        row_((count + lanes - 1) / lanes * lanes),
        z_(static_cast<complex<R>*>(work)),
        rest_(z_ + row_ * spec.served) {}

  void forward(const fft_reals<const R>& x, const fft_lines<R>& spectrum, R scale) {
    const fft_lines<const R> values = as_complex(x);
    each(spec_.served, [&](auto i, auto t) {
      const planar<R> z = get<1>(values, i, t);
      store(i, t, {z.re, odd_ ? pack<R>{} : z.im});
    });
    transform(true, odd_ ? scale : scale / 2);
    const std::int64_t h = spec_.length / 2;
    if (odd_) {
      each(h + 1, [&](auto k, auto t) {
        const planar<R> z = load(k, t);
        put<2>(spectrum, k, t, {z.re, k ? z.im : pack<R>{}});
      });
      return;
    }
    each(1, [&](auto, auto t) {
      const planar<R> z = load(0, t);
      put<2>(spectrum, 0, t, {(z.re + z.im) * 2, pack<R>{}});
      put<2>(spectrum, h, t, {(z.re - z.im) * 2, pack<R>{}});
    });
    for (std::int64_t k = 1; k <= h / 2; k++) {
      const planar<R> w = broadcast(spec_.real_twiddles[k]);
      for (std::int64_t t = 0; t < row_; t += lanes) {
        planar<R> a = load(k, t), b = load(h - k, t);
        recombine(a, b, w);
        put<2>(spectrum, h - k, t, b);
        put<2>(spectrum, k, t, a);
      }
    }
  }

  void backward(const fft_lines<const R>& spectrum, const fft_reals<R>& x, R scale) {
    const std::int64_t h = spec_.length / 2;
    each(1, [&](auto, auto t) {
      const pack<R> first = get<2>(spectrum, 0, t).re;
      const pack<R> middle = odd_ ? pack<R>{} : get<2>(spectrum, h, t).re;
      store(0, t, {first + middle, odd_ ? middle : pack<R>(first - middle)});
    });
    for (std::int64_t k = 1; k <= (odd_ ? h : h / 2); k++) {
      const planar<R> w = odd_ ? planar<R>{} : broadcast(conj(spec_.real_twiddles[k]));
      for (std::int64_t t = 0; t < row_; t += lanes) {
        planar<R> a = get<2>(spectrum, k, t), b = {a.re, -a.im};
        if (!odd_) {
          b = get<2>(spectrum, h - k, t);
          recombine(a, b, w);
        }
        store(spec_.served - k, t, b);
        store(k, t, a);
      }
    }
    transform(false, scale);
    const fft_lines<R> values = as_complex(x);
    each(spec_.served, [&](auto i, auto t) { put<1>(values, i, t, load(i, t)); });
  }

 private:
  static constexpr int lanes = width<R>;

  // Calls body(k, t) for the first values of all columns, a vector of them at a time.
  template <class Body>
  void each(std::int64_t values, const Body& body) const {
    for (std::int64_t k = 0; k < values; k++)
      for (std::int64_t t = 0; t < row_; t += lanes) body(k, t);
  }

  // Reals of even length in pairs. Those of odd length are real parts: the imaginary ones share
  // their places, where put() stores the real part last.
  template <class Part>
  fft_lines<Part> as_complex(const fft_reals<Part>& x) const {
    if (odd_) return {x.first, x.first, x.stride, 1};
    return {x.first, x.first + x.stride, 2 * x.stride, 1};
  }

  void transform(bool forward, R scale) {
    const fft_lines<R> z = fft_values(z_, row_, 1);
    if (const auto codelet = codelet_of<R>(spec_.served))
      codelet(z.re, z.stride, 2, z.re, z.stride, 2, row_, forward, scale);
    else
      (forward ? fft_dft_fwd<R> : fft_dft_bwd<R>)(spec_, z, z, row_, scale, rest_);
  }

  // Value k of a vector of columns in the block.
  planar<R> load(std::int64_t k, std::int64_t t) const {
    return load_interleaved<R>(z_ + k * row_ + t);
  }
  void store(std::int64_t k, std::int64_t t, planar<R> z) {
    store_interleaved(z_ + k * row_ + t, z);
  }

  // The same in the caller's memory. The last column is repeated to fill a vector.
  template <int Distance>
  planar<R> get(const fft_lines<const R>& x, std::int64_t k, std::int64_t t) const {
    const R *const re = x.re + k * x.stride, *const im = x.im + k * x.stride;
    if (t + lanes <= count_) {
      if constexpr (Distance == 1) return {qvx::load(re + t), qvx::load(im + t)};
      return load_interleaved<R>(re + 2 * t);
    }
    planar<R> z;
    for (int i = 0; i < lanes; i++) {
      const std::int64_t at = std::min(t + i, count_ - 1) * Distance;
      z.re[i] = re[at];
      z.im[i] = im[at];
    }
    return z;
  }
  template <int Distance>
  void put(const fft_lines<R>& x, std::int64_t k, std::int64_t t, planar<R> z) const {
    R *const re = x.re + k * x.stride, *const im = x.im + k * x.stride;
    if (t + lanes <= count_) {
      if constexpr (Distance == 2) return store_interleaved(re + 2 * t, z);
      qvx::store(im + t, z.im);
      qvx::store(re + t, z.re);
      return;
    }
    for (int i = 0; t + i < count_; i++) {
      im[(t + i) * Distance] = z.im[i];
      re[(t + i) * Distance] = z.re[i];
    }
  }

  const fft_dft_spec<R>& spec_;
  const bool odd_;
  const std::int64_t count_, row_;
  complex<R>* const z_;
  void* const rest_;
};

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

// Rows of odd length are complex ones without imaginary parts. Short ones go as many at a time as a
// register takes. In their spectra value 1 comes after `parts` reals: 1 when value 0 has no
// imaginary part.
template <class R>
class odd_rows {
 public:
  odd_rows(const fft_dft_spec<R>& spec, int parts, R scale, void* work)
      : spec_(spec), parts_(parts), scale_(scale), z_(static_cast<complex<R>*>(work)) {}

  void forward(const R* from, std::int64_t distance, R* to, std::int64_t to_distance,
               std::int64_t count) const {
    each(count, [&](std::int64_t first, std::int64_t lines) {
      for (std::int64_t t = 0; t < lines; t++)
        std::copy_n(from + (first + t) * distance, n_, z_ + t * n_);
      transform(lines, true);
      for (std::int64_t t = 0; t < lines; t++) {
        const complex<R>* const z = z_ + t * n_;
        R* const spectrum = to + (first + t) * to_distance;
        spectrum[0] = z->re;
        if (parts_ == 2) spectrum[1] = 0;
        std::copy_n(&z[1].re, n_ - 1, spectrum + parts_);
      }
    });
  }

  void backward(const R* from, std::int64_t distance, R* to, std::int64_t to_distance,
                std::int64_t count) const {
    each(count, [&](std::int64_t first, std::int64_t lines) {
      for (std::int64_t t = 0; t < lines; t++) {
        complex<R>* const z = z_ + t * n_;
        const R* next = from + (first + t) * distance;
        z[0] = *next;
        next += parts_;
        for (std::int64_t k = 1; k <= n_ / 2; k++, next += 2) {
          z[k] = {next[0], next[1]};
          z[n_ - k] = {next[0], -next[1]};
        }
      }
      transform(lines, false);
      for (std::int64_t t = 0; t < lines; t++)
        for (std::int64_t i = 0; i < n_; i++) to[(first + t) * to_distance + i] = z_[t * n_ + i].re;
    });
  }

 private:
  template <class Body>
  void each(std::int64_t count, const Body& body) const {
    const std::int64_t most = codelet_ ? width<complex<R>> : 1;
    for (std::int64_t t = 0; t < count; t += most) body(t, std::min(most, count - t));
  }

  void transform(std::int64_t lines, bool forward) const {
    if (codelet_)
      codelet_(&z_->re, 2, 2 * n_, &z_->re, 2, 2 * n_, lines, forward, scale_);
    else
      fft_dft_row(spec_, z_, z_, !forward, scale_, z_ + n_);
  }

  const fft_dft_spec<R>& spec_;
  const std::int64_t n_ = spec_.length;
  codelet<R>* const codelet_ = codelet_of<R>(n_);
  const int parts_;
  const R scale_;
  complex<R>* const z_;
};

// Rows, as many at a time as stay in the cache for their second half. 0: these are columns.
template <class R, class Reals>
std::int64_t rows_at_once(const fft_dft_spec<R>& spec, const Reals& lines) {
  return lines.stride == 1 ? std::max<std::int64_t>(1, 4096 / spec.length) : 0;
}

}  // namespace

template <class R>
void fft_dft_fwd_half(const fft_dft_spec<R>& spec, fft_reals<const std::type_identity_t<R>> source,
                      fft_lines<std::type_identity_t<R>> spectrum, std::int64_t count,
                      std::type_identity_t<R> scale, void* work) {
  using reals = fft_reals<const R>;
  using values = fft_lines<R>;
  const std::int64_t h = spec.length / 2;
  if (const std::int64_t rows = rows_at_once(spec, source)) {
    if (spec.length % 2)
      return odd_rows<R>(spec, 2, scale, work)
          .forward(source.first, source.distance, spectrum.re, spectrum.distance, count);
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
  in_turn(source, spectrum, count, most_columns<R>,
          [&](const reals& x, const values& y, std::int64_t now) {
            column_block<R> block(spec, now, work);
            block.forward(x, y, scale);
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
  if (const std::int64_t rows = rows_at_once(spec, destination)) {
    if (spec.length % 2)
      return odd_rows<R>(spec, 2, scale, work)
          .backward(spectrum.re, spectrum.distance, destination.first, destination.distance, count);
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
  in_turn(spectrum, destination, count, most_columns<R>,
          [&](const values& x, const reals& y, std::int64_t now) {
            column_block<R> block(spec, now, work);
            block.backward(x, y, scale);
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
  if (n % 2)
    return odd_rows<R>(spec, layout == fft_layout::ccs ? 2 : 1, scale, work)
        .forward(source, 0, spectrum, 0, 1);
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
  if (n % 2)
    return odd_rows<R>(spec, layout == fft_layout::ccs ? 2 : 1, scale, work)
        .backward(spectrum, 0, destination, 0, 1);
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
