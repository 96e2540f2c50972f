#include "fft_engine/kernels/short_rows.h"

#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {
namespace {

// The backward transform has the results of the forward one in opposite order, but for the first.
template <int N, bool Forward, bool Scaled, class R>
void run(const complex<R>* from, complex<R>* to, R scale) {
  const pack<R> factor = repeated<R>(scale);
  small_dft<N>([&](auto n) QVX_INLINE { return complex_pack<R>{load<1>(from + n)}; },
               [&](auto k, complex_pack<R> x) QVX_INLINE {
                 store<1>(to + (Forward ? k : (N - k) % N), Scaled ? x.z * factor : x.z);
               });
}

template <bool Forward, bool Scaled, class R>
constexpr auto rows = []<int... I>(std::integer_sequence<int, I...>) {
  return std::array<short_row<R>*, longest_short_row + 1>{nullptr,
                                                          &run<I + 1, Forward, Scaled, R>...};
}
(std::make_integer_sequence<int, longest_short_row>{});

}  // namespace

template <class R>
const std::array<short_row<R>*, longest_short_row + 1> short_rows<R>::list[2][2] = {
    {rows<false, false, R>, rows<false, true, R>}, {rows<true, false, R>, rows<true, true, R>}};

template struct short_rows<float>;
template struct short_rows<double>;

}  // namespace qvx::fft
