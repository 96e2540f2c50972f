// Direct sums in one dimension.
#pragma once

#include "conv/correlation.h"
#include "conv/products.h"

namespace qvx::conv {

template <class T, class W, sum_order Order>
class line {
 public:
  explicit line(const correlation<T>& c) : c_(c) {}

  // Results go by in groups of four, and the last ones singly. Where all of a counts, several
  // groups share a look at it.
  void run() const {
    constexpr int packs = 4 / width<W>, groups = std::max(1, 8 / (packs * Order.common.partials));
    const i64 count = c_.z.length[0];
    i64 m = 0;
    if constexpr (Order.dense)
      if (c_.step[0] == 1)
        while (m + 4 <= count)
          m += c_.run_at(0, m, 4 * groups) ? group<sums<W, 1, packs * groups, width<W>>>(m)
                                           : group<sums<W, 1, packs, width<W>>>(m);
    while (m + 4 <= count) m += group<sums<W, 4, 1, 1>>(m);
    for (; m < count; m++) *at(m) = T(sum(c_.overlap_at(0, m)));
  }

 private:
  T* at(i64 m) const { return c_.z.first + m * c_.z.stride[0]; }

  products<T, Order.dense> from(i64 i, i64 lag) const {
    const i64 a = c_.a.stride[0], b = c_.b.stride[0];
    return {c_.a.first + i * a, c_.b.first + (lag + i) * b, a, b, c_.step[0] * b};
  }

  // What the sums have in common is added first, then what comes before it, then what comes after.
  template <class Sums>
  i64 group(i64 m) const {
    constexpr int size = Sums::size;
    const i64 stride = c_.z.stride[0];
    const overlap first = c_.overlap_at(0, m), last = c_.overlap_at(0, m + size - 1);
    if (first.begin >= last.end) {
      for (int i = 0; i < size; i++) *at(m + i) = T(sum(c_.overlap_at(0, m + i)));
      return size;
    }
    Sums common;
    common.template add<Order.common>(from(first.begin, first.lag), last.end - first.begin);
    if (first.begin == last.begin && first.end == last.end) {
      common.store_to(at(m), stride, stride);
      return size;
    }
    W value[size];
    common.store_to(value, 1, 1);
    for (int i = 0; i < size; i++) {
      const overlap o = c_.overlap_at(0, m + i);
      *at(m + i) = T(value[i] + sum({o.lag, o.begin, first.begin}) + sum({o.lag, last.end, o.end}));
    }
    return size;
  }

  // A sum of up to four products begins with the first one, not with zero: the sign of a zero
  // tells.
  W sum(const overlap& o) const {
    using single = sums<W, 1, 1, 1>;
    const products<T, Order.dense> x = from(o.begin, o.lag);
    const i64 count = o.count();
    single result;
    if (count == 4 && Order.four_in_line != four::in_turn) {
      result = single::template pairs<Order.four_in_line>(x);
    } else if (count > 4) {
      result.template add<Order.line>(x, count);
    } else if (count > 0) {
      result = single::product(x, 0);
      for (i64 t = 1; t < count; t++) result += single::product(x, t);
    }
    W value;
    result.store_to(&value, 1, 1);
    return value;
  }

  const correlation<T>& c_;
};

}  // namespace qvx::conv
