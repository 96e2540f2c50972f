// Arrays of up to seven dimensions, the fastest one first.
#pragma once

#include <algorithm>
#include <cstdint>

#include "qvx/conv.h"

namespace qvx::conv {

using i32 = std::int32_t;
using i64 = std::int64_t;

// Strides may be negative or 0.
struct shape {
  int rank;
  i64 length[most_dimensions], stride[most_dimensions];
};

// The number of elements. What fits in no memory counts as 2^59: too much to ask for, too.
inline i64 size(int rank, const i64* length) {
  i64 product = 1;
  for (int d = 0; d < rank; d++)
    if (__builtin_mul_overflow(product, length[d], &product)) return i64(1) << 59;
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

// Calls body(a, b) for each index of `count` dimensions, the first one fastest, with the places
// that the index has in two arrays.
template <class Body>
void each_index(int count, const i64* length, const i64* a_stride, const i64* b_stride,
                const Body& body, i64 a = 0, i64 b = 0) {
  if (count == 0) return body(a, b);
  const int last = count - 1;
  for (i64 i = 0; i < length[last]; i++)
    each_index(last, length, a_stride, b_stride, body, a + i * a_stride[last],
               b + i * b_stride[last]);
}

// Copies an array to one of the same lengths.
template <class S, class T>
void copy(const array<S>& from, const array<T>& to) {
  each_index(from.rank - 1, from.length + 1, from.stride + 1, to.stride + 1, [&](i64 a, i64 b) {
    for (i64 i = 0; i < from.length[0]; i++)
      to.first[b + i * to.stride[0]] = T(from.first[a + i * from.stride[0]]);
  });
}

}  // namespace qvx::conv
