// A register holds two single complex numbers: the even and the odd values of a transform, or, when
// the length is odd, the values of two transforms.
#include <array>

#include "dft/kernels/codelets.h"
#include "dft/kernels/packed.h"
#include "dft/kernels/small_dft.h"

namespace qvx {
namespace {

QVX_INLINE inline __m128 load_two(const cfloat* low, const cfloat* high) {
  const __m128 first = _mm_castpd_ps(_mm_load_sd(reinterpret_cast<const double*>(low)));
  return _mm_loadh_pi(first, reinterpret_cast<const __m64*>(high));
}
QVX_INLINE inline void store_two(cfloat* low, cfloat* high, __m128 z) {
  _mm_storel_pi(reinterpret_cast<__m64*>(low), z);
  _mm_storeh_pi(reinterpret_cast<__m64*>(high), z);
}

template <int N>
void dft_small_codelet_odd(const cfloat* from, cfloat* to, __m128 sign, __m128 factor,
                           std::int64_t next, std::int64_t next_to) {
  small_dft<N>(
      [&](auto n) QVX_INLINE {
        return packed<float>{_mm_xor_ps(load_two(from + n, from + next + n), sign)};
      },
      [&](auto k, packed<float> x)
          QVX_INLINE { store_two(to + k, to + next_to + k, x.z * factor); });
}

// With the transforms E and O of the even and the odd values: E[k] + w^k O[k] and, N / 2 further,
// E[k] - w^k O[k].
template <int N>
void dft_small_codelet_even(const cfloat* from, cfloat* to, __m128 sign, __m128 factor,
                            std::int64_t, std::int64_t) {
  small_dft<N / 2>(
      [&](auto n)
          QVX_INLINE { return packed<float>{_mm_xor_ps(_mm_loadu_ps(&from[2 * n].re), sign)}; },
      [&](auto k, packed<float> x) QVX_INLINE {
        constexpr cfloat w(constant_root(k, N));
        __m128 z = x.z;
        if constexpr (k > 0)
          z = z * _mm_setr_ps(1, 1, w.re, w.re) +
              _mm_shuffle_ps(z, z, 0xB1) * _mm_setr_ps(0, 0, -w.im, w.im);
        const __m128 odd = _mm_xor_ps(_mm_movehl_ps(z, z), _mm_setr_ps(0, 0, -0.0f, -0.0f));
        store_two(to + k, to + N / 2 + k, (_mm_movelh_ps(z, z) + odd) * factor);
      });
}

constexpr auto dft_codelet_table_odd = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{&dft_small_codelet_odd<2 * I + 1>...};
}
(std::make_integer_sequence<int, largest_codelet / 2>{});
constexpr auto dft_codelet_table_even = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{&dft_small_codelet_even<2 * I + 2>...};
}
(std::make_integer_sequence<int, largest_codelet / 2>{});

}  // namespace

template <>
dft_codelet<float>* dft_small_codelet_of(std::int64_t length) {
  return length % 2 ? dft_codelet_table_odd[std::size_t(length / 2)]
                    : dft_codelet_table_even[std::size_t(length / 2 - 1)];
}

}  // namespace qvx
