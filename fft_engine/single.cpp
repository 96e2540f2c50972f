#include "fft_engine/single.h"

#include <algorithm>

#include "dft/kernels/roots.h"

namespace qvx {

template <class R>
bool fft_single<R>::init(std::int64_t length) {
  constexpr int width = qvx::width<R>;
  // When rows lie whole pages apart, more than 8 of them don't fit the first cache together.
  const int most = length % (65536 / std::int64_t(sizeof(complex<R>))) ? largest_kernel : 8;
  factor_ = first_factor(length, most, width);
  const std::int64_t rest = factor_ ? length / factor_ : 0;
  if (rest < width) return true;
  vectors_ = (factor_ + width - 1) / width;
  block_ = std::clamp<std::int64_t>(512 / rest, 1, fft_columns<R>::most_vectors);
  if (!columns_.init(rest, most)) return false;
  if (!columns_) return true;

  // A last vector that the values don't fill overlaps the one before it.
  twiddles_ = fft_table<planar<R>>((rest + width - 1) / width * (factor_ - 1));
  if (!twiddles_) return false;
  planar<R>* next = twiddles_.get();
  for (std::int64_t i = 0; i < rest; i += width)
    for (int k = 1; k < factor_; k++, next++)
      for (int lane = 0; lane < width; lane++) {
        const complex<R> w(root((std::min(i, rest - width) + lane) * k, length));
        next->re[lane] = w.re;
        next->im[lane] = w.im;
      }
  return true;
}

template <class R>
void fft_single<R>::run(const complex<R>* from, complex<R>* to, const ends<R>& ends,
                        planar<R>* work) const {
  constexpr int width = qvx::width<R>;
  constexpr std::int64_t value = sizeof(complex<R>);
  const std::int64_t rest = columns_.length(), row = vectors_ * vector_bytes;
  const matrix turned{reinterpret_cast<char*>(work), row, form::planar};
  const auto turn = [&](std::int64_t first, std::int64_t count, const planar<R>* twiddles) {
    char* in = const_cast<char*>(reinterpret_cast<const char*>(from + first));
    const places<R> source{in, vector_bytes, 0, rest * value, {}, ends.sign};
    const places<R> target{turned.data + first * row, width * row, 0, 0};
    stage_kernel<R>(form::interleaved, form::transposed, factor_)(source, target, count, 1,
                                                                  twiddles);
  };
  const std::int64_t groups = rest / width;
  turn(0, groups, twiddles_.get());
  if (rest % width) turn(rest - width, 1, twiddles_.get() + groups * (factor_ - 1));

  const auto transform = [&](std::int64_t vector, std::int64_t column, std::int64_t count) {
    const matrix results{reinterpret_cast<char*>(to + column), factor_ * value, form::interleaved};
    columns_.run(turned.from_vector(vector), results, count, ends, work + rest * vectors_);
  };
  // The last vector repeats columns of the one before it when the factor doesn't fill it.
  const std::int64_t full = factor_ / width;
  for (std::int64_t i = 0; i < full; i += block_)
    transform(i, i * width, std::min(block_, full - i));
  if (vectors_ > full) transform(full, factor_ - width, 1);
}

template class fft_single<float>;
template class fft_single<double>;

}  // namespace qvx
