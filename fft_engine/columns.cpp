#include "fft_engine/columns.h"

#include <utility>

#include "dft/kernels/small_dft.h"

namespace qvx {
namespace {

constexpr int factors[] = {4, 2, 3, 5, 7, 11, 13};

template <int Factor, class R>
void run_stage(const planar<R>* in, planar<R>* out, std::int64_t rest, std::int64_t width,
               const planar<R>* twiddle) {
  for (std::int64_t p = 0; p < rest; p++, twiddle += Factor - 1)
    for (std::int64_t q = 0; q < width; q++)
      small_dft<Factor>([&](auto n) { return in[q + width * (p + rest * n)]; },
                        [&](auto k, planar<R> z) {
                          if constexpr (k > 0) z = z * twiddle[k - 1];
                          out[q + width * (Factor * p + k)] = z;
                        });
}

// Any odd factor: values n and factor - n share their cosines, and their sines up to the sign.
template <class R>
void run_odd_stage(const planar<R>* in, planar<R>* out, int factor, std::int64_t rest,
                   std::int64_t width, const planar<R>* twiddle) {
  const int pairs = factor / 2;
  const planar<R>* roots = twiddle + rest * (factor - 1);
  planar<R> sum[fft_columns<R>::largest_factor / 2], difference[fft_columns<R>::largest_factor / 2];
  for (std::int64_t p = 0; p < rest; p++, twiddle += factor - 1)
    for (std::int64_t q = 0; q < width; q++) {
      const planar<R> first = in[q + width * p];
      planar<R> total = first;
      for (int j = 0; j < pairs; j++) {
        const planar<R> a = in[q + width * (p + rest * (j + 1))];
        const planar<R> b = in[q + width * (p + rest * (factor - 1 - j))];
        sum[j] = a + b;
        difference[j] = a - b;
        total = total + sum[j];
      }
      planar<R>* results = out + q + width * factor * p;
      results[0] = total;
      for (int k = 1; k <= pairs; k++) {
        planar<R> even = first, odd{};
        for (int j = 0, m = k; j < pairs; j++, m += k) {
          m -= m >= factor ? factor : 0;
          even = even + planar<R>{sum[j].re * roots[m].re, sum[j].im * roots[m].re};
          odd = odd + planar<R>{difference[j].re * roots[m].im, difference[j].im * roots[m].im};
        }
        odd = times_i(odd);
        results[width * k] = (even + odd) * twiddle[k - 1];
        results[width * (factor - k)] = (even - odd) * twiddle[factor - k - 1];
      }
    }
}

template <class R>
planar<R> broadcast(cdouble z) {
  return {vector<R>{} + R(z.re), vector<R>{} + R(z.im)};
}

// The next factor to take out of a length; 0 when it has only large ones.
int next_factor(std::int64_t length, int largest) {
  for (int factor : factors)
    if (length % factor == 0) return factor;
  for (int factor = 17; factor <= largest; factor += 2)
    if (length % factor == 0) return factor;
  return 0;
}

}  // namespace

template <class R>
bool fft_columns<R>::serves(std::int64_t length) {
  while (length > 1) {
    const int factor = next_factor(length, largest_factor);
    if (!factor) return false;
    length /= factor;
  }
  return true;
}

template <class R>
bool fft_columns<R>::init(std::int64_t length) {
  length_ = length;
  std::int64_t size = 1;
  for (std::int64_t rest = length; rest > 1; stages_++) {
    const int factor = next_factor(rest, largest_factor);
    rest /= factor;
    stage_[stages_] = {factor, rest, nullptr};
    size += rest * (factor - 1) + factor;
  }
  twiddles_ = fft_table<planar<R>>(size);
  if (!twiddles_) return false;
  planar<R>* next = twiddles_.get();
  for (int i = 0; i < stages_; i++) {
    stage& s = stage_[i];
    s.twiddles = next;
    for (std::int64_t p = 0; p < s.rest; p++)
      for (int k = 1; k < s.factor; k++) *next++ = broadcast<R>(root(k * p, s.rest * s.factor));
    for (int k = 0; k < s.factor; k++) *next++ = broadcast<R>(root(k, s.factor));
  }
  return true;
}

template <class R>
planar<R>* fft_columns<R>::run(planar<R>* data, planar<R>* spare, std::int64_t width) const {
  for (int i = 0; i < stages_; i++) {
    const auto& [factor, rest, twiddles] = stage_[i];
    switch (factor) {
      case 2:
        run_stage<2>(data, spare, rest, width, twiddles);
        break;
      case 3:
        run_stage<3>(data, spare, rest, width, twiddles);
        break;
      case 4:
        run_stage<4>(data, spare, rest, width, twiddles);
        break;
      case 5:
        run_stage<5>(data, spare, rest, width, twiddles);
        break;
      case 7:
        run_stage<7>(data, spare, rest, width, twiddles);
        break;
      case 11:
        run_stage<11>(data, spare, rest, width, twiddles);
        break;
      case 13:
        run_stage<13>(data, spare, rest, width, twiddles);
        break;
      default:
        run_odd_stage(data, spare, factor, rest, width, twiddles);
    }
    std::swap(data, spare);
    width *= factor;
  }
  return data;
}

template class fft_columns<float>;
template class fft_columns<double>;

}  // namespace qvx
