// Results that lie several elements apart, side by side in packs.
#pragma once

#include "common/memory.h"
#include "common/pack.h"
#include "conv/correlation.h"

namespace qvx::conv {

// A copy of a correlation's longer operand, of the same shape, but with its rows by phases:
// elements 0, step, 2 step, ... come first, then 1, step + 1, ... So neighbouring results find
// theirs side by side, as without a step.
template <class T, class W>
class phases {
 public:
  phases() = default;

  // Stays empty where there is no step, where the copy would cost more than it saves, and without
  // memory. With it, results that use all of the shorter operand go by in packs, those of a line
  // eight at a time. Each saves as much for a product as copying four bytes costs, and as much as
  // four products at its start.
  explicit phases(const correlation<T>& c) {
    const bool in_x = c.x.length[0] > c.y.length[0];
    const array<const T>& longer = in_x ? c.x : c.y;
    const i64 n = longer.length[0], step = c.step[0];
    if (step == 1 || !is_dense(longer)) return;
    const i64 shorter = std::min(c.x.length[0], c.y.length[0]), met = std::min(step, shorter);
    const i64 whole = (in_x ? c.whole_y(0) : c.whole_x(0)).count();
    const double results = double(whole - 1) * double(c.z.size() / c.z.length[0]);
    const double bytes = double(longer.size()) * sizeof(T) * double(met) / double(step);
    if (whole < (c.x.rank == 1 ? 8 : width<W>) || results * (c.products() + 4) <= bytes / 4) return;

    const i64 least = n / step, rest = n % step;  // elements of a phase; phases with one more
    const auto begin = [=](i64 phase) { return phase * least + std::min(phase, rest); };
    elements_ = lasting<T>(longer.size());
    places_ = lasting<i64>(shorter);
    if (!*this) return;

    // Element i of the shorter operand meets element start + i of y, or i - start of x.
    const i64 start = in_x ? -c.start[0] : c.start[0];
    i64 phase = start % step, turn = start / step;
    if (phase < 0) phase += step, turn--;

    // Only phases that it meets are copied, a strip of each while their elements are in the cache.
    constexpr i64 strip = 64;
    for (i64 row = 0; row < longer.size(); row += n) {
      const T* const from = longer.first + row;
      T* const to = elements_.get() + row;
      i64 i = 0;
      if constexpr (!is_complex<T>)  // every second element is the usual case
        for (; step == 2 && i <= least - width<T>; i += width<T>) {
          const auto a = load(from + 2 * i), b = load(from + 2 * i + width<T>);
          store(to + i, even_places(a, b));
          store(to + begin(1) + i, odd_places(a, b));
        }
      for (; i <= least; i += strip)
        for (i64 k = phase; k < phase + met; k++) {
          const i64 p = k < step ? k : k - step;
          copy_line(std::min(strip, least + (p < rest) - i), from + i * step + p, step,
                    to + begin(p) + i, 1);
        }
    }

    for (i64 i = 0; i < shorter; i++) {
      places_[i] = begin(phase) + turn;
      if (++phase == step) phase = 0, turn++;
    }
  }

  explicit operator bool() const { return elements_ && places_; }
  const T* first() const { return elements_.get(); }

  // For each element of the shorter operand, where in a row its partner for result 0 is. Those of
  // further results follow, in x backwards.
  const i64* places() const { return places_.get(); }

 private:
  lasting<T> elements_;
  lasting<i64> places_;
};

}  // namespace qvx::conv
