#include "fft_engine/columns.h"

#include <utility>

#include "common/roots.h"

namespace qvx::fft {
namespace {

// A stage for any odd factor. Values n and factor - n share their cosines, and their sines up to
// the sign.
template <class R>
void run_odd_stage(const places<R>& from, const places<R>& to, int factor, i64 outer, i64 inner,
                   const planar<R>* twiddles) {
  const int pairs = factor / 2;
  const planar<R>* roots = twiddles + outer * (factor - 1);
  planar<R> sum[largest_factor / 2], difference[largest_factor / 2];
  for (i64 i = 0; i < outer; i++, twiddles += factor - 1)
    for (i64 j = 0; j < inner; j++) {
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
bool column_transform<R>::init(i64 length, int most) {
  const factor_list factors = choose_factors(length, most);
  length_ = length;
  count_ = factors.count;
  if (count_ == 0) return true;
  i64 size = 1, rest = length;
  for (int i = 0; i < count_; i++) {
    const int factor = factors.list[i];
    rest /= factor;
    stage_[i] = {factor, rest, nullptr};
    size += rest * (factor - 1) + factor;
  }
  twiddles_ = table<planar<R>>(size);
  if (!twiddles_) return false;
  planar<R>* next = twiddles_.get();
  for (stage* s = stage_; s != stage_ + count_; s++) {
    s->twiddles = next;
    const roots_of_unity root(s->rest * s->factor);
    for (i64 i = 0; i < s->rest; i++)
      for (int k = 1; k < s->factor; k++) *next++ = broadcast(complex<R>(root(i * k)));
    if (s->factor > largest_column_factor)
      for (int k = 0; k < s->factor; k++) *next++ = broadcast(complex<R>(root(k * s->rest)));
  }
  return true;
}

template <class R>
void column_transform<R>::run(matrix from, matrix to, i64 vectors, const ends<R>& ends,
                              planar<R>* work) const {
  char* next = reinterpret_cast<char*>(work);
  char* spare = reinterpret_cast<char*>(work + length_ * vectors + stagger);
  i64 done = 1;  // the product of the factors taken out
  const stage* last = stage_ + count_ - 1;
  for (const stage* s = stage_; s != last; s++) {
    const i64 row = done * vectors * vector_bytes, leg = s->rest * from.row;
    const places<R> in{from.data, from.row, vector_bytes, leg, from.in_memory, {}, ends.sign};
    const places<R> out{next, s->factor * row, vector_bytes, row};
    if (s->factor > largest_column_factor)
      run_odd_stage(in, out, s->factor, s->rest, done * vectors, s->twiddles);
    else
      column_stage_of<R>(from.layout, form::planar, s->factor)(in, out, s->rest, done * vectors,
                                                               s->twiddles);
    done *= s->factor;
    from = {next, done * vectors * vector_bytes, form::planar};
    std::swap(next, spare);
  }
  // The last results go to rows that may lie apart.
  const i64 row = vectors * vector_bytes;
  const places<R> in{from.data, row, vector_bytes, from.row, from.in_memory, {}, ends.sign};
  const places<R> out{to.data, to.row, vector_bytes, done * to.row, to.in_memory, ends.re, ends.im};
  column_stage_of<R>(from.layout, to.layout, last->factor)(in, out, done, vectors, nullptr);
}

template class column_transform<float>;
template class column_transform<double>;

}  // namespace qvx::fft
