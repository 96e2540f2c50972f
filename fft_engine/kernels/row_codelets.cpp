// Registers take an even and an odd value of the line. With their transforms E and O, result k is
// E[k] + w^k O[k] and, N / 2 further, E[k] - w^k O[k].
#include <algorithm>

#include "fft_engine/kernels/codelets.h"
#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {
namespace {

// Neighbouring values move in pairs, others one by one.
template <bool Neighbours>
QVX_INLINE inline __m128 load_two(const char* first, const char* second) {
  return Neighbours ? load(reinterpret_cast<const cfloat*>(first))
                    : load_lines(reinterpret_cast<const float*>(first),
                                 reinterpret_cast<const float*>(second))
                          .z;
}
template <bool Neighbours>
QVX_INLINE inline void store_two(char* first, char* second, __m128 x) {
  if constexpr (Neighbours)
    store(reinterpret_cast<cfloat*>(first), x);
  else
    store_lines<float>(reinterpret_cast<float*>(first), reinterpret_cast<float*>(second), {x});
}

template <int N, bool Neighbours>
void run_row(const cfloat* from, i64 stride, cfloat* to, i64 to_stride, bool forward, float scale) {
  constexpr int h = N / 2;
  constexpr i64 size = sizeof(cfloat);
  legs<N> leg(size * (Neighbours ? 1 : stride)), to_leg(size * (Neighbours ? 1 : to_stride));
  const auto values = leg.from(from), results = to_leg.from(to);
  alignas(16) cfloat halves[N];  // E[0] O[0] E[1] O[1] ...
  cfloat* const end = forward ? halves : halves + N;
  i64 step = forward ? 16 : -16;
  asm("" : "+r"(step));  // or the compiler keeps two addresses for each k
  small_dft<h>(
      [&](auto n) QVX_INLINE {
        return complex_pack<float>{load_two<Neighbours>(leg.template at<2 * n>(values),
                                                        leg.template at<2 * n + 1>(values))};
      },
      [&](auto k, complex_pack<float> x) QVX_INLINE {
        char* const place = reinterpret_cast<char*>(k ? end : halves) + k * step;
        store(reinterpret_cast<cfloat*>(place), x.z * scale);
      });
  const __m128 sign = _mm_set1_ps(forward ? 0.0f : -0.0f);
  unroll<(h + 1) / 2>([&](auto i) QVX_INLINE {
    constexpr int k = std::min(2 * i, h - 2);  // if h is odd, the last two overlap those before
    constexpr cfloat w(constant_root(k, N)), v(constant_root(k + 1, N));
    const __m128 a = load(halves + 2 * k), b = load(halves + 2 * k + 2);
    const __m128 even = _mm_movelh_ps(a, b), odd = _mm_movehl_ps(b, a);
    const __m128 turned = odd * _mm_setr_ps(w.re, w.re, v.re, v.re) +
                          exchanged(odd) * _mm_xor_ps(sign, _mm_setr_ps(-w.im, w.im, -v.im, v.im));
    const auto place = [&](auto at) QVX_INLINE { return to_leg.template at<at>(results); };
    store_two<Neighbours>(place(constant<k>{}), place(constant<k + 1>{}), even + turned);
    store_two<Neighbours>(place(constant<k + h>{}), place(constant<k + h + 1>{}), even - turned);
  });
}

template <int N>
constexpr row_codelet* row_codelet_or_null(bool neighbours) {
  constexpr bool usual = N % 16 == 0 || N % 20 == 0;
  if constexpr (N % 2 == 0 && N > 16 && (N <= longest_codelet || usual))
    return neighbours ? &run_row<N, true> : &run_row<N, false>;
  else
    return nullptr;
}

template <bool Neighbours>
constexpr auto list = []<int... N>(std::integer_sequence<int, N...>) {
  return std::array{row_codelet_or_null<N>(Neighbours)...};
}
(std::make_integer_sequence<int, longest_row_codelet + 1>{});

}  // namespace

const std::array<row_codelet*, longest_row_codelet + 1> row_codelets[2] = {list<false>, list<true>};

}  // namespace qvx::fft
