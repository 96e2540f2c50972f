// Direct sums in two and more dimensions. Dimension 0 runs along a row, 1 counts the rows of a
// plane.
#pragma once

#include "conv/correlation.h"
#include "conv/products.h"

namespace qvx::conv {

template <class T, class W, sum_order Order>
class planes {
 public:
  explicit planes(const correlation<T>& c) : c_(c) {}

  void run() { planes_of(c_.x.rank - 1, {c_.x.first, c_.y.first, c_.z.first}); }

 private:
  // The first elements that count for some results, and the results.
  struct place {
    const T *x, *y;
    T* z;
  };

  QVX_INLINE place moved(const place& from, int d, i64 m) const {
    const i64 i = c_.overlap(d, m).begin;
    return {from.x + i * c_.x.stride[d], from.y + (c_.lag(d, m) + i) * c_.y.stride[d],
            from.z + m * c_.z.stride[d]};
  }

  // The last dimension is the outermost one.
  void planes_of(int d, const place& at) {
    if (d == 1) return rows(at);
    for (i64 m = 0; m < c_.z.length[d]; m++) {
      depth_[d - 2] = c_.overlap(d, m).count();
      planes_of(d - 1, moved(at, d, m));
    }
  }

  // Results go by in groups of four rows, and the last rows singly.
  void rows(const place& at) const {
    const i64 count = c_.z.length[1];
    i64 m = 0;
    for (; m + 4 <= count; m += 4) columns<4>(at, m);
    for (; m < count; m++) columns<1>(at, m);
  }

  // The rows of x that count for neighbouring rows of results. What they have in common is one
  // running sum for each result, what comes before and after it is added plane by plane.
  template <int Rows>
  struct row_group {
    i64 m;
    span common, before[Rows], after[Rows];
    bool all_common;
  };

  template <int Rows>
  row_group<Rows> group_at(i64 m) const {
    const span first = c_.overlap(1, m), last = c_.overlap(1, m + Rows - 1);
    const bool any = Rows > 1 && first.begin < last.end;
    row_group<Rows> g = {m, {first.begin, any ? last.end : first.begin}, {}, {}, false};
    for (int r = 0; r < Rows; r++) {
      const span own = c_.overlap(1, m + r);
      g.before[r] = {own.begin, any ? first.begin : own.end};
      g.after[r] = {any ? last.end : own.end, own.end};
    }
    g.all_common = any && first.begin == last.begin && first.end == last.end;
    return g;
  }

  template <int Rows>
  void columns(const place& at, i64 m) const {
    const row_group<Rows> group = group_at<Rows>(m);
    const i64 count = c_.z.length[0];
    i64 u = 0;
    if constexpr (Order.dense)
      if (c_.step[0] == 1) {
        constexpr int pack = width<W>;
        const span whole = c_.whole(0);
        for (; u < whole.begin; u++) results<sums<W, Rows, 1, 1>>(at, group, u);
        for (; u + 2 * pack <= whole.end; u += 2 * pack)
          results<sums<W, Rows, 2, pack>>(at, group, u);
        for (; u + pack <= whole.end; u += pack) results<sums<W, Rows, 1, pack>>(at, group, u);
      }
    for (; u < count; u++) results<sums<W, Rows, 1, 1>>(at, group, u);
  }

  template <class Sums>
  void results(const place& plane, const row_group<Sums::rows>& group, i64 u) const {
    const place at = moved(plane, 0, u);
    const i64 count = c_.overlap(0, u).count();
    Sums total;
    if (group.common.count()) {
      walk planes = each_plane();
      do
        each_row(at, planes, group.common, group.m,
                 [&](const auto& row) QVX_INLINE { total.template add<in_turn>(row, count); });
      while (planes.next());
    }
    if (!group.all_common) total = with_edges(total, at, group, count);
    total.store_to(at.z + group.m * c_.z.stride[1], c_.z.stride[0], c_.z.stride[1]);
  }

  template <class Sums>
  __attribute__((noinline)) Sums with_edges(Sums total, const place& at,
                                            const row_group<Sums::rows>& group, i64 count) const {
    unroll<Sums::rows>([&](auto r) QVX_INLINE {
      for (const span& rows : {group.before[r], group.after[r]})
        if (rows.count()) add_planes<Sums::count>(total.at[r], at, rows, group.m + r, count);
    });
    return total;
  }

  template <int Count, int Packs>
  void add_planes(pack<W> (&total)[Packs], const place& at, const span& rows, i64 m,
                  i64 count) const {
    walk planes = each_plane();
    do {
      sums<W, 1, Packs, Count> sum;
      each_row(at, planes, rows, m, [&](const auto& row) QVX_INLINE { add_row(sum, row, count); });
      unroll<Packs>([&](auto p) QVX_INLINE { total[p] += sum.at[0][p]; });
    } while (planes.next());
  }

  template <class Sums>
  static void add_row(Sums& sum, const products<T, Order.dense>& row, i64 count) {
    if (Order.four_in_row != four::in_turn && count == 4)
      sum += Sums::template pairs<Order.four_in_row>(row);
    else
      sum.template add<Order.row>(row, count);
  }

  walk each_plane() const { return {c_.x.rank - 2, depth_, c_.x.stride + 2, c_.y.stride + 2}; }

  // Calls body for some rows of a plane of x, with their partners for the results of row m.
  template <class Body>
  QVX_INLINE void each_row(const place& at, const walk& plane, const span& rows, i64 m,
                           const Body& body) const {
    const i64 x_row = c_.x.stride[1], y_row = c_.y.stride[1];
    products<T, Order.dense> row = {at.x + plane.a + rows.begin * x_row,
                                    at.y + plane.b + (c_.lag(1, m) + rows.begin) * y_row,
                                    c_.x.stride[0], c_.y.stride[0], c_.step[1] * y_row};
    for (i64 i = rows.count(); i > 0; i--) {
      body(row);
      row.x += x_row, row.y += y_row;
    }
  }

  const correlation<T>& c_;
  i64 depth_[most_dimensions];  // planes that count for the results at hand, from dimension 2 on
};

}  // namespace qvx::conv
