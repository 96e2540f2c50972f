// A register holds two single complex numbers: the even and the odd values of a transform, or, when
// the length is odd, the values of two transforms.
#include <array>

#include "dft/kernels/codelets.h"
#include "dft/kernels/packed.h"
#include "dft/kernels/small_dft.h"

namespace qvx {
namespace {

QVX_INLINE inline __m128 load_two(const cfloat* low, const cfloat* high) {
  return _mm_loadh_pi(load<1>(low), reinterpret_cast<const __m64*>(high));
}
QVX_INLINE inline void store_two(cfloat* low, cfloat* high, __m128 z) {
  store<1>(low, z);
  _mm_storeh_pi(reinterpret_cast<__m64*>(high), z);
}

template <int N>
void codelet(const cfloat* from, cfloat* to, bool backward, float scale, std::int64_t next,
             std::int64_t next_to) {
  const codelet_results results(to, N, backward);
  if constexpr (N % 2) {
    small_dft<N>([&](auto n)
                     QVX_INLINE { return packed<float>{load_two(from + n, from + next + n)}; },
                 [&](auto k, packed<float> x)
                     QVX_INLINE { store_two(results[k], results[k] + next_to, x.z * scale); });
  } else {
    // With the transforms E and O of the even and the odd values: E[k] + w^k O[k] and, N / 2
    // further, E[k] - w^k O[k].
    small_dft<N / 2>(
        [&](auto n) QVX_INLINE { return packed<float>{load(from + 2 * n)}; },
        [&](auto k, packed<float> x) QVX_INLINE {
          constexpr cfloat w(constant_root(k, N));
          __m128 z = x.z;
          if constexpr (k > 0)
            z = z * _mm_setr_ps(1, 1, w.re, w.re) + exchanged(z) * _mm_setr_ps(0, 0, -w.im, w.im);
          const __m128 odd = _mm_xor_ps(_mm_movehl_ps(z, z), _mm_setr_ps(0, 0, -0.0f, -0.0f));
          store_two(results[k], results[k + N / 2], (_mm_movelh_ps(z, z) + odd) * scale);
        });
  }
}

// Above 32, only lengths that have no two factors up to 16.
constexpr bool wanted(int length) {
  for (int factor = 2; length > 32 && factor <= 16; factor++)
    if (length % factor == 0 && length / factor <= 16) return false;
  return true;
}

template <int N>
constexpr dft_codelet<float>* codelet_or_null() {
  if constexpr (wanted(N))
    return &codelet<N>;
  else
    return nullptr;
}

constexpr auto table = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{codelet_or_null<I + 1>()...};
}
(std::make_integer_sequence<int, largest_codelet>{});

}  // namespace

template <>
dft_codelet<float>* dft_codelet_of(std::int64_t length) {
  return table[std::size_t(length - 1)];
}

}  // namespace qvx
