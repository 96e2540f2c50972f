// The code of the real codelets for lines side by side. Each precision and direction is compiled in
// a file of its own: it takes a while.
#pragma once

#include <algorithm>

#include "common/cache.h"
#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/planar.h"
#include "fft_engine/kernels/real_line_codelets.h"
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

// The same place of as many lines as a register takes. Where there are fewer, the last one is
// repeated.
template <class R, bool Neighbours>
class places_of_lines {
 public:
  places_of_lines(i64 distance, i64 count) {
    for (int t = 0; t < width<R>; t++) next_[t] = std::min<i64>(t, count - 1) * distance;
  }

  QVX_INLINE pack<R> get(const char* place) const {
    if constexpr (Neighbours) return load(reinterpret_cast<const R*>(place));
    return gather<width<R>>([&](int t) QVX_INLINE { return at(place, t); });
  }
  QVX_INLINE planar<R> get_complex(const char* place) const {
    if constexpr (Neighbours) return load_interleaved<R>(place);
    const pack<R> a = load_lines(at(place, 0), at(place, half - 1)).z;
    const pack<R> b = load_lines(at(place, half), at(place, width<R> - 1)).z;
    return {even_places(a, b), odd_places(a, b)};
  }
  QVX_INLINE void put(char* place, pack<R> x) const {
    if constexpr (Neighbours)
      store(reinterpret_cast<R*>(place), x);
    else
      unroll<width<R>>([&](auto t) QVX_INLINE { *at(place, t) = x[int(t)]; });
  }
  QVX_INLINE void put_complex(char* place, planar<R> z) const {
    if constexpr (Neighbours) return store_interleaved(place, z);
    store_lines<R>(at(place, 0), at(place, half - 1), {interleave_low<sizeof(R)>(z.re, z.im)});
    store_lines<R>(at(place, half), at(place, width<R> - 1),
                   {interleave_high<sizeof(R)>(z.re, z.im)});
  }

 private:
  static constexpr int half = width<R> / 2;

  QVX_INLINE R* at(const char* place, int t) const {
    return reinterpret_cast<R*>(const_cast<char*>(place)) + next_[t];
  }

  i64 next_[width<R>];
};

// In the layout `perm` value N / 2 takes the place of the imaginary part of value 0. Odd lengths
// have none, so there the other values lie a real closer.
template <int N, class R, class Lines>
QVX_INLINE inline void to_spectra(const Lines& in, const char* from, legs<N>& leg, const Lines& out,
                                  char* to, legs<N / 2 + 1>& to_leg, bool perm, R scale) {
  const auto values = leg.from(from), results = to_leg.from(to - (perm && N % 2 ? sizeof(R) : 0));
  pack<R> first, middle{};
  harmonics<N>([&](auto n) QVX_INLINE { return reals<R>{in.get(leg.template at<n>(values))}; },
               [&](auto k, harmonic<reals<R>> z) QVX_INLINE {
                 constexpr int near = std::min<int>(k, N - k);
                 const planar<R> value{z.re.x * scale, (k == near ? z.im.x : -z.im.x) * scale};
                 if constexpr (k == 0)
                   first = value.re;
                 else if constexpr (2 * k == N)
                   middle = value.re;
                 else
                   out.put_complex(to_leg.template at<near>(results), value);
               });
  if (perm && N % 2) return out.put(to, first);
  out.put_complex(to, {first, perm ? middle : pack<R>{}});
  if (N % 2 == 0 && !perm) out.put_complex(to_leg.template at<N / 2>(results), {middle, pack<R>{}});
}

