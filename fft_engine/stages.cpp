#include "fft_engine/stages.h"

#include <algorithm>

#include "dft/kernels/roots.h"

namespace qvx {
namespace {

constexpr std::int64_t vector_bytes = 32;
constexpr std::int64_t longest_columns = 8192;

// A stage for any odd factor. Values n and factor - n share their cosines, and their sines up to
// the sign.
template <class R>
void run_odd_stage(const places<R>& from, const places<R>& to, int factor, std::int64_t outer,
                   std::int64_t inner, const planar<R>* twiddles) {
  const int pairs = factor / 2;
  const planar<R>* roots = twiddles + outer * (factor - 1);
  planar<R> sum[largest_factor / 2], difference[largest_factor / 2];
  for (std::int64_t i = 0; i < outer; i++, twiddles += factor - 1)
    for (std::int64_t j = 0; j < inner; j++) {
      const char* in = from.data + i * from.outer + j * from.inner;
      char* out = to.data + i * to.outer + j * to.inner;
      const planar<R> first = load_planar<R>(in);
      planar<R> total = first;
      for (int n = 0; n < pairs; n++) {
        const planar<R> a = load_planar<R>(in + (n + 1) * from.leg);
        const planar<R> b = load_planar<R>(in + (factor - 1 - n) * from.leg);
        sum[n] = a + b;
        difference[n] = a - b;
        total = total + sum[n];
      }
      store_planar(out, total);
      for (int k = 1; k <= pairs; k++) {
        planar<R> even = first, odd{};
        for (int n = 0, m = k; n < pairs; n++, m += k) {
          m -= m >= factor ? factor : 0;
          even = {even.re + sum[n].re * roots[m].re, even.im + sum[n].im * roots[m].re};
          odd = {odd.re + difference[n].re * roots[m].im, odd.im + difference[n].im * roots[m].im};
        }
        odd = times_i(odd);
        store_planar(out + k * to.leg, (even + odd) * twiddles[k - 1]);
        store_planar(out + (factor - k) * to.leg, (even - odd) * twiddles[factor - k - 1]);
      }
    }
}

}  // namespace

template <class R>
bool fft_stages<R>::init(std::int64_t length) {
  constexpr int width = lanes<R>;
  // When rows lie whole pages apart, more than 8 of them don't fit the first cache together.
  const bool pages = length % (65536 / sizeof(complex<R>)) == 0;
  const fft_factors factors = choose_factors(length, pages ? 8 : largest_kernel, width);
  length_ = length;
  count_ = factors.count;
  if (count_ == 0) return true;

  long_ = length > longest_columns;
  std::int64_t size = 0, rest = length;
  for (int i = 0; i < count_; i++) {
    rest /= factors.list[i];
    stage_[i] = {factors.list[i], rest, nullptr};
    if (i > 0 || !long_) size += rest * (stage_[i].factor - 1);
    if (stage_[i].factor > largest_kernel) size += stage_[i].factor;
  }
  twiddles_ = fft_table<planar<R>>(std::max<std::int64_t>(size, 1));
  if (!twiddles_) return false;
  planar<R>* next = twiddles_.get();
  for (stage* s = stage_ + long_; s != stage_ + count_; s++) {
    s->twiddles = next;
    for (std::int64_t i = 0; i < s->rest; i++)
      for (int k = 1; k < s->factor; k++)
        *next++ = broadcast(complex<R>(root(i * k, s->rest * s->factor)));
    if (s->factor > largest_kernel)
      for (int k = 0; k < s->factor; k++) *next++ = broadcast(complex<R>(root(k, s->factor)));
  }

  // The first stage of a single transform has a twiddle for each lane. A last vector that the
  // columns don't fill overlaps the one before it.
  const auto [factor, columns, unused] = stage_[0];
  if (factor < width || columns < width) return true;
  lane_twiddles_ = fft_table<planar<R>>((columns + width - 1) / width * (factor - 1));
  if (!lane_twiddles_) return false;
  next = lane_twiddles_.get();
  for (std::int64_t i = 0; i < columns; i += width)
    for (int k = 1; k < factor; k++, next++)
      for (int lane = 0; lane < width; lane++) {
        const complex<R> w(root((std::min(i, columns - width) + lane) * k, length));
        next->re[lane] = w.re;
        next->im[lane] = w.im;
      }
  return true;
}

// Vectors of columns at a time: their work should stay in the first cache.
template <class R>
std::int64_t fft_stages<R>::block(std::int64_t length) const {
  return std::clamp<std::int64_t>(512 / length, 1, 8);
}

template <class R>
std::int64_t fft_stages<R>::work_size() const {
  const std::int64_t columns = 2 * length_ * std::max<std::int64_t>(block(length_), 2);
  if (!does_single()) return columns;
  const auto& [factor, rest, unused] = stage_[0];
  const std::int64_t vectors = (factor + lanes<R> - 1) / lanes<R>;
  return std::max(long_ ? 0 : columns, rest * (vectors + 2 * block(rest)));
}

template <class R>
void fft_stages<R>::run(const stage* first, matrix from, matrix to, std::int64_t width,
                        const ends<R>& ends, planar<R>* work) const {
  const stage* last = stage_ + count_ - 1;
  char* spare = reinterpret_cast<char*>(work + first->factor * first->rest * width);
  char* next = reinterpret_cast<char*>(work);
  std::int64_t done = 1;  // the product of the factors taken out
  for (const stage* s = first; s != last; s++) {
    const std::int64_t row = done * width * vector_bytes;
    const places<R> in{from.data, from.row, vector_bytes, s->rest * from.row, {}, ends.sign};
    const places<R> out{next, s->factor * row, vector_bytes, row};
    if (s->factor > largest_kernel)
      run_odd_stage(in, out, s->factor, s->rest, done * width, s->twiddles);
    else
      stage_kernel<R>(from.layout, form::planar, s->factor)(in, out, s->rest, done * width,
                                                            s->twiddles);
    done *= s->factor;
    from = {next, done * width * vector_bytes, form::planar};
    std::swap(next, spare);
  }
  // The last results go to rows that may lie apart.
  const std::int64_t row = width * vector_bytes;
  const places<R> in{from.data, row, vector_bytes, from.row, {}, ends.sign};
  const places<R> out{to.data, to.row, vector_bytes, done * to.row, ends.re, ends.im};
  stage_kernel<R>(from.layout, form::interleaved, last->factor)(in, out, done, width, nullptr);
}

template <class R>
void fft_stages<R>::columns(const complex<R>* from, std::int64_t from_row, complex<R>* to,
                            std::int64_t to_row, std::int64_t count, const ends<R>& ends,
                            planar<R>* work) const {
  const std::int64_t width = std::max<std::int64_t>(block(length_), 2);
  const std::int64_t value = sizeof(complex<R>);
  char* in = const_cast<char*>(reinterpret_cast<const char*>(from));
  char* out = reinterpret_cast<char*>(to);
  for (std::int64_t i = 0; i < count; i += width)
    run(stage_, {in + i * vector_bytes, from_row * value, form::interleaved},
        {out + i * vector_bytes, to_row * value, form::interleaved}, std::min(width, count - i),
        ends, work);
}

template <class R>
void fft_stages<R>::single(const complex<R>* from, complex<R>* to, const ends<R>& ends,
                           planar<R>* work) const {
  constexpr int width = lanes<R>;
  const std::int64_t value = sizeof(complex<R>);
  const auto& [factor, rest, unused] = stage_[0];
  const std::int64_t vectors = (factor + width - 1) / width;
  char* in = const_cast<char*>(reinterpret_cast<const char*>(from));
  char* turned = reinterpret_cast<char*>(work);
  const auto kernel = stage_kernel<R>(form::interleaved, form::transposed, factor);
  const auto turn = [&](std::int64_t column, std::int64_t groups, const planar<R>* twiddles) {
    const places<R> source{in + column * value, vector_bytes, 0, rest * value, {}, ends.sign};
    const places<R> target{turned + column * vectors * vector_bytes, width * vectors * vector_bytes,
                           0, 0};
    kernel(source, target, groups, 1, twiddles);
  };
  const std::int64_t groups = rest / width;
  turn(0, groups, lane_twiddles_.get());
  if (rest % width) turn(rest - width, 1, lane_twiddles_.get() + groups * (factor - 1));

  const auto transform = [&](std::int64_t vector, std::int64_t column, std::int64_t count) {
    run(stage_ + 1, {turned + vector * vector_bytes, vectors * vector_bytes, form::planar},
        {reinterpret_cast<char*>(to + column), factor * value, form::interleaved}, count, ends,
        work + rest * vectors);
  };
  // The last vector repeats columns of the one before it when the factor doesn't fill it.
  const std::int64_t full = factor / width, most = block(rest);
  for (std::int64_t i = 0; i < full; i += most) transform(i, i * width, std::min(most, full - i));
  if (vectors > full) transform(full, factor - width, 1);
}

template class fft_stages<float>;
template class fft_stages<double>;

}  // namespace qvx
