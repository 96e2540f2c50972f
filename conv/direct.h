// Correlations and convolutions by direct sums.
#pragma once

#include "conv/line.h"
#include "conv/memory.h"
#include "conv/planes.h"

namespace qvx::conv {

// Of an array of several dimensions the rows may have gaps.
inline bool is_dense(const shape& s) {
  const int d = s.rank == 1 ? 0 : 1;
  return std::equal(s.stride + d, s.stride + s.rank, dense(s).stride + d);
}

// Replaces an array by a dense copy; false without memory for one.
template <class T>
bool make_dense(array<const T>& x, work_array<T>& memory) {
  memory = work_array<T>(x.size());
  if (!memory) return false;
  const array<T> packed(dense(x), memory.get());
  copy(x, packed);
  x = array<const T>(packed, packed.first);
  return true;
}

template <class T, class W, sum_order Order>
i32 add_up(const correlation<T>& c) {
  if (c.a.rank == 1)
    line<T, W, Order>(c).run();
  else
    planes<T, W, Order>(c).run();
  return success;
}

// Copies pay when their elements are used often enough. A convolution is the correlation of its
// shorter operand, flipped, with the other one.
template <class T, class W>
i32 direct_sums(correlation<T> c, bool convolution) {
  work_array<T> a_memory, b_memory;
  const double results = double(c.z.size());
  if (convolution) {
    if (c.a.size() > c.b.size()) std::swap(c.a, c.b);
    c.a = c.a.flipped();
    for (int d = 0; d < c.a.rank; d++) c.start[d] -= c.a.length[d] - 1;
    const bool often = results * double(c.a.size()) > 2 * double(c.b.size());
    if (!make_dense(c.a, a_memory)) return no_memory;
    if (often && !is_dense(c.b) && !make_dense(c.b, b_memory)) return no_memory;
  } else {
    const double a = double(c.a.size()), b = double(c.b.size());
    const bool often = results * a >= 2 * b && results * b >= 2 * a;
    if (often && !is_dense(c.a) && !make_dense(c.a, a_memory)) return no_memory;
    if (often && !is_dense(c.b) && !make_dense(c.b, b_memory)) return no_memory;
  }
  if (c.a.stride[0] == 1 && c.b.stride[0] == 1)
    return add_up<T, W, order_for<T, W>(layout::dense)>(c);
  return convolution ? add_up<T, W, order_for<T, W>(layout::strided_convolution)>(c)
                     : add_up<T, W, order_for<T, W>(layout::strided_correlation)>(c);
}

}  // namespace qvx::conv
