// Registers take an even and an odd value of the line. With their transforms E and O, result k is
// E[k] + w^k O[k] and, N / 2 further, E[k] - w^k O[k].
#include <algorithm>

#include "fft_engine/kernels/codelets.h"
#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {
namespace {

template <int N>
void run_row(const cfloat* from, cfloat* to, bool forward, float scale) {
  constexpr int h = N / 2;
  alignas(16) cfloat halves[N];  // E[0] O[0] E[1] O[1] ...
  cfloat* const end = forward ? halves : halves + N;
  std::int64_t step = forward ? 16 : -16;
  asm("" : "+r"(step));  // or the compiler keeps two addresses for each k
  small_dft<h>([&](auto n) QVX_INLINE { return complex_pack<float>{load(from + 2 * n)}; },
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
    store(to + k, even + turned);
    store(to + k + h, even - turned);
  });
}

template <int N>
constexpr row_codelet* row_codelet_or_null() {
  if constexpr (N % 2 == 0 && N > 2)
    return &run_row<N>;
  else
    return nullptr;
}

constexpr auto list = []<int... N>(std::integer_sequence<int, N...>) {
  return std::array{row_codelet_or_null<N>()...};
}
(std::make_integer_sequence<int, longest_codelet + 1>{});

}  // namespace

const std::array<row_codelet*, longest_codelet + 1> row_codelets = list;

}  // namespace qvx::fft
