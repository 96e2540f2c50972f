#include "fft_engine/row.h"

#include <algorithm>

#include "common/roots.h"
#include "fft_engine/kernels/codelets.h"

namespace qvx::fft {
namespace {

// The factors of a row that can go stage by stage through the first cache.
template <class R>
factor_list factors_of_short(i64 length) {
  if (length >= 4096) return {};  // these, and their work memory, don't fit
  factor_list factors = choose_factors(length, largest_row_factor);
  int* const end = factors.list + factors.count;
  if (!std::all_of(factors.list, end, has_stage)) return {};
  // Fastest with the smallest factor first, unless there is one that the registers can't hold.
  if (factors.list[0] <= 16) std::reverse(factors.list, end);
  return factors.count > 1 ? factors : factor_list{};
}

// For registers of one number or, in single precision, two.
factor<cdouble> factor_of(cdouble w, cdouble) {
  return factor<cdouble>(w);
}
factor<cfloat> factor_of(cfloat w, cfloat next) {
  return {pack<float>{w.re, w.re, next.re, next.re}, pack<float>{-w.im, w.im, -next.im, next.im}};
}

}  // namespace

template <class R>
bool row_transform<R>::init(i64 length) {
  length_ = length;
  if (!two_steps_.init(length)) return false;
  if (two_steps_) return true;
  if (factor_list factors = factors_of_short<R>(length); factors.count > 0) {
    factors.count--;
    last_ = factors.list[factors.count];
    return init_stages(factors);
  }

  // When rows lie whole pages apart, more than 8 of them don't fit the first cache together.
  const int most = length % (65536 / i64(sizeof(complex<R>))) ? largest_column_factor : 8;
  const int first = choose_first_factor(length, most, width<R>);
  if (first == 0) return true;
  const i64 rest = length / first;
  if (!columns_.init(rest, most)) return false;
  if (!columns_) return true;
  // Whole cache lines of columns at a time. Their work should stay in the first cache; where it
  // fits none, it is better to have many.
  const i64 values = rest < 1 << 16 ? 1 << 9 : 1 << 21;
  block_ = std::min<i64>(std::max<i64>(values / rest, 2), first / width<R>);
  return init_stages({1, {first}});
}

template <class R>
bool row_transform<R>::init_stages(const factor_list& factors) {
  constexpr int pack_size = width<complex<R>>;
  i64 size = 0, rest = length_;
  for (int i = 0; i < factors.count; i++) {
    const int f = factors.list[i];
    rest /= f;
    stage_[i] = {
        f, rest, nullptr, {row_stage_of<R>(i == 0, f, false), row_stage_of<R>(i == 0, f, true)}};
    size += (i == 0 ? (rest + pack_size - 1) / pack_size : rest) * (f - 1);
  }
  twiddles_ = table<factor<complex<R>>>(size);
  if (!twiddles_) return false;
  count_ = factors.count;

  auto* next = twiddles_.get();
  for (stage* s = stage_; s != stage_ + count_; s++) {
    s->twiddles = next;
    // The packs of the first stage hold neighbouring transforms.
    const int step = s == stage_ ? pack_size : 1;
    const roots_of_unity root(s->rest * s->factor);
    for (i64 i = 0; i < s->rest; i += step) {
      const i64 first = std::min(i, s->rest - step);
      for (int k = 1; k < s->factor; k++) {
        const complex<R> w(root(first * k));
        *next++ = factor_of(w, step == 1 ? w : complex<R>(root((first + 1) * k)));
      }
    }
  }
  return true;
}

template <class R>
i64 row_transform<R>::work_size() const {
  if (two_steps_) return length_;
  if (in_columns()) return length_ + width<R> * columns_.work_size(block_) + 8;
  return count_ > 1 ? 2 * length_ : length_;
}

template <class R>
void row_transform<R>::run_stages(const complex<R>* from, complex<R>* to, bool forward, R scale,
                                  complex<R>* work) const {
  // Results of the stages alternate between two arrays and end in the work memory.
  complex<R>* const other = from == to ? work + length_ : to;
  i64 done = 1;
  for (int i = 0; i < count_; i++) {
    const stage& s = stage_[i];
    complex<R>* const next = (count_ - i) % 2 ? work : other;
    s.run[forward](from, next, done, s.rest, s.twiddles);
    done *= s.factor;
    from = next;
  }
  if (in_columns())
    run_columns(to, forward, scale, work);
  else
    codelet_of<R>(last_)(&from->re, 2 * done, 2, &to->re, 2 * done, 2, done, forward, scale);
}

template <class R>
void row_transform<R>::run_columns(complex<R>* to, bool forward, R scale, complex<R>* work) const {
  const int count = stage_[0].factor;
  const ends<R> ends(forward, scale);
  const i64 row = count * sizeof(complex<R>);
  auto* const rest = reinterpret_cast<planar<R>*>(work + (length_ + 7) / 8 * 8);
  const auto transform = [&](int column, i64 vectors) {
    columns_.run({reinterpret_cast<char*>(work + column), row, form::interleaved},
                 {reinterpret_cast<char*>(to + column), row, form::interleaved}, vectors, ends,
                 rest);
  };
  const i64 full = count / width<R>;
  for (i64 i = 0; i < full; i += block_) transform(int(i) * width<R>, std::min(block_, full - i));
  // A last vector that isn't full overlaps the one before it.
  if (count % width<R>) transform(count - width<R>, 1);
}

template class row_transform<float>;
template class row_transform<double>;

}  // namespace qvx::fft
