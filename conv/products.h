// Sums of products for several results side by side: one in each place of a pack. So the products
// of a result are added in an order of their own, whatever its neighbours are.
#pragma once

#include "common/pack.h"
#include "conv/array.h"
#include "conv/sum_order.h"

namespace qvx::conv {

// The products x(t) * y(t) of a sum, from t = 0 on. Neighbouring results have theirs one element on
// in y, those of the next row `row` elements.
template <class T, bool Dense>
struct products {
  const T *x, *y;
  i64 x_stride, y_stride, row;

  T one(i64 t, i64) const { return x[Dense ? t : t * x_stride]; }
  i64 next_row() const { return row; }
  const T* neighbours(i64 t, i64 r) const { return y + (Dense ? t : t * y_stride) + r * row; }
};

// The same where neighbouring results share y and move on in x. The last one comes first: it has
// the first element of x.
template <class T>
struct mirrored : products<T, true> {
  T one(i64 t, i64 r) const { return this->y[t + r * this->row]; }
  i64 next_row() const { return 0; }
  const T* neighbours(i64 t, i64) const { return this->x + t; }
};

// The same where neighbouring rows of results share y, too, and go back in x.
template <class T>
struct sharing : mirrored<T> {
  using shares_y = void;
  T one(i64 t, i64) const { return this->y[t]; }
  i64 next_row() const { return this->row; }
  const T* neighbours(i64 t, i64 r) const { return this->x + t + r * this->row; }
};

template <class Terms>
inline constexpr bool is_sharing = requires {
  typename Terms::shares_y;
};

// Any of them where the neighbours are stored by phases.
template <class Terms>
struct by_phases : Terms {
  using plain = Terms;
  const i64* places;

  auto neighbours(i64 t, i64 r) const {
    auto* first = Terms::neighbours(places[t], 0);
    asm("" : "+r"(first));  // or the place would be added to each row's offset anew
    return first + r * Terms::next_row();
  }
};
template <class Terms>
inline constexpr bool is_phased = requires {
  typename Terms::plain;
};

// The first `Count` elements of a pack of W.
template <class W, int Count, class T>
QVX_INLINE inline pack<W> load_as(const T* from) {
  if constexpr (sizeof(W) == sizeof(T))
    return load<Count>(from);
  else
    return _mm_cvtps_pd(load<Count>(from));
}

// Rows of packs, with `Count` results in each.
template <class W, int Rows, int Packs, int Count>
struct sums {
  static constexpr int rows = Rows, count = Count, size = Rows * Packs * Count;
  pack<W> at[Rows][Packs] = {};

  template <class Body>
  QVX_INLINE static void each(const Body& body) {
    unroll<Rows>([&](auto r) QVX_INLINE { unroll<Packs>([&](auto p) QVX_INLINE { body(r, p); }); });
  }

  QVX_INLINE sums& operator+=(const sums& other) {
    each([&](auto r, auto p) QVX_INLINE { at[r][p] += other.at[r][p]; });
    return *this;
  }

  // Product t, alone or added to what is there.
  template <bool Alone = false, class P>
  QVX_INLINE void take(const P& terms, i64 t) {
    unroll<Rows>([&](auto r) QVX_INLINE {
      const split_factor<W> factor = W(terms.one(t, r));
      unroll<Packs>([&](auto p) QVX_INLINE {
        const pack<W> product = factor * load_as<W, Count>(terms.neighbours(t, r) + p * Count);
        at[r][p] = Alone ? product : at[r][p] + product;
      });
    });
  }

  // Four products as two pairs.
  template <four Order, class P>
  QVX_INLINE static sums pairs(const P& terms) {
    constexpr int partner = Order == four::neighbours ? 1 : 2;
    sums first, second;
    first.template take<true>(terms, 0);
    first.take(terms, partner);
    second.template take<true>(terms, 3 - partner);
    second.take(terms, 3);
    return first += second;
  }

  // Adds `count` products in the order of a rule.
  template <sum_rule Rule, class P>
  QVX_INLINE void add(const P& terms, i64 count) {
    constexpr int partials = Rule.partials;
    i64 t = 0;
    if constexpr (partials > 1)
      if (const i64 shared = Rule.shared(count)) {
        sums partial[partials] = {*this};
        for (; t < shared; t += partials)
          unroll<partials>([&](auto i) QVX_INLINE { partial[i].take(terms, t + i); });
        for (int half = partials / 2; half > 0; half /= 2)
          for (int i = 0; i < half; i++) partial[i] += partial[i + half];
        *this = partial[0];
      }
#pragma GCC unroll 2  // turn by turn it loses a third of its speed at the start of a cache line
    for (; t < count; t++) take(terms, t);
  }

  bool is_finite() const {
    pack<W> rest = {};
    each([&](auto r, auto p) QVX_INLINE { rest += at[r][p] - at[r][p]; });
    return add_places(rest) == 0;
  }

  // Neighbours lie `stride` elements apart.
  template <class T>
  QVX_INLINE void store_to(T* z, i64 stride, i64 row) const {
    each([&](auto r, auto p) QVX_INLINE {
      T* const first = z + r * row + p * Count * stride;
      if constexpr (sizeof(T) == sizeof(W)) {
        if (stride == 1) return store<Count>(first, at[r][p]);
        if (stride == -1 && Count == width<W>)
          return store(first - (Count - 1), reversed<W>(at[r][p]));
      }
      W values[width<W>];
      store(values, at[r][p]);
      for (int i = 0; i < Count; i++) first[i * stride] = T(values[i]);
    });
  }
};

}  // namespace qvx::conv