// The values re + i im and re - i im of a pair of frequencies become re - im and re + im. Harmonics
// of these (Hartley's transform) have the results n and N - n as re - im and re + im.
template <int N, class R, class Lines>
QVX_INLINE inline void from_spectra(const Lines& in, const char* from, legs<N / 2 + 1>& leg,
                                    const Lines& out, char* to, legs<N>& to_leg, bool perm,
                                    R scale) {
  const auto values = leg.from(from - (perm && N % 2 ? sizeof(R) : 0)), results = to_leg.from(to);
  reals<R> f[N];
  if (perm && N % 2) {
    f[0] = {in.get(from)};
  } else {
    const planar<R> first = in.get_complex(from);
    f[0] = {first.re};
    if constexpr (N % 2 == 0)
      f[N / 2] = {perm ? first.im : in.get_complex(leg.template at<N / 2>(values)).re};
  }
  unroll<(N - 1) / 2>([&](auto i) QVX_INLINE {
    constexpr int k = i + 1;
    const planar<R> z = in.get_complex(leg.template at<k>(values));
    f[k] = {z.re - z.im};
    f[N - k] = {z.re + z.im};
  });
  const auto put = [&](auto n, pack<R> x)
                       QVX_INLINE { out.put(to_leg.template at<n>(results), x * scale); };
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

// Rows that lie apart don't come from memory by themselves.
inline constexpr int rows_ahead = 8;

template <int N, bool Forward, bool Neighbours, class R>
void run(const R* from, i64 stride, i64 distance, R* to, i64 to_stride, i64 to_distance, i64 count,
         bool perm, R scale) {
  constexpr int lanes = width<R>, half = N / 2 + 1;
  if (Neighbours) distance = Forward ? 1 : 2, to_distance = 3 - distance;  // as the compiler knows
  using lines = places_of_lines<R, Neighbours>;
  legs<Forward ? N : half> leg(stride * i64(sizeof(R)));
  legs<Forward ? half : N> to_leg(to_stride * i64(sizeof(R)));
  lines in(distance, lanes), out(to_distance, lanes);
  for (i64 t = 0; t < count; t += lanes) {
    if (Neighbours)
      t = std::min(t, count - lanes);  // the last ones overlap those before
    else if (count - t < lanes)
      in = lines(distance, count - t), out = lines(to_distance, count - t);
    const auto* const x = reinterpret_cast<const char*>(from + t * distance);
    if (!Neighbours && stride == (Forward ? 1 : 2) && count - t > rows_ahead) {
      const i64 row = distance * i64(sizeof(R));
      fetch_rows(x + rows_ahead * row, row, lanes, (Forward ? N : 2 * half) * sizeof(R));
    }
    auto* const y = reinterpret_cast<char*>(to + t * to_distance);
    if constexpr (Forward)
      to_spectra<N>(in, x, leg, out, y, to_leg, !Neighbours && perm, scale);
    else
      from_spectra<N>(in, x, leg, out, y, to_leg, !Neighbours && perm, scale);
  }
}

template <int N, bool Forward, class R>
void run_codelet(const R* from, i64 stride, i64 distance, R* to, i64 to_stride, i64 to_distance,
                 i64 count, bool perm, R scale) {
  const bool neighbours = distance == (Forward ? 1 : 2) && to_distance == 3 - distance;
  const auto run_all =
      neighbours && count >= width<R> ? run<N, Forward, true, R> : run<N, Forward, false, R>;
  run_all(from, stride, distance, to, to_stride, to_distance, count, perm, scale);
}

template <class R, bool Forward, int N>
constexpr real_line_codelet<R>* codelet_or_null() {
  constexpr bool usual = N <= 32 || N % 4 != 2 || N % 10 == 0;
  if constexpr (N > 0 && usual && has_harmonics(N))
    return &run_codelet<N, Forward, R>;
  else
    return nullptr;
}

template <class R, bool Forward>
constexpr auto codelets = []<int... N>(std::integer_sequence<int, N...>) {
  return std::array{codelet_or_null<R, Forward, N>()...};
}
(std::make_integer_sequence<int, longest_real_line_codelet + 1>{});

}  // namespace

template <class R, bool Forward>
const std::array<real_line_codelet<R>*, longest_real_line_codelet + 1>
    real_line_codelets<R, Forward>::list = codelets<R, Forward>;

}  // namespace qvx::fft
