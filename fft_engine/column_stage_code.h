// The code of the stages. Each precision is compiled in a file of its own: it takes a while.
#pragma once

#include <array>

#include "common/cache.h"
#include "fft_engine/column_stage.h"
#include "fft_engine/factors.h"
#include "fft_engine/kernels/legs.h"
#include "fft_engine/kernels/small_dft.h"

namespace qvx::fft {

template <int Factor, form From, form To, class R>
void run_column_stage(const places<R>& from, const places<R>& to, i64 outer, i64 inner,
                      const planar<R>* twiddles) {
  legs<Factor> from_leg(from.leg), to_leg(to.leg);
  const places<R> source = from, target = to;
  for (i64 i = 0; i < outer; i++, twiddles += Factor - 1) {
    const char* first = source.data + i * source.outer;
    char* result = target.data + i * target.outer;
    if (From == form::interleaved && source.in_memory)
      fetch_rows(first + source.outer, source.leg, Factor, inner * source.inner);
    if (To == form::interleaved && target.in_memory)
      fetch_rows(result + target.outer, target.leg, Factor, inner * target.inner);
    for (i64 j = 0; j < inner; j++, first += source.inner, result += target.inner) {
      const auto in = from_leg.from(first), out = to_leg.from(result);
      small_dft<Factor>(
          [&](auto k) QVX_INLINE {
            const char* const place = from_leg.template at<k>(in);
            if constexpr (From == form::planar) return load_planar<R>(place);
            planar<R> z = load_interleaved<R>(place);
            z.im = pack<R>(__m128i(z.im) ^ __m128i(source.im));
            return z;
          },
          [&](auto k, planar<R> z) QVX_INLINE {
            char* const place = to_leg.template at<k>(out);
            if constexpr (To == form::interleaved)
              store_interleaved<R>(place, {z.re * target.re, z.im * target.im});
            else
              store_planar(place, k ? z * twiddles[k - 1] : z);
          });
    }
  }
}

template <form From, form To, class R>
column_stage<R>* column_stage_with(int factor) {
  static constexpr auto routines = []<int... I>(std::integer_sequence<int, I...>) {
    return std::array<column_stage<R>*, sizeof...(I)>{&run_column_stage<I + 1, From, To, R>...};
  }
  (std::make_integer_sequence<int, largest_column_factor>{});
  return routines[std::size_t(factor - 1)];
}

template <class R>
column_stage<R>* column_stage_of(form from, form to, int factor) {
  if (from == form::planar)
    return to == form::planar ? column_stage_with<form::planar, form::planar, R>(factor)
                              : column_stage_with<form::planar, form::interleaved, R>(factor);
  return to == form::planar ? column_stage_with<form::interleaved, form::planar, R>(factor)
                            : column_stage_with<form::interleaved, form::interleaved, R>(factor);
}

}  // namespace qvx::fft
