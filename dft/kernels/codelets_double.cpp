#include <array>

#include "dft/kernels/codelets.h"
#include "dft/kernels/packed.h"
#include "dft/kernels/small_dft.h"

namespace qvx {
namespace {

using codelet = void(const cdouble* from, cdouble* to, const codelet_ends<double>& ends);

template <int N>
void dft_small_codelet(const cdouble* from, cdouble* to, const codelet_ends<double>& ends) {
  const __m128d sign = ends.sign, factor = ends.factor;
  small_dft<N>(
      [&](auto n)
          QVX_INLINE { return packed<double>{_mm_xor_pd(_mm_loadu_pd(&from[n].re), sign)}; },
      [&](auto k, packed<double> x) QVX_INLINE { _mm_storeu_pd(&to[k].re, x.z * factor); });
}

constexpr auto dft_codelet_table = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array<codelet*, sizeof...(I)>{&dft_small_codelet<I + 1>...};
}
(std::make_integer_sequence<int, largest_codelet>{});

}  // namespace

template <>
void dft_small_codelets(int length, const cdouble* from, cdouble* to, std::int64_t next,
                        std::int64_t next_to, std::int64_t count,
                        const codelet_ends<double>& ends) {
  codelet* transform = dft_codelet_table[std::size_t(length - 1)];
  for (; count > 0; count--, from += next, to += next_to) transform(from, to, ends);
}

}  // namespace qvx
