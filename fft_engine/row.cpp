#include "fft_engine/row.h"

#include <algorithm>

#include "dft/kernels/roots.h"

namespace qvx {
namespace {

// Longer rows, and their work memory, don't fit the first cache.
constexpr std::int64_t longest_in_stages = 4095;

}  // namespace

template <class R>
bool fft_row<R>::init(std::int64_t length) {
  constexpr int pack_size = width<complex<R>>;
  length_ = length;
  fft_factors factors;
  if (length <= longest_in_stages) factors = choose_factors(length, largest_row_factor);
  int* const end = factors.list + factors.count;
  const bool in_stages = factors.count > 1 && std::all_of(factors.list, end, has_stage);
  // Fastest with the smallest factor first, unless there is one that the registers can't hold.
  if (in_stages && factors.list[0] <= 16) std::reverse(factors.list, end);
  if (!in_stages) {
    // When rows lie whole pages apart, more than 8 of them don't fit the first cache together.
    const int most =
        length % (65536 / std::int64_t(sizeof(complex<R>))) ? largest_column_factor : 8;
    factors = {1, {first_factor(length, most, width<R>)}};
    const std::int64_t rest = factors.list[0] ? length / factors.list[0] : 0;
    if (rest < pack_size) return true;
    block_ = std::clamp<std::int64_t>(512 / rest, 1, fft_columns<R>::most_vectors);
    if (!columns_.init(rest, most)) return false;
    if (!columns_) return true;
  }

  std::int64_t size = 0, rest = length;
  for (int i = 0; i < factors.count; i++) {
    rest /= factors.list[i];
    size += (rest + pack_size) * (factors.list[i] - 1);
  }
  twiddles_ = fft_table<factor<complex<R>>>(size);
  if (!twiddles_) return false;

  auto* next = twiddles_.get();
  rest = length;
  for (count_ = 0; count_ < factors.count; count_++) {
    const int f = factors.list[count_];
    const std::int64_t before = rest;
    rest /= f;
    const auto place = count_ == 0 ? stage_place::first
                       : rest == 1 ? stage_place::last
                                   : stage_place::middle;
    stage_[count_] = {
        f, rest, next, {row_stage_of<R>(place, f, false), row_stage_of<R>(place, f, true)}};
    // The packs of the first stage are of different transforms.
    const int step = place == stage_place::first ? pack_size : 1;
    for (std::int64_t i = 0; i < rest; i += step)
      for (int k = 1; k < f; k++, next++)
        for (int lane = 0; lane < pack_size; lane++) {
          const std::int64_t at = step == 1 ? i : std::min(i, rest - step) + lane;
          const factor<complex<R>> w(complex<R>(root(at * k, before)));
          for (int part = 2 * lane; part < 2 * lane + 2; part++) {
            next->straight[part] = w.straight[part];
            next->crossed[part] = w.crossed[part];
          }
        }
  }
  return true;
}

template <class R>
std::int64_t fft_row<R>::work_size() const {
  if (in_columns()) return length_ + width<R> * columns_.work_size(block_) + 8;
  return count_ > 2 ? 2 * length_ : length_;
}

template <class R>
void fft_row<R>::run(const complex<R>* from, complex<R>* to, bool backward, R scale,
                     complex<R>* work) const {
  // Results of the stages before the last alternate between two arrays and end in the work memory.
  complex<R>* const other = from == to ? work + length_ : to;
  std::int64_t done = 1;
  for (int i = 0; i < count_; i++) {
    const stage& s = stage_[i];
    complex<R>* const next = in_columns()       ? work
                             : i + 1 == count_  ? to
                             : (count_ - i) % 2 ? other
                                                : work;
    s.run[backward](from, next, done, s.rest, s.twiddles, scale);
    done *= s.factor;
    from = next;
  }
  if (in_columns()) run_columns(to, backward, scale, work);
}

template <class R>
void fft_row<R>::run_columns(complex<R>* to, bool backward, R scale, complex<R>* work) const {
  const int count = stage_[0].factor;
  const ends<R> ends(backward, scale);
  const std::int64_t row = count * sizeof(complex<R>);
  auto* const rest = reinterpret_cast<planar<R>*>(work + (length_ + 7) / 8 * 8);
  const auto transform = [&](int column, std::int64_t vectors) {
    columns_.run({reinterpret_cast<char*>(work + column), row, form::interleaved},
                 {reinterpret_cast<char*>(to + column), row, form::interleaved}, vectors, ends,
                 rest);
  };
  const std::int64_t full = count / width<R>;
  for (std::int64_t i = 0; i < full; i += block_)
    transform(int(i) * width<R>, std::min(block_, full - i));
  // A last vector that isn't full overlaps the one before it.
  if (count % width<R>) transform(count - width<R>, 1);
}

template class fft_row<float>;
template class fft_row<double>;

}  // namespace qvx
