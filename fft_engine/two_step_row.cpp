#include "fft_engine/two_step_row.h"

#include <algorithm>
#include <array>

#include "common/roots.h"
#include "fft_engine/factors.h"
#include "fft_engine/kernels/codelets.h"
#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {
namespace {

constexpr int largest_step = 32;
constexpr bool has_step(int factor) {
  return (has_stage(factor) || factor == largest_step) && has_harmonics(factor);
}

// The columns before it stand for positive frequencies, the others for negative ones. Neither are
// an odd number if that can be: in single precision two of them share a register.
constexpr int first_negative(int factor) {
  return factor % 4 == 2 ? factor / 2 + 1 : (factor + 1) / 2;
}

// Transforms the values i, i + rest, i + 2 rest, ... and leaves the results of each i in a row.
template <int Factor, bool Neighbours, class R>
void run_stage(const complex<R>* from, i64 stride, complex<R>* to, i64 rest, bool forward,
               const planar<R>* twiddles) {
  using C = complex_pack<R>;
  constexpr int negative = first_negative(Factor);
  const sign_change<complex<R>> signs(true, forward);  // of i z, or of -i z
  const i64 step = Neighbours ? sizeof(complex<R>) : stride * sizeof(complex<R>);
  legs<Factor> leg(rest * step);
  const auto value = [&](const char* place) QVX_INLINE -> C {
    if constexpr (Neighbours) return load_at<R>(place);
    return load_lines(reinterpret_cast<const R*>(place), reinterpret_cast<const R*>(place + step));
  };
  overlapping_packs<R>(rest, [&](i64 i) QVX_INLINE {
    const auto in = leg.from(reinterpret_cast<const char*>(from) + i * step);
    complex<R>* const out = to + i * Factor;
    const auto put = [&](auto k, pack<R> z)
                         QVX_INLINE { store_lines<R>(&out[k].re, &out[Factor + k].re, {z}); };
    harmonics<Factor>([&](auto n) QVX_INLINE { return value(leg.template at<n>(in)); },
                      [&](auto k, harmonic<C> z) QVX_INLINE {
                        constexpr int near = std::min<int>(k, Factor - k);
                        if constexpr (k == 0) {
                          put(k, z.re.z);
                        } else {
                          const planar<R> w = twiddles[near - 1];
                          planar<R> x{z.re.z, k == near ? z.im.z : -z.im.z};
                          if constexpr (2 * k == Factor)
                            x = {x.re * w.re, x.re * w.im};
                          else
                            x = x * w;
                          const pack<R> odd = signs(exchanged(x.im));
                          if constexpr (near < negative) put(constant<near>{}, x.re + odd);
                          if constexpr (Factor - near >= negative)
                            put(constant<Factor - near>{}, x.re - odd);
                        }
                      });
    twiddles += Factor / 2;
  });
}

template <int Factor, bool Neighbours, class R>
constexpr auto stage_or_null() -> decltype(&run_stage<1, Neighbours, R>) {
  if constexpr (has_step(Factor))
    return &run_stage<Factor, Neighbours, R>;
  else
    return nullptr;
}

}  // namespace

template <class R>
auto two_step_row<R>::stage_of(int factor, bool neighbours) -> stage* {
  constexpr bool pairs = width<complex<R>> == 2;  // else neighbours gain nothing
  static constexpr auto routines = []<int... I>(std::integer_sequence<int, I...>) {
    return std::array{std::array{stage_or_null<I, false, R>(), stage_or_null<I, pairs, R>()}...};
  }
  (std::make_integer_sequence<int, largest_step + 1>{});
  return routines[std::size_t(factor)][neighbours];
}

template <class R>
bool two_step_row<R>::init(i64 length) {
  if (length > largest_step * longest_codelet || !has_harmonics(int(length))) return true;
  for (int factor = largest_step, least = 0; factor > 1; factor--) {
    if (length % factor || !stage_of(factor, true) || !codelet_of<R>(length / factor)) continue;
    if (sizeof(R) == 4 && !is_usual(length / factor)) continue;  // columns are neighbours
    // A line takes about as long as 16 additions before the first one.
    const int rest = int(length) / factor;
    const int cost = factor * (additions(rest) + 16) + rest * (additions(factor) + 16);
    if (factor_ && cost >= least) continue;
    factor_ = factor;
    rest_ = rest;
    least = cost;
  }
  if (!factor_) return true;
  constexpr int lanes = width<complex<R>>;
  twiddles_ = table<planar<R>>(i64((rest_ + lanes - 1) / lanes) * (factor_ / 2));
  if (!twiddles_) return false;
  const roots_of_unity root(length);
  planar<R>* next = twiddles_.get();
  overlapping_packs<R>(rest_, [&](i64 i) {
    for (int k = 1; k <= factor_ / 2; k++, next++)
      for (int place = 0; place < width<R>; place++) {
        const complex<R> w(root((i + place / 2) * k));
        next->re[place] = w.re;
        next->im[place] = w.im;
      }
  });
  return true;
}

template <class R>
void two_step_row<R>::first_step(const complex<R>* from, i64 stride, complex<R>* work,
                                 bool forward) const {
  stage_of(factor_, stride == 1)(from, stride, work, rest_, forward, twiddles_.get());
}

template <class R>
void two_step_row<R>::second_step(const complex<R>* work, complex<R>* to, i64 to_stride,
                                  bool forward, R scale) const {
  codelet<R>* const codelet = codelet_of<R>(rest_);
  const i64 row = 2 * factor_, half = first_negative(factor_);
  const i64 to_row = row * to_stride, next = 2 * to_stride;
  codelet(&work->re, row, 2, &to->re, to_row, next, half, forward, scale);
  // Columns of negative frequencies have their first result in the last row and the others a row
  // higher: the order of the opposite direction, from the last row up.
  codelet(&work[half].re, row, 2, &to[((rest_ - 1) * factor_ + half) * to_stride].re, -to_row, next,
          factor_ - half, !forward, scale);
}

template class two_step_row<float>;
template class two_step_row<double>;

}  // namespace qvx::fft
