// The way through the dimensions of a transform.
#pragma once

#include <algorithm>
#include <cstdint>

#include "common/integers.h"
#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// More dimensions than this, each of two points or more, don't fit in any memory.
constexpr int most_dimensions = 40;

struct loop {
  i64 count, in, out;  // steps through the source and the destination, in reals
};

constexpr loop single = {1, 0, 0};

// The loop over `count` transforms. Results must not depend on how a batch is cut into shares, so
// the only one of a share is told its distance to the others; but one that has no others is not.
inline loop batch_of(const dft_descriptor* d, i64 count, i64 in, i64 out) {
  return count == 1 && d->number_of_transforms == 1 ? single : loop{count, in, out};
}

// Nested loops; the first one added is the innermost.
class nest {
 public:
  nest() {}
  explicit nest(const loop& innermost) { add(innermost, true); }

  // The innermost loop may stay even if it has a single turn. If all have one, the last remains: a
  // share of one transform keeps the distance of the batch.
  void add(const loop& next, bool stays = false) {
    if (size_ == 1 && loops_[0].count == 1 && !stays_) size_ = 0;
    if (size_ > 0 && next.count == 1) return;
    if (size_ == 0) stays_ = stays;
    if (size_ > 0) {
      loop& last = loops_[size_ - 1];
      if (next.in == last.count * last.in && next.out == last.count * last.out) {
        last.count *= next.count;
        return;
      }
    }
    loops_[size_++] = next;
  }

  // Calls body(in, out) for every index, until a status isn't 0.
  template <class Body>
  std::int32_t each(const Body& body) const {
    return run(size_, 0, 0, 0, body);
  }

  // The same, but leaves the innermost loop to body(in, out, innermost).
  template <class Body>
  std::int32_t each_run(const Body& body) const {
    return run(size_, 1, 0, 0, [&](auto in, auto out) { return body(in, out, loops_[0]); });
  }

 private:
  template <class Body>
  std::int32_t run(int end, int begin, i64 in, i64 out, const Body& body) const {
    if (end <= begin) return body(in, out);
    const loop& outer = loops_[end - 1];
    for (i64 i = 0; i < outer.count; i++)
      if (const auto status = run(end - 1, begin, in + i * outer.in, out + i * outer.out, body))
        return status;
    return success;
  }

  loop loops_[most_dimensions + 1];
  int size_ = 0;
  bool stays_ = false;
};

// The dimensions of one transform.
struct axis {
  i64 length, in, out;
  dft_descriptor* node;
};

class axes {
 public:
  axes() {}
  axes(const axes& other) : rank_(other.rank_) { std::copy_n(other.list_, rank_, list_); }
  axes& operator=(const axes&) = delete;

  void add(const axis& next) { list_[rank_++] = next; }
  int rank() const { return rank_; }
  i64 points() const {
    i64 product = 1;
    for (int k = 0; k < rank_; k++) product *= list_[k].length;
    return product;
  }
  axis& operator[](int k) { return list_[k]; }
  const axis& operator[](int k) const { return list_[k]; }

  // The same inside the destination, or inside the source.
  axes in_destination() const { return inside(&axis::out); }
  axes in_source() const { return inside(&axis::in); }

 private:
  axes inside(i64 axis::*step) const {
    axes a;
    for (int k = 0; k < rank_; k++)
      a.add({list_[k].length, list_[k].*step, list_[k].*step, list_[k].node});
    return a;
  }

  int rank_ = 0;
  axis list_[most_dimensions + 1];
};

// A thread's share of the work along axis k, or of the planes (0): `count` indices of the last axis
// or, for its own lines, of the one before.
inline axes share(axes a, int k, i64 count) {
  const int last = a.rank() - 1;
  a[k > 0 && k == last ? last - 1 : last].length = count;
  return a;
}

// Calls body(in, out, lines) for the lines along axis k: where the first line begins, and how its
// neighbours follow. `others` may have an innermost loop already.
template <class Body>
std::int32_t along(const axes& a, int k, const Body& body, nest&& others = nest()) {
  // Neighbours along the first axis are columns, even if there is only one.
  for (int i = 0; i < a.rank(); i++)
    if (i != k) others.add({a[i].length, a[i].in, a[i].out}, i == 0);
  return others.each_run(body);
}

// Calls body(in, out) for every plane of the first two dimensions.
template <class Body>
std::int32_t each_plane(const axes& a, const Body& body) {
  if (a.rank() == 2) return body(0, 0);
  nest others;
  for (int k = 2; k < a.rank(); k++) others.add({a[k].length, a[k].in, a[k].out});
  return others.each(body);
}

// A batch may have several dimensions. Drivers take the first; this calls body(in, out) for every
// index of the others. The units are the reals of an element on each side.
template <class Body>
std::int32_t each_outer_batch(const dft_descriptor* d, int in_unit, int out_unit,
                              const Body& body) {
  const dft_dims& batch = d->committed_howmany;
  if (batch.count == 1) return body(0, 0);
  nest outer;
  for (int i = 1; i < batch.count; i++)
    outer.add({batch.records[i].length, in_unit * batch.records[i].input_stride,
               out_unit * batch.records[i].output_stride});
  return outer.each(body);
}

}  // namespace qvx::dft
