// Real transforms of neighbouring columns.
#pragma once

#include <algorithm>

#include "fft_engine/complex_lines.h"
#include "fft_engine/recombine.h"

namespace qvx::fft {

// Neighbouring columns pass through a block in the work memory, up to `most_columns` at a time.
// Both directions are inlined: their loops want the members in registers.
template <class R>
class column_block {
 public:
  column_block(const fft_dft_spec<R>& spec, i64 count, void* work)
      : spec_(spec),
        odd_(spec.length % 2),
        count_(count),
        row_((count + lanes - 1) / lanes * lanes),
        z_(static_cast<complex<R>*>(work)),
        rest_(z_ + row_ * spec.served) {}

  QVX_INLINE void forward(const fft_reals<const R>& x, const fft_lines<R>& spectrum, R scale) {
    const fft_lines<const R> values = as_complex(x);
    each(spec_.served, [&](auto i, auto t) {
      const planar<R> z = get<1>(values, i, t);
      store(i, t, {z.re, odd_ ? pack<R>{} : z.im});
    });
    transform(true, odd_ ? scale : scale / 2);
    const i64 h = spec_.length / 2;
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
    const i64 h = spec_.length / 2;
    each(1, [&](auto, auto t) {
      const pack<R> first = get<2>(spectrum, 0, t).re;
      const pack<R> middle = odd_ ? pack<R>{} : get<2>(spectrum, h, t).re;
      store(0, t, {first + middle, odd_ ? middle : pack<R>(first - middle)});
    });
    for (i64 k = 1; k <= (odd_ ? h : h / 2); k++) {
      const planar<R> w = odd_ ? planar<R>{} : broadcast(conj(spec_.real_twiddles[k]));
      for (i64 t = 0; t < row_; t += lanes) {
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
  void each(i64 values, const Body& body) const {
    for (i64 k = 0; k < values; k++)
      for (i64 t = 0; t < row_; t += lanes) body(k, t);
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
      transform_long_lines<R>(spec_, z, z, row_, forward, scale, rest_);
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
  const bool odd_;
  const i64 count_, row_;
  complex<R>* const z_;
  void* const rest_;
};

}  // namespace qvx::fft
