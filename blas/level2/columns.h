// The loops behind all matrix-vector kernels. They go down the rows of N columns at once:
//   add_columns       y(i) += a(i, 0) * t(0) + ... + a(i, N-1) * t(N-1)
//   dot_columns       s(c) += sum over i of a(i, c) * x(i)
//   add_dot_columns   both, with one look at the matrix
//   update_columns    a(i, c) += x(i, 0) * t(c, 0) + ... for M vectors x
//
// An element of y gets its terms in the order of the columns, and a sum has one accumulator for
// each place in a pack, whatever N, the strides and the addresses are. So results don't depend on
// how a matrix is cut into groups of columns, unless it is a band.
#pragma once

#include <algorithm>
#include <utility>

#include "blas/level2/vectors.h"

namespace qvx::level2 {

// N columns of a matrix, each from the first row of interest.
template <int N, class Column>
struct columns {
  Column column[N];
  i64 rows = 0;  // of a matrix
  i64 next = 0;  // elements from here to what is asked for ahead, 0 for nothing
};

// Asks for the lines that lie `next` elements from those of a row.
template <int N, class T>
QVX_INLINE inline void fetch_next(const columns<N, contiguous<T>>& a, i64 row) {
  unroll<N>([&](auto c) QVX_INLINE {
    const auto address = std::uintptr_t(a.column[c].start + row) + a.next * sizeof(T);
    _mm_prefetch(reinterpret_cast<const char*>(address), _MM_HINT_T0);
  });
}

// Calls step<packs, elements in a pack>(row) for the rows from `first` on, `end` excluded: `Packs`
// full packs at a time, then single ones, then parts of one.
//
// In several columns at once the processor sees too late by itself what comes next. Asking for it
// makes matrices that come from memory up to twice as fast.
template <int Packs, int N, class T, class Step>
QVX_INLINE inline void for_rows(const columns<N, contiguous<T>>& a, i64 first, i64 end,
                                Step&& step) {
  constexpr int W = width<T>, line = 4 * W;
  i64 i = first;
  if constexpr (N >= 2)
    if (a.next != 0 && end - first >= 2 * line)
      while (i <= end - line) {
        fetch_next(a, i);
        i64 line_end = i + line;
        // Four single packs written out would want more registers than there are.
        if constexpr (Packs == 1) asm volatile("" : "+r"(line_end));
        do step.template operator()<Packs, W>(i);
        while ((i += Packs * W) < line_end);
      }
  if constexpr (Packs > 1)
    for (; i <= end - Packs * W; i += Packs * W) step.template operator()<Packs, W>(i);
  for (; i <= end - W; i += W) step.template operator()<1, W>(i);
  if constexpr (W == 4)
    if (i <= end - 2) {
      step.template operator()<1, 2>(i);
      i += 2;
    }
  if constexpr (W > 1)
    if (i < end) step.template operator()<1, 1>(i);
}

// The running value of y + a0 * t0 + a1 * t1 + ... A complex product costs no shuffle on the way:
// the products with the real and with the imaginary part of t are summed apart and joined once.
template <class T>
struct combination {
  pack<T> sum;
  QVX_INLINE void begin(pack<T> y, pack<T> a, const split_factor<T>& t) { sum = y + a * t.value; }
  QVX_INLINE void add(pack<T> a, const split_factor<T>& t) { sum += a * t.value; }
  QVX_INLINE pack<T> end(pack<T>) const { return sum; }
  QVX_INLINE void fence() { asm volatile("" : "+x"(sum)); }
};
template <class R>
struct combination<complex<R>> {
  pack<R> by_re, by_im;
  QVX_INLINE void begin(pack<R>, pack<R> a, const split_factor<complex<R>>& t) {
    by_re = a * t.re;
    by_im = a * t.im;
  }
  QVX_INLINE void add(pack<R> a, const split_factor<complex<R>>& t) {
    by_re += a * t.re;
    by_im += a * t.im;
  }
  QVX_INLINE pack<R> end(pack<R> y) const { return y + subtract_add<R>(by_re, exchanged(by_im)); }
  QVX_INLINE void fence() { asm volatile("" : "+x"(by_re), "+x"(by_im)); }
};

// The other factor of a dot product, and its running sums.
template <class T>
struct multiplicand {
  pack<T> value;
  multiplicand() = default;
  explicit multiplicand(pack<T> x) : value(x) {}
  friend pack<T> operator*(const multiplicand& x, const factor<T>& t) {
    return x.value * t.straight;
  }
};
template <class R>
struct multiplicand<complex<R>> {
  pack<R> value, swapped;
  multiplicand() = default;
  explicit multiplicand(pack<R> x) : value(x), swapped(exchanged(x)) {}
  multiplicand(pack<R> first, pack<R> second) : value(first), swapped(second) {}
  friend pack<R> operator*(const multiplicand& x, const factor<complex<R>>& t) {
    return x.value * t.straight + x.swapped * t.crossed;
  }
};

template <class T>
struct dot_sum {
  pack<T> sum;
  void add(pack<T> a, const multiplicand<T>& x) { sum += a * x.value; }
  void add(const dot_sum& other) { sum += other.sum; }
};
template <class R>
struct dot_sum<complex<R>> {
  pack<R> sum, swapped;  // of (a.re x.re, a.im x.im) and (a.re x.im, a.im x.re)
  void add(pack<R> a, const multiplicand<complex<R>>& x) {
    sum += a * x.value;
    swapped += a * x.swapped;
  }
  void add(const dot_sum& other) {
    sum += other.sum;
    swapped += other.swapped;
  }
};

// Sums over all rows, from add_rows(first, end), which adds to them. Tall columns are taken in
// blocks, for in one piece their sums would lose digits.
template <int N, class T, class AddRows>
QVX_INLINE inline void sum_in_blocks(i64 rows, dot_sum<T> (&sums)[N], AddRows&& add_rows) {
  constexpr i64 most = 1000;
  dot_sum<T> earlier[N];
  for (i64 first = 0;; first += most) {
    add_rows(first, std::min(first + most, rows));
    if (rows <= most) [[likely]]
      return;
    if (first > 0)
      for (int c = 0; c < N; c++) sums[c].add(earlier[c]);
    if (first + most >= rows) return;
    for (int c = 0; c < N; c++) earlier[c] = std::exchange(sums[c], dot_sum<T>{});
    asm volatile("" : "+m"(earlier));  // out of the registers that the rows need
  }
}

// Adds up the places of the packs. `conjugate` gives the sums of conj(a) * x.
template <int N, class T>
inline void finish(const dot_sum<T> (&sums)[N], bool, T* s) {
  constexpr int W = width<T>;
  unroll<(N + W - 1) / W>([&](auto p) QVX_INLINE {
    constexpr int c = p * W;
    const auto sum = [&](int k) { return sums[(c + k) % N].sum; };
    store<std::min(W, N - c)>(s + c, across<T>(sum(0), sum(1), sum(2), sum(3)));
  });
}

template <int N, class R>
inline void finish(const dot_sum<complex<R>> (&sums)[N], bool conjugate, complex<R>* s) {
  unroll<N>([&](auto c) QVX_INLINE {
    auto a = sums[c].sum, b = sums[c].swapped;
    if constexpr (sizeof(R) == 4) a = b = interleave_low<4>(a, b) + interleave_high<4>(a, b);
    const auto of_re = interleave_low<8>(a, b), of_im = interleave_high<8>(a, b);
    store<1>(s + c, subtract_add<R>(of_re, conjugate ? -of_im : of_im));
  });
}

template <int N, class T, class Target>
QVX_INLINE inline void add_columns(const columns<N, contiguous<const T>>& a, const T (&t)[N],
                                   Target y) {
  split_factor<T> factors[N];
  unroll<N>([&](auto c) QVX_INLINE { factors[c] = t[c]; });
  // Several packs take turns, so that an addition needn't wait for the one before. The fences keep
  // the compiler from finishing one pack after the other.
  for_rows<is_complex<T> ? 2 : 4>(a, 0, a.rows, [&]<int Packs, int Count>(i64 i) QVX_INLINE {
    combination<T> sums[Packs];
    unroll<N>([&](auto c) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE {
        const auto value = a.column[c].template load<Count>(i + p * Count);
        if constexpr (c == 0)
          sums[p].begin(y.template load<Count>(i + p * Count), value, factors[c]);
        else
          sums[p].add(value, factors[c]);
      });
      unroll<Packs>([&](auto p) QVX_INLINE { sums[p].fence(); });
    });
    unroll<Packs>([&](auto p) QVX_INLINE {
      const i64 row = i + p * Count;
      y.template store<Count>(row, sums[p].end(y.template load<Count>(row)));
    });
  });
}

