// Direct sums in two and more dimensions. Dimension 0 runs along a row, 1 counts the rows of a
// plane.
#pragma once

#include "conv/phases.h"
#include "conv/products.h"

namespace qvx::conv {

template <class T, class W, sum_order Order>
class planes {
 public:
  explicit planes(const correlation<T>& c) : c_(c) {
    if constexpr (has_packs) phases_ = phases<T, W>(c);
  }

  void run() { planes_of(c_.x.rank - 1, {c_.x.first, c_.y.first, c_.z.first}); }

 private:
  static constexpr bool has_packs = Order.dense && width<W> != 1;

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

  // The same for result u of a row that uses all of the shorter operand, with the longer one by
  // phases.
  QVX_INLINE place in_phases(const place& from, i64 u) const {
    T* const z = from.z + u * c_.z.stride[0];
    return x_is_longer() ? place{phases_.first() + (from.x - c_.x.first) - u, from.y, z}
                         : place{from.x, phases_.first() + (from.y - c_.y.first) + u, z};
  }

  bool x_is_longer() const { return c_.x.length[0] > c_.y.length[0]; }

  static place moved(const place& from, const walk& plane) {
    return {from.x + plane.a, from.y + plane.b, from.z};
  }

  // The last dimension is the outermost one.
  void planes_of(int d, const place& at) {
    if (d == 1) {
      single_plane_ = size(c_.x.rank - 2, depth_) == 1;
      return rows(at);
    }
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
    bool sharing_y;  // each result uses all of y, which has less than eight columns
  };

  template <int Rows>
  row_group<Rows> group_at(i64 m) const {
    const span first = c_.overlap(1, m), last = c_.overlap(1, m + Rows - 1);
    const bool any = Rows > 1 && first.begin < last.end;
    row_group<Rows> g;  // clearing it first would take longer than all that follows
    g.m = m;
    g.common = {first.begin, any ? last.end : first.begin};
    for (int r = 0; r < Rows; r++) {
      const span own = c_.overlap(1, m + r);
      g.before[r] = {own.begin, any ? first.begin : own.end};
      g.after[r] = {any ? last.end : own.end, own.end};
    }
    g.all_common = any && first.begin == last.begin && first.end == last.end;
    const span all_y = c_.whole_y(1);
    g.sharing_y = single_plane_ && c_.step[1] == 1 && c_.y.length[0] < 8 && m >= all_y.begin &&
                  m + Rows <= all_y.end;
    return g;
  }

  template <int Rows>
  void columns(const place& at, i64 m) const {
    row_group<Rows> group = group_at<Rows>(m);
    if constexpr (!Order.dense) {
      columns_of<products<T, false>>(at, group);
    } else {
      if (!x_is_longer()) return columns_of<products<T, true>>(at, group);
      if constexpr (Rows == 4)
        if (group.sharing_y && c_.y.length[1] <= 3) {
          // No row of x counts for all four results, but each row of y does.
          group.common = c_.overlap(1, m);
          return columns_of<sharing<T>>(at, group);
        }
      columns_of<mirrored<T>>(at, group);
    }
  }

  // Results that use all of the shorter operand go by in packs.
  template <class Terms, int Rows>
  void columns_of(const place& at, const row_group<Rows>& group) const {
    for (i64 u = 0; u < c_.z.length[0];) {
      i64 end = u + 1;
      if (u >= whole_.begin && u < whole_.end) {
        end = whole_.end;
        if constexpr (Order.dense)
          if (c_.step[0] == 1 || phases_) u = packs_of_columns<Terms>(at, group, {u, end});
      }
      if (u < end) u = results<Terms, sums<W, Rows, 1, 1>>(at, group, {u, end});
    }
  }

  template <class Terms, int Rows>
  i64 packs_of_columns(const place& at, const row_group<Rows>& group, const span& range) const {
    if constexpr (has_packs && !is_phased<Terms>)
      if (phases_) return packs_of_columns<by_phases<Terms>>(at, group, range);
    // The last ones may be computed again with those before them.
    using two_packs = sums<W, Rows, 2, width<W>>;
    constexpr i64 size = 2 * width<W>;
    const i64 u = results<Terms, two_packs>(at, group, range);
    if (u < range.end && range.count() >= size)
      return results<Terms, two_packs>(at, group, {range.end - size, range.end});
    return results<Terms, sums<W, Rows, 1, width<W>>>(at, group, {u, range.end});
  }

  // The order of a row of less than eight products.
  static constexpr sum_rule narrow = Order.row.partials == 2 ? Order.row : in_turn;

  // Rows of products: the first one, how many there are, and the steps from one to the next.
  template <class Terms>
  struct block {
    Terms row;
    i64 rows, columns, x_step, y_step;

    template <class Sums>
    QVX_INLINE void add_to(Sums& total) const {
      Terms at = row;
      for (i64 i = rows; i > 0; i--) {
        total.template add<is_sharing<Terms> ? narrow : in_turn>(at, columns);
        at.x += x_step, at.y += y_step;
      }
    }
  };

