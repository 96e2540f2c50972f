// Products of a real matrix with a complex vector. The real and the imaginary parts are two right
// sides that share the look at the matrix.
#pragma once

#include "blas/level2/general.h"

namespace qvx::level2 {

// The real and the imaginary parts of `Count` elements, for as many rows of a real matrix.
template <int Count, class R, class Source>
QVX_INLINE inline multiplicand<complex<R>> load_parts(Source x, i64 i) {
  constexpr int W = width<complex<R>>;
  const pack<R> first = x.template load<std::min(Count, W)>(i);
  pack<R> second = {};
  if constexpr (Count > W) second = x.template load<W>(i + W);
  return {even_places(first, second), odd_places(first, second)};
}

template <int N, class R, class Target>
QVX_INLINE inline void add_real_columns(const columns<N, contiguous<const R>>& a,
                                        const complex<R> (&t)[N], Target y) {
  constexpr int W = width<complex<R>>;
  split_factor<complex<R>> factors[N];
  unroll<N>([&](auto c) QVX_INLINE { factors[c] = t[c]; });
  for_rows<1>(a, 0, a.rows, [&]<int, int Count>(i64 i) QVX_INLINE {
    combination<complex<R>> sum;
#pragma GCC unroll 4
    for (int c = 0; c < N; c++) {
      const auto value = a.column[c].template load<Count>(i);
      if (c == 0)
        sum.begin(pack<R>{}, value, factors[c]);
      else
        sum.add(value, factors[c]);
    }
    const auto add = [&]<int Elements>(i64 row, pack<R> terms) {
      y.template store<Elements>(row, y.template load<Elements>(row) + terms);
    };
    add.template operator()<std::min(Count, W)>(i, interleave_low<sizeof(R)>(sum.by_re, sum.by_im));
    if constexpr (Count > W)
      add.template operator()<W>(i + W, interleave_high<sizeof(R)>(sum.by_re, sum.by_im));
  });
}

template <int N, class R, class Source>
QVX_INLINE inline void dot_real_columns(const columns<N, contiguous<const R>>& a, Source x,
                                        complex<R> (&s)[N]) {
  dot_sum<complex<R>> sums[N] = {};
  sum_in_blocks(a.rows, sums, [&](i64 begin, i64 end) QVX_INLINE {
    for_rows<1>(a, begin, end, [&]<int, int Count>(i64 i) QVX_INLINE {
      const auto parts = load_parts<Count, R>(x, i);
#pragma GCC unroll 4
      for (int c = 0; c < N; c++) sums[c].add(a.column[c].template load<Count>(i), parts);
    });
  });
  for (int c = 0; c < N; c++) {
    dot_sum<R> both[2] = {{sums[c].sum}, {sums[c].swapped}};
    R parts[2];
    finish(both, false, parts);
    s[c] = {parts[0], parts[1]};
  }
}

template <class R>
void real_gemv(const char* trans, const i64* m, const i64* n, const complex<R>* alpha, const R* a,
               const i64* lda, const complex<R>* x, const i64* incx, const complex<R>* beta,
               complex<R>* y, const i64* incy) {
  using T = complex<R>;
  if (*m == 0 || *n == 0) return;
  const bool transposed = !is_letter(trans, 'N');
  const auto from = vector_of(x, transposed ? *m : *n, *incx);
  const auto to = vector_of(y, transposed ? *n : *m, *incy);
  scale(transposed ? *n : *m, *beta, to);
  const scalar<T> by(*alpha);
  if (by == T(0)) return;
  const full<const R> matrix{a, *lda, *m, *n};
  if (transposed)
    with_vectors(
        [&](auto x) QVX_INLINE {
          for_columns<4>(0, *n, [&]<int N>(i64 j) QVX_INLINE {
            T s[N];
            dot_real_columns(group<N>(matrix, j, 0, *m), x, s);
            for (int c = 0; c < N; c++) to[j + c] += by * s[c];
          });
        },
        from);
  else
    with_vectors(
        [&](auto y) QVX_INLINE {
          for_columns<4>(0, *n, [&]<int N>(i64 j) QVX_INLINE {
            T t[N];
            for (int c = 0; c < N; c++) t[c] = by * from[j + c];
            add_real_columns(group<N>(matrix, j, 0, *m), t, y);
          });
        },
        to);
}

}  // namespace qvx::level2
