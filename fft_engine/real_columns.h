// Real transforms of neighbouring columns.
#pragma once

#include <algorithm>

#include "fft_engine/complex_lines.h"
#include "fft_engine/kernels/real_line_codelets.h"
#include "fft_engine/recombine.h"

namespace qvx::fft {

// Neighbouring columns pass through a block in the work memory, up to `most_columns` at a time.
// Both directions are inlined: their loops want the members in registers.
template <class R>
class column_block {
 public:
  column_block(const fft_dft_spec<R>& spec, i64 count, void* work)
      : spec_(spec),
        count_(count),
        row_((count + lanes - 1) / lanes * lanes),
        z_(static_cast<complex<R>*>(work)),
        rest_(z_ + row_ * spec.work_values) {}

  QVX_INLINE void forward(const fft_reals<const R>& x, const fft_lines<R>& spectrum, R scale) {
    if (spec_.length % 2) return forward_odd(x, spectrum, scale);
    const fft_lines<const R> values = as_complex(x);
    each(spec_.served, [&](auto i, auto t) { store(i, t, get<1>(values, i, t)); });
    transform(0, true, scale / 2);
    const i64 h = spec_.length / 2;
    each(1, [&](auto, auto t) {
      const planar<R> z = load(0, t);
      put<2>(spectrum, 0, t, {(z.re + z.im) * 2, pack<R>{}});
      put<2>(spectrum, h, t, {(z.re - z.im) * 2, pack<R>{}});
    });
    for (i64 k = 1; k <= h / 2; k++) {
      const planar<R> w = broadcast(spec_.real_twiddles[k]);
      for (i64 t = 0; t < row_; t += lanes) {
        planar<R> a = load(k, t), b = load(h - k, t);
        recombine(a, b, w);
        put<2>(spectrum, h - k, t, b);
        put<2>(spectrum, k, t, a);
      }
    }
  }

  QVX_INLINE void backward(const fft_lines<const R>& spectrum, const fft_reals<R>& x, R scale) {
    if (spec_.length % 2) return backward_odd(spectrum, x, scale);
    const i64 h = spec_.length / 2;
    each(1, [&](auto, auto t) {
      const pack<R> first = get<2>(spectrum, 0, t).re;
      const pack<R> middle = get<2>(spectrum, h, t).re;
      store(0, t, {first + middle, first - middle});
    });
    for (i64 k = 1; k <= h / 2; k++) {
      const planar<R> w = broadcast(conj(spec_.real_twiddles[k]));
      for (i64 t = 0; t < row_; t += lanes) {
        planar<R> a = get<2>(spectrum, k, t), b = get<2>(spectrum, h - k, t);
        recombine(a, b, w);
        store(h - k, t, b);
        store(k, t, a);
      }
    }
    transform(0, false, scale);
    const fft_lines<R> values = as_complex(x);
    each(spec_.served, [&](auto i, auto t) { put<1>(values, i, t, load(i, t)); });
  }

 private:
  static constexpr int lanes = width<R>;

  // Calls body(k, t) for the first values of all columns, a vector of them at a time.
  template <class Body>
  void each(i64 values, const Body& body) const {
    for (i64 k = 0; k < values; k++)
      for (i64 t = 0; t < row_; t += lanes) body(k, t);
  }

  // Reals in pairs.
  template <class Part>
  fft_lines<Part> as_complex(const fft_reals<Part>& x) const {
    return {x.first, x.first + x.stride, 2 * x.stride, 1};
  }

  // The values from `first` on.
  void transform(i64 first, bool forward, R scale) {
    const fft_lines<R> z = fft_values(z_ + first * row_, row_, 1);
    if (const auto codelet = codelet_of<R>(spec_.served))
      codelet(z.re, z.stride, 2, z.re, z.stride, 2, row_, forward, scale);
    else
      transform_long_lines<R>(spec_, z, z, row_, forward, scale, rest_);
  }