  // Neighbouring results that use all columns of x, or all of y, as many as fill whole packs. Tells
  // where it stopped. Short sums feel everything that is done for each pack, so most of it is done
  // before.
  template <class Terms, class Sums>
  i64 results(const place& plane, const row_group<Sums::rows>& group, const span& range) const {
    constexpr int size = Sums::size / Sums::rows;
    constexpr bool in_x = std::is_base_of_v<mirrored<T>, Terms>;
    const i64 stride = c_.z.stride[0], row = c_.z.stride[1];
    constexpr bool may_share_y = in_x && !is_sharing<Terms> && Sums::rows == 4;
    const bool complete = is_sharing<Terms> || (single_plane_ && group.all_common);
    const bool ends_of_y = may_share_y && group.sharing_y && !complete;
    const bool rest = !complete && !ends_of_y;
    place at = is_phased<Terms> ? in_phases(plane, range.begin) : moved(plane, 0, range.begin);
    at.z += group.m * row;
    if (in_x) at.x -= size - 1, at.z += (size - 1) * stride;
    block<Terms> common = {row_at<Terms>(at, group.common.begin, group.m), group.common.count(),
                           c_.overlap(0, range.begin).count(), c_.x.stride[1], c_.y.stride[1]};
    // Results are a step apart in the longer operand, and side by side in its phases.
    const bool back = in_x || (!Order.dense && x_is_longer());
    const i64 ahead = is_phased<Terms> ? size : size * c_.step[0] * (back ? c_.x : c_.y).stride[0];
    i64 u = range.begin;
    for (; u + size <= range.end; u += size) {
      Sums total;
      common.add_to(total);
      if constexpr (may_share_y)
        if (ends_of_y) add_ends_of_y<Terms>(total, at, group.m, common.columns);
      if (rest) total = with_rest(total, at, group, common);
      total.store_to(at.z, in_x ? -stride : stride, row);
      if (back)
        common.row.x -= ahead, at.x -= ahead;
      else
        common.row.y += ahead, at.y += ahead;
      at.z += size * stride;
    }
    return u;
  }

  // Adds what four rows of results don't have in common when they share the rows of y: the first
  // three and the last three of them.
  template <class Terms, int Packs, int Count>
  QVX_INLINE void add_ends_of_y(sums<W, 4, Packs, Count>& total, const place& at, i64 m,
                                i64 columns) const {
    using own_rows = std::conditional_t<is_phased<Terms>, by_phases<sharing<T>>, sharing<T>>;
    // Row k of y, with what it meets for result r and those after it.
    const auto row = [&](i64 k, i64 r) {
      return row_at<own_rows>(at, k - c_.lag(1, m + r), m + r);
    };
    const i64 last = c_.y.length[1] - 3;
    sums<W, 3, Packs, Count> before, after;
    unroll<3>([&](auto k) QVX_INLINE {
      before.template add<narrow>(row(k, 1), columns);
      unroll<Packs>([&](auto p) QVX_INLINE { total.at[k + 1][p] += before.at[k][p]; });
    });
    // Result k has none of the rows before last + k.
    unroll<3>([&](auto k) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE { after.at[k][p] = pack<W>{}; });
      after.template add<narrow>(row(last + k, 0), columns);
    });
    unroll<3>([&](auto r) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE { total.at[r][p] += after.at[r][p]; });
    });
  }

  // Adds the common rows of further planes, then all other rows.
  template <class Terms, class Sums>
  __attribute__((noinline)) Sums with_rest(Sums total, const place& at,
                                           const row_group<Sums::rows>& group,
                                           block<Terms> common) const {
    const Terms first = common.row;
    walk planes = each_plane();
    while (planes.next()) {
      common.row.x = first.x + planes.a, common.row.y = first.y + planes.b;
      common.add_to(total);
    }
    unroll<Sums::rows>([&](auto r) QVX_INLINE {
      for (const span& rows : {group.before[r], group.after[r]})
        if (rows.count())
          add_planes<Terms, Sums::count>(total.at[r], at, rows, group.m + r, common.columns);
    });
    return total;
  }

  template <class Terms, int Count, int Packs>
  void add_planes(pack<W> (&total)[Packs], const place& at, const span& rows, i64 m,
                  i64 columns) const {
    walk planes = each_plane();
    do {
      sums<W, 1, Packs, Count> sum;
      for (i64 i = rows.begin; i < rows.end; i++)
        add_row(sum, row_at<Terms>(moved(at, planes), i, m), columns);
      unroll<Packs>([&](auto p) QVX_INLINE { total[p] += sum.at[0][p]; });
    } while (planes.next());
  }

  template <class Sums, class Terms>
  static void add_row(Sums& sum, const Terms& row, i64 columns) {
    if (Order.four_in_row != four::in_turn && columns == 4)
      sum += Sums::template pairs<Order.four_in_row>(row);
    else
      sum.template add<Order.row>(row, columns);
  }

  walk each_plane() const { return {c_.x.rank - 2, depth_, c_.x.stride + 2, c_.y.stride + 2}; }

  // Row i of x, with its partner for the results of row m.
  template <class Terms>
  Terms row_at(const place& at, i64 i, i64 m) const {
    const i64 x_row = c_.x.stride[1], y_row = c_.y.stride[1];
    if constexpr (is_phased<Terms>)
      return {row_at<typename Terms::plain>(at, i, m), phases_.places()};
    else
      return {at.x + i * x_row, at.y + (c_.lag(1, m) + i) * y_row, c_.x.stride[0], c_.y.stride[0],
              is_sharing<Terms> ? -x_row : c_.step[1] * y_row};
  }

  const correlation<T>& c_;
  // The results of a row that use all of the shorter operand.
  const span whole_ = x_is_longer() ? c_.whole_y(0) : c_.whole_x(0);
  phases<T, W> phases_;
  i64 depth_[most_dimensions];  // planes that count for the results at hand, from dimension 2 on
  bool single_plane_;
};

}  // namespace qvx::conv
