#include <array>

#include "dft/kernels/codelets.h"
#include "dft/kernels/packed.h"
#include "dft/kernels/small_dft.h"

namespace qvx {
namespace {

template <int N>
void codelet(const cdouble* from, cdouble* to, bool backward, double scale, std::int64_t,
             std::int64_t) {
  const codelet_results results(to, N, backward);
  small_dft<N>([&](auto n) QVX_INLINE { return packed<double>{load(from + n)}; },
               [&](auto k, packed<double> x) QVX_INLINE { store(results[k], x.z * scale); });
}

constexpr auto table = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array{&codelet<I + 1>...};
}
(std::make_integer_sequence<int, largest_codelet>{});

}  // namespace

template <>
dft_codelet<double>* dft_codelet_of(std::int64_t length) {
  return table[std::size_t(length - 1)];
}

}  // namespace qvx
