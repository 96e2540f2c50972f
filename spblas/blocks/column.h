// Blocks times one column, which is a plain vector.
#pragma once

#include "spblas/blocks/tile.h"

namespace qvx::spblas::blocks {

// body(a) with the order known to the compiler where the registers have room for as many sums.
template <class T, class I, class Body>
void with_known_order(const block_rows<T, I>& a, const Body& body) {
  constexpr int least = 2, most = is_complex<T> ? 6 : 8;
  if (a.order > most) return body(a);
  unroll<most - least + 1>([&](auto i) {
    if (a.order == least + i) body(a.with_order(constant<least + i>{}));
  });
}

// The sums of `Rows` rows of a block in registers. `Adjacent` are the rows' values in a column,
// else the columns' in a row.
template <int Rows, bool Adjacent, class T>
class strip {
 public:
  // Adds the products of `count` columns, a line of `order` values each, and elements of x.
  template <class Order, class Count>
  QVX_INLINE void add(const T* a, Order order, Count count, const T* x) {
    if constexpr (std::is_same_v<Order, constant<1>>) return sums_[0].add_one(a, x);
    i64 k = 0;
    if constexpr (!Adjacent && width<T> != 1 && Rows >= width<T>)
      for (; k + width<T> <= count; k += width<T>) add_square(a + k, order, x + k);
    for (; k < count; k++) {
      const split_factor<T> f = x[k];
      unroll<packs>([&](auto i) QVX_INLINE {
        constexpr int row = i * width<T>;
        if constexpr (Adjacent)
          sums_[i].add(load<length(i)>(a + k * order + row), f);
        else
          sums_[i].add(qvx::gather<length(i)>([=](int r) { return a + (row + r) * order + k; }), f);
      });
    }
  }

  // What y leaves, row by row in packs of its own.
  QVX_INLINE void subtract_from(const T* y, pack<T> (&rows)[Rows]) const {
    unroll<packs>([&](auto i) QVX_INLINE {
      const pack<T> rest = load<length(i)>(y + i * width<T>) - joined(false, sums_[i]);
      unroll<length(i)>([&](auto r) QVX_INLINE {
        rows[i * width<T> + r] =
            r == 0 ? rest : pack<T>(_mm_bsrli_si128(__m128i(rest), r * sizeof(T)));
      });
    });
  }

  template <class Factor>
  QVX_INLINE void add_to(T* y, bool conjugate, const Factor& f) const {
    unroll<packs>([&](auto i) QVX_INLINE {
      T* const to = y + i * width<T>;
      store<length(i)>(to, load<length(i)>(to) + f * joined(conjugate, sums_[i]));
    });
  }

 private:
  static constexpr int packs = (Rows + width<T> - 1) / width<T>;
  static constexpr int length(int i) { return std::min(width<T>, Rows - i * width<T>); }

  // As many columns as a pack has elements.
  template <class Order>
  QVX_INLINE void add_square(const T* a, Order order, const T* x) {
    unroll<packs>([&](auto i) QVX_INLINE {
      constexpr int row = i * width<T>;
      pack<T> v[width<T>];
      unroll<width<T>>([&](auto r) QVX_INLINE {
        v[r] = r < length(i) ? load(a + (row + r) * order) : pack<T>{};
      });
      if constexpr (is_complex<T>) {
        transpose<T>(v);
        unroll<width<T>>([&](auto k) QVX_INLINE { sums_[i].add(v[k], split_factor<T>(x[k])); });
      } else {
        // The products change places, which saves spreading x.
        unroll<length(i)>([&](auto r) QVX_INLINE { v[r] *= load(x); });
        transpose<T>(v);
        unroll<width<T>>([&](auto k) QVX_INLINE { sums_[i].products += v[k]; });
      }
    });
  }

  row_sum<T> sums_[packs];
};

// body(constant<rows>, row) for strips of a block's rows, or for all of them.
template <class T, class Order, class Body>
QVX_INLINE inline void in_long_strips(Order rows, const Body& body) {
  if constexpr (std::is_same_v<Order, i64>)
    in_blocks<4 * width<T>>(rows, body);
  else
    body(rows, i64(0));
}

template <bool ByRows, class T, class I, class Order>
[[gnu::noinline]] void add_column_products(const block_rows<T, I, Order>& a, i64 first, i64 end,
                                           diagonals which, bool conjugate, T alpha, const T* x,
                                           T* y) {
  const multiplier<T> by_alpha(alpha);
  const bool large = a.is_large(end);  // with the pieces before this one
  const i64 size = a.order * a.order;
  i64 i = first;
  if constexpr (!ByRows && !std::is_same_v<Order, i64>)
    if constexpr (int(Order{}) <= width<T>)
      // From memory two rows in turn come later than one after the other.
      for (; !large && which.all() && i + 2 <= end; i += 2) {
        strip<int(Order{}), true, T> sums[2];
        const bool both = a.each_of_two(i, [&](auto r, i64 p, i64 j) QVX_INLINE {
          sums[r].add(a.block(p).data, a.order, a.order, x + (j - a.base) * a.order);
        });
        unroll<2>([&](auto r) QVX_INLINE {
          if (both || a.has_blocks(i + r, which))
            sums[r].add_to(y + (i + r) * a.order, conjugate, by_alpha);
        });
      }
  for (; i < end; i++)
    in_long_strips<T>(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
      strip<Rows, !ByRows, T> sums;
      const T* const lines = a.values + (ByRows ? row * a.order : row);
      const bool any = a.each_block(i, which, [&](i64 p, i64 j) QVX_INLINE {
        if (std::is_same_v<Order, i64> && large && row == 0) a.fetch_ahead(p);
        sums.add(lines + p * size, a.order, a.order, x + (j - a.base) * a.order);
      });
      if (any) sums.add_to(y + i * a.order + row, conjugate, by_alpha);
    });
}

template <bool ByRows, class T, class I, class Order>
[[gnu::noinline]] void add_column_transposed(block_rows<T, I, Order> a, i64 first, i64 end,
                                             diagonals which, bool conjugate, T alpha, const T* x,
                                             T* y) {
  const multiplier<T> by_alpha(alpha);
  const bool large = a.is_large(end);
  T scaled[piece<Order>];
  for (i64 i = first; i < end; i++)
    for (i64 top = 0; top < a.order; top += piece<Order>) {
      const auto count = rows_in_piece(a.order, top);
      for (i64 k = 0; k < count; k++)
        store<1>(scaled + k, by_alpha * load<1>(x + i * a.order + top + k));
      a.each_block(i, which, [&](i64 p, i64 j) QVX_INLINE {
        if (std::is_same_v<Order, i64> && large && top == 0) a.fetch_ahead(p);
        in_long_strips<T>(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
          strip<Rows, ByRows, T> sums;
          sums.add(a.block(p).at(top, row), a.order, count, scaled);
          sums.add_to(y + (j - a.base) * a.order + row, conjugate, no_factor{});
        });
      });
    }
}

}  // namespace qvx::spblas::blocks
