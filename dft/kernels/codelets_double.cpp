#include <array>

#include "dft/kernels/codelets.h"
#include "dft/kernels/packed.h"
#include "dft/kernels/small_dft.h"

namespace qvx {
namespace {

template <int N>
void dft_small_codelet(const cdouble* from, cdouble* to, __m128d sign, __m128d factor, std::int64_t,
                       std::int64_t) {
  small_dft<N>(
      [&](auto n)
          QVX_INLINE { return packed<double>{_mm_xor_pd(_mm_loadu_pd(&from[n].re), sign)}; },
      [&](auto k, packed<double> x) QVX_INLINE { _mm_storeu_pd(&to[k].re, x.z * factor); });
}

constexpr auto dft_codelet_table = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{&dft_small_codelet<I + 1>...};
}
(std::make_integer_sequence<int, largest_codelet>{});

}  // namespace

template <>
dft_codelet<double>* dft_small_codelet_of(std::int64_t length) {
  return dft_codelet_table[std::size_t(length - 1)];
}

}  // namespace qvx
