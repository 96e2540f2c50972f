// What the stored diagonals of a matrix add to a vector. A diagonal at the distance s from the main
// one stands for up to two terms, each a product of two contiguous stretches:
//
//   plain   y(i) += alpha * a(i) * x(i + s)
//   turned  y(i) += alpha * a(i - s) * x(i - s)
//
// so that a transposed matrix, or one of which a triangle is stored, scatters nothing.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "spblas/entries.h"
#include "spblas/formats.h"
#include "spblas/pack.h"

namespace qvx::spblas::dia {

// One term for the rows from `first` on, `end` excluded. All arrays are indexed by the row.
template <class T, class Multiplier>
struct term {
  Multiplier multiplier;  // of the values
  const T* values;
  i64 distance;  // from a row to its element of x
  i64 first, end;
};

// alpha*op(A) for a matrix of m rows and k columns; those of op(A) where that is transposed.
template <class T, class I>
struct product_terms {
  using term_type = term<T, factor<T>>;

  kernel_name name;
  diagonal_matrix<const T, const I> a;
  i64 count, m, k;
  T alpha;

  // visit(term) in the order in which the diagonals are stored.
  template <class Visit>
  void each(Visit&& visit) const {
    const entry_roles roles(name);
    const i64 beyond = std::max(m, k);  // the matrix, and where sums might overflow
    for (i64 d = 0; d < count; d++) {
      const i64 s = a.offsets[d];
      if (!roles.which.has(s) || s <= -beyond || s >= beyond) continue;
      const T* const values = &a.at(0, d);
      const auto add = [&](role r, const T* values, i64 distance, i64 rows, i64 columns) {
        if (r == role::nothing) return;
        const i64 first = std::max<i64>(0, -distance);
        const i64 end = std::min(rows, columns - distance);
        if (first < end) visit(term_type{factor_for(r, alpha), values, distance, first, end});
      };
      if (name.mirrors() && s == 0) {
        add(roles.diagonal, values, 0, m, k);
        continue;
      }
      add(roles.own, values, s, m, k);
      add(roles.mirrored, values - s, -s, name.mirrors() ? k : m, name.mirrors() ? m : k);
    }
  }
};

// The products of the places of two packs, complex ones as such.
template <class T>
pack<T> each_product(pack<T> a, pack<T> x) {
  if constexpr (!is_complex<T>)
    return a * x;
  else if constexpr (sizeof(T) == 16)
    return subtract_add<double>(pack<T>{a[0], a[0]} * x, pack<T>{a[1], a[1]} * exchanged(x));
  else
    return subtract_add<float>(_mm_moveldup_ps(a) * x, _mm_movehdup_ps(a) * exchanged(x));
}

// Adds some terms that all have the rows from `first` on, `end` excluded, to `Columns` columns. A
// few packs of each column stay in registers for all terms; inlined, the loops would run out of
// them.
template <int Columns, class T, class Multiplier>
[[gnu::noinline]] void add_to_rows(const term<T, Multiplier>* terms, int count, i64 first, i64 end,
                                   const T* x, i64 ldx, T* y, i64 ldy) {
  const auto step = [&]<int Packs, int Count>(i64 i) QVX_INLINE {
    pack<T> sums[Packs * Columns];
    const auto each = [&](auto&& body) QVX_INLINE {
      unroll<Packs>([&](auto p)
                        QVX_INLINE { unroll<Columns>([&](auto c) QVX_INLINE { body(p, c); }); });
    };
    each([&](auto p, auto c)
             QVX_INLINE { sums[p * Columns + c] = load<Count>(y + i + p * Count + c * ldy); });
    for (const auto* t = terms; t != terms + count; t++) {
      const T* const values = t->values + i;
      const T* const partners = x + i + t->distance;
      // More diagonals than the processor fetches ahead by itself: twice as fast from memory.
      if constexpr (Packs > 1)
        _mm_prefetch(reinterpret_cast<const char*>(values) + 1024, _MM_HINT_T0);
      unroll<Packs>([&](auto p) QVX_INLINE {
        const pack<T> a = t->multiplier * load<Count>(values + p * Count);
        unroll<Columns>([&](auto c) QVX_INLINE {
          sums[p * Columns + c] += each_product<T>(a, load<Count>(partners + p * Count + c * ldx));
        });
      });
    }
    each([&](auto p, auto c)
             QVX_INLINE { store<Count>(y + i + p * Count + c * ldy, sums[p * Columns + c]); });
  };
  i64 i = first;
  for (; i + 4 * width<T> <= end; i += 4 * width<T>) step.template operator()<4, width<T>>(i);
  for (; i + width<T> <= end; i += width<T>) step.template operator()<1, width<T>>(i);
  for (; i < end; i++) step.template operator()<1, 1>(i);
}

// Adds some terms, as far as they have rows from `first` on, `end` excluded: to pieces of these in
// which none begins or ends. All columns of y may be one (ldy = 0), which then gets the sum.
template <class T, class Multiplier, int Most>
void add_pieces(const term<T, Multiplier> (&terms)[Most], int count, i64 first, i64 end,
                i64 columns, const T* x, i64 ldx, T* y, i64 ldy) {
  for (i64 row = first, next; row < end; row = next) {
    term<T, Multiplier> here[Most];
    int found = 0;
    next = end;
    for (const auto& t : std::span(terms, count))
      if (t.first > row) {
        next = std::min(next, t.first);
      } else if (t.end > row) {
        next = std::min(next, t.end);
        here[found++] = t;
      }
    if (found == 0) continue;
    // Terms that have only just been copied would have to wait for it.
    const auto* const some = found == count ? terms : here;
    i64 j = 0;
    for (; j + 2 <= columns && ldy != 0; j += 2)
      add_to_rows<2>(some, found, row, next, x + j * ldx, ldx, y + j * ldy, ldy);
    for (; j < columns; j++)
      add_to_rows<1>(some, found, row, next, x + j * ldx, ldx, y + j * ldy, ldy);
  }
}

// Adds all terms to some rows of `columns` columns, a few terms at a time to a stretch of rows that
// stays in the cache.
template <class T, class Terms>
void add_terms(const Terms& terms, i64 first, i64 end, i64 columns, const T* x, i64 ldx, T* y,
               i64 ldy) {
  using term_type = typename Terms::term_type;
  const i64 stretch = std::max<i64>(16384 / columns, 512);
  for (i64 row = first; row < end; row += stretch) {
    const i64 next = std::min(end, row + stretch);
    constexpr int most = 8;
    term_type together[most];
    int count = 0;
    const auto add_together = [&] {
      add_pieces(together, std::exchange(count, 0), row, next, columns, x, ldx, y, ldy);
    };
    terms.each([&](const term_type& t) {
      if (t.first >= next || t.end <= row) return;
      together[count++] = t;
      if (count == most) add_together();
    });
    if (count > 0) add_together();
  }
}

}  // namespace qvx::spblas::dia
