// Products with narrow bands, row by row. A row has so few elements that it is summed at once:
//   s(i) = s0(i) + sum over d of a(i, i + d) * x(i + d)
//
// The places of a pack are neighbouring rows, whose elements on one diagonal lie a column apart.
#pragma once

#include "blas/level2/storage.h"
#include "common/scalar.h"

namespace qvx::level2 {

// With more diagonals it pays to take whole columns, a few at a time.
template <class T>
bool is_narrow(const band<const T>& a, i64 most = 10) {
  return a.below + a.above <= most;
}

// The diagonals first..last of op(A), counted from the main one. Element (i, i + d) lies
// i * next_row + d * next_diagonal behind `main`.
template <class T>
struct diagonals {
  const T* main;
  i64 next_row, next_diagonal, first, last;
  bool conjugate;

  diagonals(const band<const T>& a, bool transposed, bool conjugate = false)
      : main(a.a + a.above),
        next_row(a.ld),
        next_diagonal(transposed ? 1 : a.ld - 1),
        first(transposed ? -a.above : -a.below),
        last(transposed ? a.below : a.above),
        conjugate(conjugate) {}

  // Those of a triangle beside its main one.
  diagonals without_main() const {
    diagonals result = *this;
    (first == 0 ? result.first : result.last) = first == 0 ? 1 : -1;
    return result;
  }
};

// Adds the rows i.. of op(A) * x to as many sums, `Count` in a pack. `columns` is the length of x.
template <int Count, int Packs, class T, class Source>
QVX_INLINE inline void add_rows(const diagonals<T>& a, i64 i, i64 columns, Source x,
                                dot_sum<T> (&sums)[Packs]) {
  const i64 first = std::max(a.first, -i), last = std::min(a.last, columns - 1 - i);
  auto element = a.main + i * a.next_row + first * a.next_diagonal;
  x = x.from(i + first);
  const auto load = [&](int p)
                        QVX_INLINE { return multiplicand<T>(x.template load<Count>(p * Count)); };
  // On the next diagonal a row takes the x that the row below has now.
  constexpr bool shared = width<T> == 1;
  multiplicand<T> values[Packs];
  if constexpr (shared) unroll<Packs - 1>([&](auto p) QVX_INLINE { values[p + 1] = load(p); });
#pragma GCC unroll 2
  for (i64 d = first; d <= last; d++) {
    unroll<Packs>([&](auto p) QVX_INLINE {
      values[p] = shared && p + 1 < Packs ? values[(p + 1) % Packs] : load(p);
      sums[p].add(gather<Count>([&](int k) { return element + (p * Count + k) * a.next_row; }),
                  values[p]);
    });
    element += a.next_diagonal;
    x = x.from(1);
  }
}

// The sums of rows that are neighbours in a pack. Real ones began with their first term.
template <class T>
inline pack<T> finish_rows(const dot_sum<T>& s, pack<T>, bool) {
  return s.sum;
}
template <class R>
inline pack<R> finish_rows(const dot_sum<complex<R>>& s, pack<R> first_term, bool conjugate) {
  auto of_re = interleave_low<sizeof(R)>(s.sum, s.swapped);
  auto of_im = interleave_high<sizeof(R)>(s.sum, s.swapped);
  if constexpr (sizeof(R) == 4) {
    const auto first = of_re;
    of_re = interleave_low<8>(first, of_im);
    of_im = interleave_high<8>(first, of_im);
  }
  return first_term + subtract_add<R>(of_re, conjugate ? -of_im : of_im);
}

// Asks for the lines of `Rows` rows, 16 rows before it is their turn. Where a row takes less than
// two lines of the cache, the processor sees by itself what comes next.
template <int Rows, class T>
QVX_INLINE inline void fetch_ahead(const diagonals<T>& a, i64 i, bool ascending) {
  constexpr i64 line = 64 / sizeof(T);
  if (a.last - a.first < 2 * line) return;
  const auto start =
      std::uintptr_t(a.main) + (i + (ascending ? 16 : -16)) * a.next_row * i64(sizeof(T));
  for (i64 d = a.first; d <= a.last; d += line)
    unroll<Rows>([&](auto row) QVX_INLINE {
      const i64 place = row * a.next_row + d * a.next_diagonal;
      _mm_prefetch(reinterpret_cast<const char*>(start + place * i64(sizeof(T))), _MM_HINT_T0);
    });
}

// Calls store<rows>(i, s) for all rows of s = s0 + (A + ...) * x, with s0 from start<rows>(i). The
// order of the rows lets the product with a triangle take the place of x: descending with a lower,
// ascending with an upper one.
template <class T, class Source, class Start, class Store, class... More>
QVX_INLINE inline void for_row_sums(i64 rows, i64 columns, bool ascending, Source x, Start&& start,
                                    Store&& store, const diagonals<T>& a, const More&... more) {
  const i64 first = std::min({a.first, more.first...}), last = std::max({a.last, more.last...});
  i64 done = 0;
  const auto sum_rows = [&]<int Packs, int Count>(i64 end) QVX_INLINE {
    for (; done + Packs * Count <= end; done += Packs * Count) {
      const i64 i = ascending ? done : rows - Packs * Count - done;
      if constexpr (Packs > 1 && is_complex<T>) fetch_ahead<Packs * Count>(a, i, ascending);
      pack<T> first_terms[Packs];
      dot_sum<T> sums[Packs] = {};
      unroll<Packs>([&](auto p) QVX_INLINE {
        first_terms[p] = start.template operator()<Count>(i + p * Count);
        if constexpr (!is_complex<T>) sums[p].sum = first_terms[p];
      });
      add_rows<Count>(a, i, columns, x, sums);
      (add_rows<Count>(more, i, columns, x, sums), ...);
      unroll<Packs>([&](auto p) QVX_INLINE {
        store.template operator()<Count>(i + p * Count,
                                         finish_rows(sums[p], first_terms[p], a.conjugate));
      });
    }
  };
  // The rows that have all diagonals are summed several at once.
  constexpr int Packs = width<T> == 1 ? 3 : 2;
  sum_rows.template operator()<1, 1>(std::min(rows, ascending ? -first : last));
  sum_rows.template operator()<Packs, width<T>>(
      std::min(rows, columns - (ascending ? last : -first)));
  sum_rows.template operator()<1, 1>(rows);
}

// The elements of a vector, each times a factor.
template <class Source, class Scaling>
struct multiples {
  Source x;
  const Scaling* scaled;