template <int N, class T, class Source>
QVX_INLINE inline void dot_columns(const columns<N, contiguous<const T>>& a, Source x,
                                   dot_sum<T> (&sums)[N]) {
  sum_in_blocks(a.rows, sums, [&](i64 begin, i64 end) QVX_INLINE {
    const auto add_rows = [&]<int Packs, int Count>(i64 first) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE {
        const i64 i = first + p * Count;
        const multiplicand<T> value(x.template load<Count>(i));
        unroll<N>([&](auto c)
                      QVX_INLINE { sums[c].add(a.column[c].template load<Count>(i), value); });
      });
    };
    // Eight long columns from memory take up to a third less time one pack at a time.
    if constexpr (N == 8)
      if (a.next != 0 && end - begin > 100) return for_rows<1>(a, begin, end, add_rows);
    // Otherwise that would be a loop so short that its speed depends on its place in the code.
    for_rows<is_complex<T> ? 1 : 2>(a, begin, end, add_rows);
  });
}

template <int N, class T, class Source, class Target>
QVX_INLINE inline void add_dot_columns(const columns<N, contiguous<const T>>& a, const T (&t)[N],
                                       Target y, Source x, dot_sum<T> (&sums)[N]) {
  split_factor<T> factors[N];
  unroll<N>([&](auto c) QVX_INLINE { factors[c] = t[c]; });
  sum_in_blocks(a.rows, sums, [&](i64 begin, i64 end) QVX_INLINE {
    for_rows<1>(a, begin, end, [&]<int, int Count>(i64 i) QVX_INLINE {
      const multiplicand<T> other(x.template load<Count>(i));
      combination<T> sum;
      unroll<N>([&](auto c) QVX_INLINE {
        const auto value = a.column[c].template load<Count>(i);
        if constexpr (c == 0)
          sum.begin(y.template load<Count>(i), value, factors[c]);
        else
          sum.add(value, factors[c]);
        sums[c].add(value, other);
      });
      y.template store<Count>(i, sum.end(y.template load<Count>(i)));
    });
  });
}

