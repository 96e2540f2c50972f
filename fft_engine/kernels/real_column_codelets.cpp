#include "fft_engine/kernels/real_column_codelets.h"

#include <algorithm>

#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/planar.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {
namespace {

template <class R>
struct reals {
  pack<R> x;

  QVX_INLINE friend reals operator+(reals a, reals b) { return {a.x + b.x}; }
  QVX_INLINE friend reals operator-(reals a, reals b) { return {a.x - b.x}; }
  QVX_INLINE friend reals operator-(reals a) { return {-a.x}; }
  QVX_INLINE friend reals operator*(reals a, double c) { return {a.x * R(c)}; }
};

template <int N, class R>
void to_spectra(const R* from, i64 row, R* to, i64 to_row, i64 columns, R scale) {
  legs<N> leg(row * sizeof(R));
  legs<N / 2 + 1> to_leg(to_row * sizeof(R));
  for (i64 t = 0; t < columns; t += width<R>) {
    t = std::min(t, columns - width<R>);
    const auto values = leg.from(from + t), results = to_leg.from(to + 2 * t);
    harmonics<N>(
        [&](auto n) QVX_INLINE {
          return reals<R>{load(reinterpret_cast<const R*>(leg.template at<n>(values)))};
        },
        [&](auto k, harmonic<reals<R>> z) QVX_INLINE {
          constexpr int near = std::min<int>(k, N - k);
          const planar<R> value{z.re.x * scale, (k == near ? z.im.x : -z.im.x) * scale};
          store_interleaved(to_leg.template at<near>(results), value);
        });
  }
}

// The values re + i im and re - i im of a pair of frequencies become re - im and re + im. Harmonics
// of these (Hartley's transform) have the results n and N - n as re - im and re + im.
template <int N, class R>
void from_spectra(const R* from, i64 row, R* to, i64 to_row, i64 columns, R scale) {
  legs<N / 2 + 1> leg(row * sizeof(R));
  legs<N> to_leg(to_row * sizeof(R));
  for (i64 t = 0; t < columns; t += width<R>) {
    t = std::min(t, columns - width<R>);
    const auto values = leg.from(from + 2 * t), results = to_leg.from(to + t);
    reals<R> f[N];
    unroll<N / 2 + 1>([&](auto k) QVX_INLINE {
      const planar<R> z = load_interleaved<R>(leg.template at<k>(values));
      f[k] = {2 * k % N ? z.re - z.im : z.re};
      if constexpr (2 * k % N != 0) f[N - k] = {z.re + z.im};
    });
    const auto put = [&](auto n, pack<R> x) QVX_INLINE {
      store(reinterpret_cast<R*>(to_leg.template at<n>(results)), x * scale);
    };
    harmonics<N>([&](auto k) QVX_INLINE { return f[k]; },
                 [&](auto n, harmonic<reals<R>> z) QVX_INLINE {
                   if constexpr (2 * n % N == 0) {
                     put(n, z.re.x);
                   } else {
                     put(n, z.re.x - z.im.x);
                     put(constant<N - n>{}, z.re.x + z.im.x);
                   }
                 });
  }
}

template <class R, int N>
constexpr real_column_codelet<R>* codelet_or_null(bool forward) {
  constexpr bool usual = N <= 32 || N % 4 == 0 || N % 10 == 0;
  if constexpr (N > 0 && usual && has_harmonics(N))
    return forward ? &to_spectra<N, R> : &from_spectra<N, R>;
  else
    return nullptr;
}

template <class R, bool Forward>
constexpr auto codelets = []<int... N>(std::integer_sequence<int, N...>) {
  return std::array{codelet_or_null<R, N>(Forward)...};
}
(std::make_integer_sequence<int, longest_real_column_codelet + 1>{});

}  // namespace

template <class R>
const std::array<real_column_codelet<R>*, longest_real_column_codelet + 1>
    real_column_codelets<R>::list[2] = {codelets<R, false>, codelets<R, true>};

template struct real_column_codelets<float>;
template struct real_column_codelets<double>;

}  // namespace qvx::fft
