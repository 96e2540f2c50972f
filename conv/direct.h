// Correlations and convolutions by direct sums.
#pragma once

#include "common/cache.h"
#include "common/memory.h"
#include "conv/convolution.h"
#include "conv/line.h"
#include "conv/planes.h"

namespace qvx::conv {

// Replaces an array by a dense copy; false without memory for one.
template <class T>
bool make_dense(array<const T>& x, lasting<T>& memory) {
  memory = lasting<T>(x.size());
  if (!memory) return false;
  const array<T> copied(dense(x), memory.get());
  copy(x, copied);
  x = {copied, copied.first};
  return true;
}

// The same where gaps do harm. Those between rows do if a step wants phases, or if the rows that a
// result needs crowd the cache and are read again and again.
template <class T>
bool close_gaps(const correlation<T>& c, array<const T>& x, lasting<T>& memory) {
  const double rows = c.products(1), results = double(c.z.size());
  const bool crowded = rows > double(cached_at(x.stride[1] * i64(sizeof(T)))) &&
                       rows * results > 8 * double(x.size());
  return is_dense(x) || (x.stride[0] == 1 && c.step[0] == 1 && !crowded) || make_dense(x, memory);
}

template <class T, class W, sum_order Order>
i32 add_up(const correlation<T>& c) {
  if (c.x.rank == 1)
    line<T, W, Order>(c).run();
  else
    planes<T, W, Order>(c).run();
  return success;
}

template <class T, class W>
i32 add_up(const correlation<T>& c, layout strided) {
  if (c.x.stride[0] == 1 && c.y.stride[0] == 1)
    return add_up<T, W, order_for<T, W>(layout::dense)>(c);
  return strided == layout::strided_correlation
             ? add_up<T, W, order_for<T, W>(layout::strided_correlation)>(c)
             : add_up<T, W, order_for<T, W>(layout::strided_convolution)>(c);
}

// Operands with gaps are copied when their elements are used often enough.
template <class T, class W>
i32 correlate_directly(correlation<T> c) {
  const double x = double(c.x.size()), y = double(c.y.size()), z = double(c.z.size());
  lasting<T> x_memory, y_memory;
  if (2 * y <= z * x && 2 * x <= z * y) {
    if (!close_gaps(c, c.x, x_memory)) return no_memory;
    if (!close_gaps(c, c.y, y_memory)) return no_memory;
  }
  return add_up<T, W>(c, layout::strided_correlation);
}

// A convolution is the correlation of its shorter operand, flipped, with the other one.
template <class T, class W>
i32 convolve_directly(const convolution<T>& both) {
  correlation<T> c = {both};
  if (c.x.size() > c.y.size()) std::swap(c.x, c.y);
  for (int d = 0; d < c.x.rank; d++) c.start[d] -= c.x.length[d] - 1;
  c.x = c.x.flipped();
  const bool often = double(c.z.size()) * double(c.x.size()) > 2 * double(c.y.size());
  lasting<T> x_memory, y_memory;
  if (!make_dense(c.x, x_memory)) return no_memory;
  if (often && !close_gaps(c, c.y, y_memory)) return no_memory;
  return add_up<T, W>(c, layout::strided_convolution);
}

}  // namespace qvx::conv