// One pack of a column.
template <int Count, bool Aligned = false, int M, class T>
QVX_INLINE inline void update(T* a, const multiplicand<T> (&x)[M], const factor<T> (&t)[M]) {
  pack<T> sum = load<Count, Aligned>(a);
  unroll<M>([&](auto v) QVX_INLINE { sum += x[v] * t[v]; });
  store<Count>(a, sum);
}

template <int N, int M, class T, class Vector>
QVX_INLINE inline void update_columns(const columns<N, contiguous<T>>& a,
                                      const columns<M, Vector>& x, const factor<T> (&t)[N][M]) {
  const auto update_rows = [&]<bool Aligned>() QVX_INLINE {
    constexpr int together = std::max(is_complex<T> || M > 1 ? 1 : 2, 4 / N);
    for_rows<together>(a, 0, a.rows, [&]<int Packs, int Count>(i64 first) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE {
        const i64 i = first + p * Count;
        multiplicand<T> values[M];
        unroll<M>([&](auto v) QVX_INLINE {
          values[v] = multiplicand<T>(x.column[v].template load<Count>(i));
        });
        unroll<N>([&](auto c)
                      QVX_INLINE { update<Count, Aligned>(a.column[c].start + i, values, t[c]); });
      });
    });
  };
  // It makes groups of complex columns a tenth faster.
  if constexpr (is_complex<T>)
    if (std::all_of(a.column, a.column + N, [](auto c) { return is_aligned(c.start); }))
      return update_rows.template operator()<true>();
  update_rows.template operator()<false>();
}

}  // namespace qvx::level2
