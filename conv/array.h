// Arrays of up to seven dimensions, the fastest one first.
#pragma once

#include <algorithm>
#include <limits>

#include "common/integers.h"
#include "common/pack.h"
#include "qvx/conv.h"

namespace qvx::conv {

using i32 = std::int32_t;

// Strides may be negative or 0.
struct shape {
  int rank;
  i64 length[most_dimensions], stride[most_dimensions];
};

// The number of elements. What doesn't fit counts as the largest number: too much to ask for, too.
inline i64 size(int rank, const i64* length) {
  i64 product = 1;
  for (int d = 0; d < rank; d++)
    if (__builtin_mul_overflow(product, length[d], &product))
      return std::numeric_limits<i64>::max();
  return product;
}

template <class T>
struct array : shape {
  T* first;  // the element whose index is 0 in every dimension

  // The caller's address is that of the lowest element in memory.
  array(const shape& s, T* lowest) : shape(s), first(lowest) {
    for (int d = 0; d < rank; d++)
      if (stride[d] < 0) first -= (length[d] - 1) * stride[d];
  }

  i64 size() const { return conv::size(rank, length); }

  // What has these indices in the last dimension.
  array part(i64 begin, i64 end) const {
    array other = *this;
    other.first += begin * stride[rank - 1];
    other.length[rank - 1] = end - begin;
    return other;
  }

  array flipped() const {
    array other = *this;
    for (int d = 0; d < rank; d++) {
      other.first += (length[d] - 1) * stride[d];
      other.stride[d] = -stride[d];
    }
    return other;
  }
};

// The strides of neighbouring elements.
inline shape dense(shape s) {
  for (int d = 0; d < s.rank; d++)
    s.stride[d] = d == 0 ? 1 : i64(std::uint64_t(s.stride[d - 1]) * std::uint64_t(s.length[d - 1]));
  return s;
}

// Of an array of several dimensions the rows may have gaps.
inline bool is_dense(const shape& s) {
  const int d = s.rank == 1 ? 0 : 1;
  return std::equal(s.stride + d, s.stride + s.rank, dense(s).stride + d);
}

// Goes through the indices of some dimensions, the first one fastest, and tells the places that
// each has in two arrays:
//
//   walk at(...);
//   do ... while (at.next());
class walk {
 public:
  walk(int dimensions, const i64* length, const i64* a_stride, const i64* b_stride)
      : dimensions_(dimensions), length_(length), a_stride_(a_stride), b_stride_(b_stride) {
    std::fill_n(index_, dimensions, 0);
  }

  i64 a = 0, b = 0;

  bool next() { return dimensions_ > 0 && advance(); }

 private:
  bool advance() {
    for (int d = 0; d < dimensions_; d++) {
      a += a_stride_[d], b += b_stride_[d];
      if (++index_[d] < length_[d]) return true;
      a -= length_[d] * a_stride_[d], b -= length_[d] * b_stride_[d];
      index_[d] = 0;
    }
    return false;
  }

  int dimensions_;
  const i64 *length_, *a_stride_, *b_stride_;
  i64 index_[most_dimensions];
};

template <class S, class T>
void copy_line(i64 count, const S* from, i64 from_stride, T* to, i64 to_stride) {
  i64 i = 0;
  if constexpr (std::is_same_v<std::remove_const_t<S>, T>) {
    if (from_stride == 1 && to_stride == 1) return void(std::copy_n(from, count, to));
    if (to_stride == 1)
      for (; i <= count - width<T>; i += width<T>)
        store(to + i, gather<width<T>>([=](int k) { return from + (i + k) * from_stride; }));
  }
  for (; i < count; i++) to[i * to_stride] = T(from[i * from_stride]);
}

// Copies an array to one of the same lengths, along the first dimension that is worth a loop.
template <class S, class T>
void copy(const array<S>& from, const array<T>& to) {
  int d = 0;
  while (d < from.rank - 1 && from.length[d] == 1) d++;
  walk line(from.rank - d - 1, from.length + d + 1, from.stride + d + 1, to.stride + d + 1);
  do
    copy_line(from.length[d], from.first + line.a, from.stride[d], to.first + line.b, to.stride[d]);
  while (line.next());
}

// What a task works on: x, y and, for each dimension, which elements of the full result go to z.
template <class T>
struct operands {
  array<const T> x, y;
  array<T> z;
  i64 start[most_dimensions], step[most_dimensions];

  // How many products a result has at most, from dimension d on.
  double products(int d = 0) const {
    double all = 1;
    for (; d < x.rank; d++) all *= double(std::min(x.length[d], y.length[d]));
    return all;
  }
};

}  // namespace qvx::conv
