// Direct sums in one dimension.
#pragma once

#include "conv/phases.h"
#include "conv/products.h"

namespace qvx::conv {

template <class T, class W, sum_order Order>
class line {
 public:
  explicit line(const correlation<T>& c) : c_(c) {
    if constexpr (has_packs)
      if (c.x.length[0] <= c.y.length[0]) phases_ = phases<T, W>(c);
  }

  // Results go by in groups of four, and the last ones singly. Where all of x or of y counts, the
  // groups are alike and follow each other quickly.
  void run() const {
    constexpr int packs = 4 / width<W>, groups = std::max(1, 8 / (packs * Order.common.partials));
    const i64 count = c_.z.length[0];
    i64 m = 0;
    if constexpr (Order.dense)
      if (c_.step[0] == 1) {
        using group_sums = sums<W, 1, packs, width<W>>;
        using many_sums = sums<W, 1, packs * groups, width<W>>;
        const span all_x = c_.whole_x(0), all_y = c_.whole_y(0);
        while (m + 4 <= count)
          if (m >= all_x.begin && m + 4 * groups <= all_x.end)
            m = with_all_x<many_sums>(from(m, 0), {m, all_x.end});
          else if (m >= all_y.begin && m + 4 <= all_y.end && c_.y.length[0] > 3)
            m = with_all_y<group_sums>({m, all_y.end});
          else if (m >= all_y.begin && m + 4 * groups <= all_y.end && c_.y.length[0] <= 3)
            m = with_short_y<many_sums>({m, all_y.end});
          else
            m += group<group_sums>(m);
      }
    if (m + 4 <= count) {
      using group_sums = sums<W, 4, 1, 1>;
      const span all_x = c_.whole_x(0);
      while (m + 4 <= count && m < all_x.begin) m += group<group_sums>(m);
      if constexpr (has_packs)
        if (phases_)
          m = with_all_x<sums<W, 1, packs * groups, width<W>>>(in_phases(m), {m, all_x.end});
      m = with_all_x<group_sums>(from(m, 0), {m, all_x.end});
      while (m + 4 <= count) m += group<group_sums>(m);
    }
    for (; m < count; m++) *at(m) = T(sum(m, c_.overlap(0, m)));
  }

 private:
  static constexpr bool has_packs = Order.dense && width<W> != 1;

  T* at(i64 m) const { return c_.z.first + m * c_.z.stride[0]; }

  // The products of result m and its neighbours, from x(i) on.
  products<T, Order.dense> from(i64 m, i64 i) const {
    const i64 x = c_.x.stride[0], y = c_.y.stride[0];
    return {c_.x.first + i * x, c_.y.first + (c_.lag(0, m) + i) * y, x, y, c_.step[0] * y};
  }

  // The products of a result that uses all of x, with y by phases.
  by_phases<products<T, true>> in_phases(i64 m) const {
    return {{c_.x.first, phases_.first() + m, 1, 1, 0}, phases_.places()};
  }

  // As many results as there are sums for. Tells where it stopped. Short sums feel everything that
  // is done for each pack, so most of it is done before.
  template <class Sums, class Terms>
  i64 with_all_x(Terms terms, const span& range) const {
    const i64 count = c_.x.length[0], stride = c_.z.stride[0];
    T* z = at(range.begin);
    i64 m = range.begin;
    for (; m + Sums::size <= range.end; m += Sums::size) {
      Sums all;
      all.template add<Order.common>(terms, count);
      all.store_to(z, stride, stride);
      terms.y += Sums::rows == 1 ? Sums::size : Sums::size * terms.row, z += Sums::size * stride;
    }
    return m;
  }

  // Groups of which all products but three for each result are common. The others are those of x
  // with the ends of y, beside which zeros stand for what some results don't have. An infinite x
  // turns them into NaN; then the group does without.
  template <class Sums>
  i64 with_all_y(const span& range) const {
    const i64 common = c_.y.length[0] - 3, stride = c_.z.stride[0];
    const T *const y = c_.y.first, *const last = y + common;
    const T begin[] = {0, 0, 0, y[0], y[1], y[2]}, end[] = {last[0], last[1], last[2], 0, 0, 0};
    products<T, Order.dense> terms = from(range.begin, -c_.lag(0, range.begin));
    T* z = at(range.begin);
    i64 m = range.begin;
    for (; m + 4 <= range.end; m += 4) {
      Sums all, before, after;
      all.template add<Order.common>(terms, common);
      before.template add<in_turn>(products<T, true>{terms.x - 3, begin, 1, 1, 0}, 3);
      after.template add<in_turn>(products<T, true>{terms.x + common, end, 1, 1, 0}, 3);
      (all += before) += after;
      if (all.is_finite())
        all.store_to(z, stride, 0);
      else
        group<Sums>(m);
      terms.x -= 4, z += 4 * stride;
    }
    return m;
  }

  // The same with up to three elements in y, which leave nothing in common.
  template <class Sums>
  i64 with_short_y(const span& range) const {
    const i64 stride = c_.z.stride[0], last = Sums::size - 1;
    mirrored<T> terms = {{c_.x.first - c_.lag(0, range.begin) - last, c_.y.first, 1, 1, 0}};
    i64 m = range.begin;
    for (; m + Sums::size <= range.end; m += Sums::size) {
      Sums all;
      all.template take<true>(terms, 0);
      for (i64 t = 1; t < c_.y.length[0]; t++) all.take(terms, t);
      all.store_to(at(m + last), -stride, 0);
      terms.x -= Sums::size;
    }
    return m;
  }

  // What the four sums have in common is added first, then what comes before it, then what comes
  // after.
  template <class Sums>
  i64 group(i64 m) const {
    const span common = {c_.overlap(0, m).begin, c_.overlap(0, m + 3).end};
    W value[4];
    if (common.begin < common.end) {
      Sums all;
      all.template add<Order.common>(from(m, common.begin), common.count());
      all.store_to(value, 1, 1);
    }
    for (int r = 0; r < 4; r++) {
      const span own = c_.overlap(0, m + r);
      *at(m + r) = T(common.begin < common.end ? value[r] + sum(m + r, {own.begin, common.begin}) +
                                                     sum(m + r, {common.end, own.end})
                                               : sum(m + r, own));
    }
    return 4;
  }

  // A sum of up to four products begins with the first one, not with zero: the sign of a zero
  // tells.
  W sum(i64 m, const span& range) const {
    using single = sums<W, 1, 1, 1>;
    const products<T, Order.dense> terms = from(m, range.begin);
    const i64 count = range.count();
    single result;
    if (count == 4 && Order.four_in_line != four::in_turn) {
      result = single::template pairs<Order.four_in_line>(terms);
    } else if (count > 4) {
      result.template add<Order.line>(terms, count);
    } else if (count > 0) {
      result.template take<true>(terms, 0);
      for (i64 t = 1; t < count; t++) result.take(terms, t);
    }
    W value;
    result.store_to(&value, 1, 1);
    return value;
  }

  const correlation<T>& c_;
  phases<T, W> phases_;
};

}  // namespace qvx::conv