  // Lines of odd length are matrices of f rows and m columns, as for odd_to_spectrum. Here each of
  // their values is a row of the block.
  QVX_INLINE void forward_odd(const fft_reals<const R>& x, const fft_lines<R>& spectrum, R scale) {
    const i64 m = spec_.served, f = spec_.length / m;
    const auto codelet = real_line_codelet_of<R>(f, true);
    for (i64 i = 0; i < m; i++)
      codelet(x.first + i * x.stride, m * x.stride, 1, &z_[i * row_].re, 2 * m * row_, 2, count_,
              false, 1);
    // The last column is repeated to fill a vector.
    for (i64 i = 0; i < spec_.work_values; i++)
      std::fill(&z_[i * row_ + count_], &z_[(i + 1) * row_], z_[i * row_ + count_ - 1]);
    for (i64 k = 0; k <= f / 2; k++) {
      const i64 first = k * m;
      if (k > 0) turn<false>(first);
      transform(first, true, scale);
      each(m / 2 + 1, [&](i64 i, i64 t) {
        const planar<R> z = load(first + i, t);
        put<2>(spectrum, i * f + k, t, {z.re, i + k ? z.im : pack<R>{}});
      });
      if (k > 0)
        each(m / 2, [&](i64 i, i64 t) {
          const planar<R> z = load(first + m - 1 - i, t);
          put<2>(spectrum, (i + 1) * f - k, t, {z.re, -z.im});
        });
    }
  }

  QVX_INLINE void backward_odd(const fft_lines<const R>& spectrum, const fft_reals<R>& x, R scale) {
    const i64 m = spec_.served, f = spec_.length / m;
    for (i64 k = 0; k <= f / 2; k++) {
      const i64 first = k * m;
      each(m / 2 + 1, [&](i64 i, i64 t) {
        const planar<R> z = get<2>(spectrum, i * f + k, t);
        store(first + i, t, {z.re, i + k ? z.im : pack<R>{}});
      });
      each(m / 2, [&](i64 i, i64 t) {
        const planar<R> z = get<2>(spectrum, (i + 1) * f - k, t);
        store(first + m - 1 - i, t, {z.re, -z.im});
      });
      transform(first, false, scale);
      if (k > 0) turn<true>(first);
    }
    const auto codelet = real_line_codelet_of<R>(f, false);
    for (i64 i = 0; i < m; i++)
      codelet(&z_[i * row_].re, 2 * m * row_, 2, x.first + i * x.stride, m * x.stride, 1, count_,
              false, 1);
  }

  // Multiplies the m values from `first` on by their twiddles, or by the conjugates.
  template <bool Conjugate>
  QVX_INLINE void turn(i64 first) {
    const i64 m = spec_.served;
    for (i64 i = first; i < first + m; i++) {
      const planar<R> w = broadcast(conj<Conjugate>(spec_.real_twiddles[i - m]));
      for (i64 t = 0; t < row_; t += lanes) store(i, t, load(i, t) * w);
    }
  }

  // Value k of a vector of columns in the block.
  planar<R> load(i64 k, i64 t) const { return load_interleaved<R>(z_ + k * row_ + t); }
  void store(i64 k, i64 t, planar<R> z) { store_interleaved(z_ + k * row_ + t, z); }

  // The same in the caller's memory. The last column is repeated to fill a vector.
  template <int Distance>
  planar<R> get(const fft_lines<const R>& x, i64 k, i64 t) const {
    const R *const re = x.re + k * x.stride, *const im = x.im + k * x.stride;
    if (t + lanes <= count_) {
      if constexpr (Distance == 1) return {qvx::load(re + t), qvx::load(im + t)};
      return load_interleaved<R>(re + 2 * t);
    }
    planar<R> z;
    for (int i = 0; i < lanes; i++) {
      const i64 at = std::min(t + i, count_ - 1) * Distance;
      z.re[i] = re[at];
      z.im[i] = im[at];
    }
    return z;
  }
  template <int Distance>
  void put(const fft_lines<R>& x, i64 k, i64 t, planar<R> z) const {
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
  const i64 count_, row_;
  complex<R>* const z_;
  void* const rest_;
};

}  // namespace qvx::fft
