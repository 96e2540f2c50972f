// Products that gather: every row's sum goes into its own element of y.
#pragma once

#include <array>

#include "common/unroll.h"
#include "spblas/row_batches.h"
#include "spblas/row_sum.h"
#include "spblas/rows.h"

namespace qvx::spblas::csr {

// The products of a row, as far as its entries count.
template <diagonals Which, class T, class I>
QVX_INLINE inline row_sum<T> sum_row(csr_rows<T, I> a, i64 row, const T* x) {
  row_sum<T> sum;
  i64 k = a.begin(row);
  const i64 end = a.end(row);
  const auto add_one = [&](i64 k) QVX_INLINE {
    if (Which.has(a.columns[k] - row)) [[likely]]
      sum.add_one(a.values + k, x + a.columns[k]);
  };
  if constexpr (width<T> == 1) {
    for (; k < end; k++) add_one(k);
  } else if (k < end) {
    // What doesn't fill a pack comes first: short rows feel every test that a loop needs.
    for (i64 odd = (end - k) % width<T>; odd > 0; odd--) add_one(k++);
    for (; k != end; k += width<T>) {
      const pack<T> v = load(a.values + k), at_columns = gather(x, a.columns + k);
      if constexpr (Which.all())
        sum.add(v, at_columns);
      else
        sum.add(v, at_columns, mask_of<Which, T>(a.columns + k, row));
    }
  }
  return sum;
}

// What becomes of the rows' sums: y := alpha*op(A)*x + beta*y.
template <class T>
class gathered {
 public:
  gathered(bool conjugate, bool unit, T alpha, const T* x, T beta, T* y)
      : conjugate_(conjugate),
        unit_(unit),
        overwrites_(beta == T(0)),
        by_alpha_(alpha),
        by_beta_(beta),
        x_(x),
        y_(y) {}

  // For the rows from `first` on, `end` excluded, whose sums are sum(row). Before those of a pack
  // it calls prepare(row).
  template <class Prepare, class Sum>
  QVX_INLINE void store_rows(i64 first, i64 end, const Prepare& prepare, const Sum& sum) const {
    i64 r = first;
    for (; r + width<T> <= end; r += width<T>) {
      prepare(r);
      row_sum<T> rows[4];
      unroll<width<T>>([&](auto i) QVX_INLINE { rows[i] = sum(r + i); });
      finish<width<T>>(r, total(conjugate_, rows[0], rows[1], rows[2], rows[3]));
    }
    for (; r < end; r++) finish<1>(r, total(conjugate_, sum(r)));
  }

 private:
  template <int Count>
  QVX_INLINE void finish(i64 r, pack<T> ax) const {
    if (unit_) ax += load<Count>(x_ + r);
    ax = by_alpha_ * ax;
    store<Count>(y_ + r, overwrites_ ? ax : by_beta_ * load<Count>(y_ + r) + ax);
  }

  bool conjugate_, unit_, overwrites_;
  factor<T> by_alpha_, by_beta_;
  const T* x_;
  T* y_;
};

// The places of a row's entries in the lanes of its sum, as in sum_row: what doesn't fill a pack
// goes to the first one, the others in turn.
template <class T>
QVX_INLINE inline void set_lanes(std::uint8_t* places, i64 number, i64 length) {
  constexpr int w = width<T>;
  using entries = std::array<std::uint8_t, row_batches::longest>;
  static constexpr auto lanes = [] {
    std::array<entries, w> of{};
    for (int odd = 0; odd < w; odd++)
      for (int k = odd; k < row_batches::longest; k++) of[odd][k] = (k - odd) % w;
    return of;
  }();
  for (int k = 0; k < row_batches::longest; k += 16) {
    const __m128i lane = _mm_loadu_si128(reinterpret_cast<const __m128i*>(&lanes[length % w][k]));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(places + k),
                     _mm_add_epi8(lane, _mm_set1_epi8(char(number * w))));
  }
}

// One row after the other.
template <diagonals Which, class T, class I>
QVX_INLINE inline void gather_rows(csr_rows<T, I> a, i64 first, i64 end, const T* x,
                                   const gathered<T>& result) {
  const i64 lines = a.lines_from_memory(first, end, width<T>);
  result.store_rows(
      first, end, [&](i64 r) QVX_INLINE { a.fetch_ahead(r, lines); },
      [&](i64 r) QVX_INLINE { return sum_row<Which>(a, r, x); });
}

// The same for many rows, in batches if that is faster.
template <class T, class I>
[[gnu::noinline]] void gather_many(const csr_rows<T, I>& rows, i64 first, i64 end, bool conjugate,
                                   bool unit, T alpha, const T* x, T beta, T* y) {
  const auto a = rows;
  const gathered<T> result(conjugate, unit, alpha, x, beta, y);
  const row_batches batches(a, first, end, sizeof(T));
  if (!batches) return gather_rows<diagonals{}>(a, first, end, x, result);
  constexpr int w = width<T>;
  static_assert(row_batches::most * w <= 256);
  alignas(16) lane_sum<T> sums[row_batches::most * w];
  batches.each(
      a, first, end,
      [&](i64 row, i64 number, std::uint8_t* places) QVX_INLINE {
        // As packs, or loading them back would take longer.
        std::memset(static_cast<void*>(sums + number * w), 0, w * sizeof(*sums));
        set_lanes<T>(places, number, a.end(row) - a.begin(row));
      },
      [&](i64 k, i64 place) QVX_INLINE {
        batches.fetch_ahead(a, k, [&](i64 column) QVX_INLINE { fetch(x + column, sizeof(T)); });
        sums[place].add(a.values + k, x + a.columns[k]);
      },
      [&](i64 row, i64 count) QVX_INLINE {
        result.store_rows(
            row, row + count, [](i64) {},
            [&](i64 r) QVX_INLINE { return lane_sum<T>::joined(sums + (r - row) * w); });
      },
      [&](i64 row) QVX_INLINE { gather_rows<diagonals{}>(a, row, row + 1, x, result); });
}

// y := alpha*op(A)*x + beta*y for the rows from `first` on, `end` excluded.
template <diagonals Which, class T, class I>
QVX_INLINE inline void gather_product(const csr_rows<T, I>& a, i64 first, i64 end, bool conjugate,
                                      bool unit, T alpha, const T* x, T beta, T* y) {
  if constexpr (Which.all())
    if (end - first > remembered_branches)
      return gather_many(a, first, end, conjugate, unit, alpha, x, beta, y);
  gather_rows<Which>(a, first, end, x, gathered<T>(conjugate, unit, alpha, x, beta, y));
}

}  // namespace qvx::spblas::csr