  multiples from(i64 i) const { return {x.from(i), scaled}; }
  template <int Count>
  auto load(i64 i) const {
    return (*scaled)(x.template load<Count>(i));
  }
};

// y += (A + ...) * (alpha * x)
template <class T, class... More>
void add_narrow_times_vector(i64 rows, i64 columns, const scalar<T>& alpha, strided<const T> x,
                             strided<T> y, const diagonals<T>& a, const More&... more) {
  alpha.with_packs(false, [&](const auto& scaled) QVX_INLINE {
    with_vectors(
        [&](auto x, auto y) QVX_INLINE {
          for_row_sums(
              rows, columns, true, multiples{x, &scaled},
              [&]<int Count>(i64 i) QVX_INLINE { return y.template load<Count>(i); },
              [&]<int Count>(i64 i, pack<T> sum) QVX_INLINE { y.template store<Count>(i, sum); }, a,
              more...);
        },
        x, y);
  });
}

// y += alpha * (A' * x), A conjugated or not
template <class T>
void add_narrow_transpose_times_vector(i64 rows, i64 columns, const scalar<T>& alpha,
                                       strided<const T> x, strided<T> y, const diagonals<T>& a) {
  alpha.with_packs(false, [&](const auto& scaled) QVX_INLINE {
    with_vectors(
        [&](auto x, auto y) QVX_INLINE {
          for_row_sums(
              rows, columns, true, x, []<int>(i64) QVX_INLINE { return pack<T>{}; },
              [&]<int Count>(i64 i, pack<T> sum) QVX_INLINE {
                y.template store<Count>(i, y.template load<Count>(i) + scaled(sum));
              },
              a);
        },
        x, y);
  });
}

}  // namespace qvx::level2
