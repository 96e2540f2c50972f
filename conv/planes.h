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

  void run() { planes_of(c_.a.rank - 1, {c_.a.first, c_.b.first, c_.z.first}); }

 private:
  // The first elements that count for some results, and the results.
  struct place {
    const T *a, *b;
    T* z;
  };

  place moved(const place& from, int d, i64 m) const {
    const i64 i = c_.overlap(d, m).begin;
    return {from.a + i * c_.a.stride[d], from.b + (c_.lag(d, m) + i) * c_.b.stride[d],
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

  // Rows go by in groups of four, and the last ones singly.
  void rows(const place& at) const {
    const i64 count = c_.z.length[1];
    i64 m = 0;
    for (; m + 4 <= count; m += 4) columns<4>(at, m);
    for (; m < count; m++) columns<1>(at, m);
  }

  template <int Rows>
  void columns(const place& at, i64 m) const {
    const i64 count = c_.z.length[0];
    i64 u = 0;
    if constexpr (Order.dense)
      if (c_.step[0] == 1) {
        constexpr int pack = width<W>;
        const span whole = c_.whole(0);
        for (; u < whole.begin; u++) results<sums<W, Rows, 1, 1>>(at, m, u);
        for (; u + 2 * pack <= whole.end; u += 2 * pack) results<sums<W, Rows, 2, pack>>(at, m, u);
        for (; u + pack <= whole.end; u += pack) results<sums<W, Rows, 1, pack>>(at, m, u);
      }
    for (; u < count; u++) results<sums<W, Rows, 1, 1>>(at, m, u);
  }

  // The results u, u + 1, ... of some rows. What their sums have in common along dimension 1 is one
  // running sum for each; what comes before and after it is added plane by plane.
  template <class Sums>
  void results(const place& plane, i64 m, i64 u) const {
    constexpr int rows = Sums::rows;
    const place at = moved(plane, 0, u);
    const i64 count = c_.overlap(0, u).count();
    const span common = {c_.overlap(1, m).begin, c_.overlap(1, m + rows - 1).end};
    const bool any = rows > 1 && common.begin < common.end;
    Sums total;
    if (any)
      each_plane([&](i64 a, i64 b) {
        Sums sum = total;
        for (i64 i = common.begin; i < common.end; i++)
          sum.template add<in_turn>(row_at(at, a, b, i, m), count);
        total = sum;
      });
    unroll<rows>([&](auto r) {
      const span own = c_.overlap(1, m + r);
      const auto add = [&](i64 begin, i64 end) {
        add_planes<Sums::count>(total.at[r], at, {begin, end}, m + r, count);
      };
      add(own.begin, any ? common.begin : own.end);
      add(any ? common.end : own.end, own.end);
    });
    total.store_to(at.z + m * c_.z.stride[1], c_.z.stride[0], c_.z.stride[1]);
  }

  template <int Count, int Packs>
  void add_planes(pack<W> (&total)[Packs], const place& at, const span& rows, i64 m,
                  i64 count) const {
    if (rows.begin < rows.end)
      each_plane([&](i64 a, i64 b) {
        sums<W, 1, Packs, Count> sum;
        for (i64 i = rows.begin; i < rows.end; i++) add_row(sum, row_at(at, a, b, i, m), count);
        unroll<Packs>([&](auto p) { total[p] += sum.at[0][p]; });
      });
  }

  template <class Sums>
  static void add_row(Sums& sum, const products<T, Order.dense>& row, i64 count) {
    if (Order.four_in_row != four::in_turn && count == 4)
      sum += Sums::template pairs<Order.four_in_row>(row);
    else
      sum.template add<Order.row>(row, count);
  }

  // Row i of a with its partner for the results of row m, in a plane that lies so far from the
  // first.
  products<T, Order.dense> row_at(const place& at, i64 a, i64 b, i64 i, i64 m) const {
    const i64 a_row = c_.a.stride[1], b_row = c_.b.stride[1];
    return {at.a + a + i * a_row, at.b + b + (c_.lag(1, m) + i) * b_row, c_.a.stride[0],
            c_.b.stride[0], c_.step[1] * b_row};
  }

  template <class Body>
  void each_plane(const Body& body) const {
    each_index(c_.a.rank - 2, depth_, c_.a.stride + 2, c_.b.stride + 2, body);
  }

  const correlation<T>& c_;
  i64 depth_[most_dimensions];  // planes that count for the results at hand, from dimension 2 on
};

}  // namespace qvx::conv
