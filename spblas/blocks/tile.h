// Blocks times several columns: the sums of a few rows and a few neighbouring columns of C stay in
// registers.
#pragma once

#include <algorithm>
#include <type_traits>

#include "common/scalar.h"
#include "common/unroll.h"
#include "spblas/blocks/blocks.h"
#include "spblas/dense_matrix.h"
#include "spblas/row_sum.h"

namespace qvx::spblas::blocks {

// A factor of finished sums. One and minus one multiply the parts of a complex number alone, so
// that infinities stay what they are.
template <class T>
class multiplier {
 public:
  explicit multiplier(T f) : is_unit_(scalar<T>(f).is_unit()), sign_(real(f)), whole_(f) {}
  pack<T> operator*(pack<T> v) const { return is_unit_ ? sign_ * v : whole_ * v; }

 private:
  bool is_unit_;
  real_of<T> sign_;
  factor<T> whole_;
};

template <int Rows, int Columns, class T>
class tile {
 public:
  using packs = column_packs<Columns, T>;

  // Adds A*B for `Rows` rows of A and `count` of B.
  template <class Count>
  QVX_INLINE void add(matrix_view<const T> a, Count count, const T* b, i64 ldb) {
    for (i64 k = 0; k < count; k++) {
      split_factor<T> f[Rows];
      unroll<Rows>([&](auto r) QVX_INLINE { f[r] = *a.at(r, k); });
      unroll<packs::count>([&](auto i) QVX_INLINE {
        const pack<T> v = load<packs::length(i)>(b + k * ldb + i * packs::size);
        unroll<Rows>([&](auto r) QVX_INLINE { sums_[r][i].add(v, f[r]); });
      });
    }
  }

  // A pack of the sums, with A's values conjugated or not.
  pack<T> sum(int row, int i, bool conjugate) const {
    return joined_factors(conjugate, sums_[row][i]);
  }

  // C += f * sums
  template <class Factor>
  QVX_INLINE void add_to(T* c, i64 ldc, bool conjugate, const Factor& f) const {
    unroll<Rows>([&](auto r) QVX_INLINE {
      unroll<packs::count>([&](auto i) QVX_INLINE {
        constexpr int length = packs::length(i);
        T* const to = c + r * ldc + i * packs::size;
        store<length>(to, load<length>(to) + f * sum(r, i, conjugate));
      });
    });
  }

 private:
  row_sum<T> sums_[Rows][packs::count];
};

// In place of a factor of one.
struct no_factor {
  template <class P>
  P operator*(P v) const {
    return v;
  }
};

// The columns that the registers have room for: with up to four rows, or with one.
template <class T>
inline constexpr int narrow_tile = 2 / (is_complex<T> ? 2 : 1) * width<T>;
template <class T>
inline constexpr int wide_tile = 4 * narrow_tile<T>;

// body(constant<rows>, row) for strips of up to four of a block's rows, a single one only where the
// block has no more.
template <class Body>
QVX_INLINE inline void in_strips(i64 rows, const Body& body) {
  i64 row = 0;
  for (; rows - row > 5 || rows - row == 4; row += 4) body(constant<4>{}, row);
  for (; rows - row > 2; row += 3) body(constant<3>{}, row);
  for (; rows - row > 1; row += 2) body(constant<2>{}, row);
  if (row < rows) body(constant<1>{}, row);
}

template <int Columns, class T, class I, class Order>
[[gnu::noinline]] void add_tile_products(const block_rows<T, I, Order>& a, i64 first, i64 end,
                                         diagonals which, bool conjugate, T alpha,
                                         const dense_operands<T>& to) {
  const multiplier<T> by_alpha(alpha);
  const i64 stride = a.order * to.ldb;
  const T* const b = to.b - a.base * stride;
  for (i64 i = first; i < end; i++)
    in_strips(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
      tile<Rows, Columns, T> sums;
      const bool any = a.each_block(i, which, [&](i64 p, i64 j) QVX_INLINE {
        sums.add(a.block(p).sub(row, 0), a.order, b + j * stride, to.ldb);
      });
      if (any) sums.add_to(to.c + (i * a.order + row) * to.ldc, to.ldc, conjugate, by_alpha);
    });
}

// Blocks of a high order go in pieces of so many rows.
template <class Order>
inline constexpr int piece = std::is_same_v<Order, i64> ? 32 : int(Order{});
template <class Order>
auto rows_in_piece(Order order, i64 top) {
  if constexpr (std::is_same_v<Order, i64>)
    return std::min<i64>(order - top, piece<Order>);
  else
    return order;
}

// The arguments are copies: for the compiler, what it stores into C could change referenced ones.
template <int Columns, class T, class I>
[[gnu::noinline]] void add_tile_transposed(block_rows<T, I> a, i64 first, i64 end, diagonals which,
                                           bool conjugate, T alpha, dense_operands<T> to) {
  using packs = column_packs<Columns, T>;
  const multiplier<T> by_alpha(alpha);
  T scaled[piece<i64> * Columns];
  const i64 stride = a.order * to.ldc;
  T* const c = to.c - a.base * stride;
  for (i64 i = first; i < end; i++)
    for (i64 top = 0; top < a.order; top += piece<i64>) {
      const auto count = rows_in_piece(a.order, top);
      for (i64 k = 0; k < count; k++)
        unroll<packs::count>([&](auto n) QVX_INLINE {
          constexpr int length = packs::length(n), column = n * packs::size;
          const T* const b = to.b + (i * a.order + top + k) * to.ldb + column;
          store<length>(scaled + k * Columns + column, by_alpha * load<length>(b));
        });
      a.each_block(i, which, [&](i64 p, i64 j) QVX_INLINE {
        in_strips(a.order, [&]<int Rows>(constant<Rows>, i64 row) QVX_INLINE {
          tile<Rows, Columns, T> sums;
          sums.add(a.block(p).sub(top, row).transposed(), count, scaled, Columns);
          sums.add_to(c + j * stride + row * to.ldc, to.ldc, conjugate, no_factor{});
        });
      });
    }
}

}  // namespace qvx::spblas::blocks
