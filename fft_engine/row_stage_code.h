// The code of the stages. Each precision is compiled in a file of its own: it takes a while.
#pragma once

#include <array>

#include "fft_engine/factors.h"
#include "fft_engine/kernels/complex_pack.h"
#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/small_dft.h"
#include "fft_engine/row_stage.h"

namespace qvx::fft {

// Backward stages have their results in opposite order and turn the other way.
template <int Factor, bool Forward>
struct row_results {
  static constexpr int index(int k) { return Forward ? k : (Factor - k) % Factor; }

  template <int K, class R>
  QVX_INLINE static pack<R> turned(complex_pack<R> x, const factor<complex<R>>* twiddles) {
    if constexpr (K == 0) return x.z;
    const factor<complex<R>>& w = twiddles[K - 1];
    const pack<R> straight = x.z * w.straight, crossed = exchanged(x.z) * w.crossed;
    return Forward ? straight + crossed : straight - crossed;
  }
};

template <int Factor, bool Forward, class R>
void run_first_stage(const complex<R>* from, complex<R>* to, i64, i64 rest,
                     const factor<complex<R>>* twiddles) {
  using results = row_results<Factor, Forward>;
  legs<Factor> leg(rest * sizeof(complex<R>));
  overlapping_packs<R>(rest, [&](i64 i) QVX_INLINE {
    const auto in = leg.from(from + i);
    complex<R>* const out = to + i * Factor;
    small_dft<Factor>([&](auto k) QVX_INLINE { return load_at<R>(leg.template at<k>(in)); },
                      [&](auto k, complex_pack<R> x) QVX_INLINE {
                        constexpr int result = results::index(k);
                        store_lines<R>(&out[result].re, &out[Factor + result].re,
                                       {results::template turned<result>(x, twiddles)});
                      });
    twiddles += Factor - 1;
  });
}

template <int Factor, bool Forward, class R>
void run_next_stage(const complex<R>* from, complex<R>* to, i64 done, i64 rest,
                    const factor<complex<R>>* twiddles) {
  using results = row_results<Factor, Forward>;
  const i64 leg = done * sizeof(complex<R>);
  legs<Factor> from_leg(rest * leg), to_leg(leg);
  for (i64 i = 0; i < rest; i++) {
    overlapping_packs<R>(done, [&](i64 j) QVX_INLINE {
      const auto in = from_leg.from(from + j), out = to_leg.from(to + j);
      small_dft<Factor>([&](auto k) QVX_INLINE { return load_at<R>(from_leg.template at<k>(in)); },
                        [&](auto k, complex_pack<R> x) QVX_INLINE {
                          constexpr int result = results::index(k);
                          char* const place = to_leg.template at<result>(out);
                          store(reinterpret_cast<complex<R>*>(place),
                                results::template turned<result>(x, twiddles));
                        });
    });
    from += done;
    to += Factor * done;
    twiddles += Factor - 1;
  }
}

// Later stages and first ones, backward and forward.
template <int Factor, class R>
constexpr std::array<row_stage<R>*, 4> row_stages() {
  if constexpr (!has_stage(Factor))
    return {};
  else
    return {&run_next_stage<Factor, false, R>, &run_next_stage<Factor, true, R>,
            &run_first_stage<Factor, false, R>, &run_first_stage<Factor, true, R>};
}

template <class R>
row_stage<R>* row_stage_of(bool first, int factor, bool forward) {
  static constexpr auto routines = []<int... I>(std::integer_sequence<int, I...>) {
    return std::array{row_stages<I, R>()...};
  }
  (std::make_integer_sequence<int, largest_row_factor + 1>{});
  return routines[std::size_t(factor)][std::size_t(2 * first + forward)];
}

}  // namespace qvx::fft
