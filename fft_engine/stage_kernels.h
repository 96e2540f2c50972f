// The code of the stages. Each precision is compiled in a file of its own: it takes a while.
#pragma once

#include <algorithm>
#include <array>

#include "dft/kernels/small_dft.h"
#include "fft_engine/stage.h"

namespace qvx {

// Addresses data + k * leg for k up to 15 cost nothing when odd multiples of the leg are at hand.
// The compiler must not see through them, or it keeps an address for each k in memory.
class legs {
 public:
  explicit legs(std::int64_t leg) : odd_{leg, 3 * leg, 5 * leg, 7 * leg} {}

  template <class Byte>
  QVX_INLINE void start(Byte* data, Byte* (&halves)[2]) {
    asm volatile("" : "+rm"(odd_[0]), "+rm"(odd_[1]), "+rm"(odd_[2]), "+rm"(odd_[3]));
    halves[0] = data;
    halves[1] = data + 8 * odd_[0];
    asm volatile("" : "+rm"(halves[1]));
  }
  template <int K, class Byte>
  QVX_INLINE Byte* at(Byte* const (&halves)[2]) const {
    constexpr int k = K % 8, power = k % 4 == 2 ? 2 : k == 4 ? 4 : k == 6 ? 2 : 1;
    if constexpr (k == 0)
      return halves[K / 8];
    else
      return halves[K / 8] + odd_[k / power / 2] * power;
  }

 private:
  std::int64_t odd_[4];
};

template <int Factor, form From, form To, class R>
void run_stage(const places<R>& from, const places<R>& to, std::int64_t outer, std::int64_t inner,
               const planar<R>* twiddles) {
  constexpr int width = qvx::width<R>;
  constexpr int results = (Factor + width - 1) / width * width;
  legs from_legs(from.leg), to_legs(to.leg);
  const places<R> source = from, target = to;
  for (std::int64_t i = 0; i < outer; i++) {
    char* in = source.data + i * source.outer;
    char* out = target.data + i * target.outer;
    for (std::int64_t j = 0; j < inner; j++, in += source.inner, out += target.inner) {
      char *in_halves[2], *out_halves[2];
      from_legs.start(in, in_halves);
      to_legs.start(out, out_halves);
      planar<R> turned[To == form::transposed ? results : 1];
      small_dft<Factor>(
          [&](auto k) QVX_INLINE {
            const char* place = from_legs.at<k>(in_halves);
            if constexpr (From == form::planar) {
              return load_planar<R>(place);
            } else {
              planar<R> z = load_interleaved<R>(place);
              z.im = pack<R>(__m128i(z.im) ^ __m128i(source.im));
              return z;
            }
          },
          [&](auto k, planar<R> z) QVX_INLINE {
            char* place = to_legs.at<k>(out_halves);
            if constexpr (To == form::planar)
              store_planar(
                  place,
                  k ? z * load_planar<R>(reinterpret_cast<const char*>(twiddles + k - 1)) : z);
            else if constexpr (To == form::interleaved)
              store_interleaved<R>(place, {z.re * target.re, z.im * target.im});
            else if constexpr (To == form::rotated)
              store_planar(place,
                           z * load_planar<R>((const char*)twiddles + (place - target.data)));
            else
              turned[k] =
                  k ? z * load_planar<R>(reinterpret_cast<const char*>(twiddles + k - 1)) : z;
          });
      if constexpr (To == form::transposed)
        unroll<results / width>([&](auto group) QVX_INLINE {
          // The last vector repeats results of the one before it when the factor doesn't fill it.
          constexpr int first = Factor < width ? 0 : std::min(group * width, Factor - width);
          planar<R> square[width];
          unroll<width>([&](auto k) QVX_INLINE { square[k] = turned[first + k]; });
          transpose(square);
          unroll<width>([&](auto k) QVX_INLINE {
            store_planar(out + (k * (results / width) + group) * sizeof(planar<R>), square[k]);
          });
        });
    }
    if constexpr (To == form::planar || To == form::transposed) twiddles += Factor - 1;
  }
}

template <form From, form To, class R>
stage_routine<R>* kernel_of(int factor) {
  static constexpr auto routines = []<int... I>(std::integer_sequence<int, I...>) {
    return std::array<stage_routine<R>*, sizeof...(I)>{&run_stage<I + 1, From, To, R>...};
  }
  (std::make_integer_sequence<int, largest_kernel>{});
  return routines[std::size_t(factor - 1)];
}

template <class R>
stage_routine<R>* stage_kernel(form from, form to, int factor) {
  if (from == form::planar)
    return to == form::planar        ? kernel_of<form::planar, form::planar, R>(factor)
           : to == form::interleaved ? kernel_of<form::planar, form::interleaved, R>(factor)
                                     : kernel_of<form::planar, form::rotated, R>(factor);
  return to == form::planar        ? kernel_of<form::interleaved, form::planar, R>(factor)
         : to == form::interleaved ? kernel_of<form::interleaved, form::interleaved, R>(factor)
                                   : kernel_of<form::interleaved, form::transposed, R>(factor);
}

}  // namespace qvx
