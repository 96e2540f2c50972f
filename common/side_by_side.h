// Right-hand sides side by side: each row of a few of them is one or more packs.
#pragma once

#include <algorithm>

#include "common/matrix_view.h"
#include "common/pack.h"

namespace qvx {

// Whether the right-hand sides are neighbours in memory. If not, the elements of each are.
template <class T>
bool are_neighbours(const matrix_view<T>& b) {
  return width<T> == 1 || (b.row != 1 && b.row != -1);
}

// As many columns of B as the packs have elements. When B has fewer, some are there twice. That
// does no harm: both are read before either is written, and they come out the same.
template <int Packs, class T>
class side_by_side {
  static constexpr int lanes = width<T>;

 public:
  // Neighbours have to fill a pack.
  QVX_INLINE side_by_side(const matrix_view<T>& b, i64 n)
      : row_(b.row), neighbours_(are_neighbours(b)) {
    if (neighbours_)
      unroll<Packs>([&](auto v) QVX_INLINE {
        at_[v * lanes] = b.at(0, std::min<i64>(v * lanes, n - lanes));
      });
    else
      unroll<Packs * lanes>([&](auto j) QVX_INLINE { at_[j] = b.at(0, std::min<i64>(j, n - 1)); });
  }

  // Calls use(i, v, pack) for the packs of some rows i. Where the right-hand sides aren't
  // neighbours, the elements of each are: they are read together and transposed.
  template <int Rows, class Use>
  QVX_INLINE void read(i64 first, Use&& use) const {
    constexpr int blocks = Rows / lanes;
    if (neighbours_)
      return unroll<Rows>([&](auto i) QVX_INLINE {
        unroll<Packs>([&](auto v)
                          QVX_INLINE { use(i, v, load<T>(at_[v * lanes] + (first + i) * row_)); });
      });
    if constexpr (lanes > 1)
      unroll<Packs>([&](auto v) QVX_INLINE {
        unroll<blocks>([&](auto block) QVX_INLINE {
          constexpr int i = block * lanes;
          pack<T> x[lanes];
          unroll<lanes>([&](auto q)
                            QVX_INLINE { x[q] = load<T>(at_[v * lanes + q] + lowest(first + i)); });
          transpose<T>(x);
          if (row_ < 0) std::reverse(x, x + lanes);
          unroll<lanes>([&](auto q) QVX_INLINE { use(i + q, v, x[q]); });
        });
        unroll<Rows - blocks * lanes>([&](auto rest) QVX_INLINE {
          constexpr int i = blocks * lanes + rest;
          use(i, v, gather<lanes>([&](int k) { return at_[v * lanes + k] + (first + i) * row_; }));
        });
      });
  }

  // Right-hand sides that aren't neighbours are written one after the other. Row by row, those that
  // want the same places in the cache would lose them from one element to the next.
  template <int Rows>
  QVX_INLINE void write(i64 first, const pack<T> (&rows)[Rows][Packs]) const {
    constexpr int blocks = Rows / lanes;
    if (neighbours_ && lanes > 1)
      return unroll<Rows>([&](auto i) QVX_INLINE {
        unroll<Packs>(
            [&](auto v) QVX_INLINE { store<T>(at_[v * lanes] + (first + i) * row_, rows[i][v]); });
      });
    unroll<Packs>([&](auto v) QVX_INLINE {
      pack<T> x[blocks + 1][lanes];
      unroll<blocks>([&](auto block) QVX_INLINE {
        unroll<lanes>([&](auto q) QVX_INLINE { x[block][q] = rows[block * lanes + q][v]; });
        if (row_ < 0) std::reverse(x[block], x[block] + lanes);
        transpose<T>(x[block]);
      });
      unroll<lanes>([&](auto q) QVX_INLINE {
        T* const to = at_[v * lanes + q];
        unroll<blocks>([&](auto block) QVX_INLINE {
          store<T>(to + lowest(first + block * lanes), x[block][q]);
        });
        unroll<Rows - blocks * lanes>([&](auto rest) QVX_INLINE {
          constexpr int i = blocks * lanes + rest;
          to[(first + i) * row_] = reinterpret_cast<const T*>(&rows[i][v])[q];
        });
      });
    });
  }

 private:
  // Where the rows from i on that fill a pack begin in memory.
  std::ptrdiff_t lowest(i64 i) const {
    return lanes == 1 ? i * row_ : row_ < 0 ? -i - lanes + 1 : i;
  }

  T* at_[Packs * lanes] = {};
  std::ptrdiff_t row_;
  bool neighbours_;
};

// One right-hand side that goes alone, in the first place of each pack.
inline constexpr int alone = 0;

template <class T>
class side_by_side<alone, T> {
 public:
  QVX_INLINE side_by_side(const matrix_view<T>& b, i64) : data_(b.data), row_(b.row) {}

  template <int Rows, class Use>
  QVX_INLINE void read(i64 first, Use&& use) const {
    unroll<Rows>([&](auto i) QVX_INLINE { use(i, 0, load<1>(data_ + (first + i) * row_)); });
  }

  template <int Rows>
  QVX_INLINE void write(i64 first, const pack<T> (&rows)[Rows][1]) const {
    unroll<Rows>([&](auto i) QVX_INLINE { store<1>(data_ + (first + i) * row_, rows[i][0]); });
  }

 private:
  T* data_;
  std::ptrdiff_t row_;
};

// Calls use(packs, first right-hand side) for up to `Most` packs at a time, so that the last ones
// are full or have company.
template <int Most, class T, class Use>
QVX_INLINE inline void each_few_packs(i64 n, Use&& use) {
  i64 j = 0;
  for (i64 left = (n + width<T> - 1) / width<T>; left > 0;) {
    const i64 packs = left % Most == 0 ? Most : std::min<i64>(left, Most - 1);
    unroll<Most>([&](auto other) QVX_INLINE {
      if (packs == other + 1) use(constant<other + 1>{}, j);
    });
    left -= packs, j += packs * width<T>;
  }
}

}  // namespace qvx
