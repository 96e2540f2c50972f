// What the tests of convolution tasks share: arrays of any strides, tasks, and the definition.
#pragma once

#include <algorithm>
#include <functional>

#include "qvx/conv.h"
#include "support.h"

namespace qvx::test {

using indices = std::vector<i32>;

// Calls body(index) for every index, the first dimension fastest.
inline void for_each_index(const indices& length, const std::function<void(const indices&)>& body) {
  if (std::any_of(length.begin(), length.end(), [](i32 n) { return n < 1; })) return;
  indices index(length.size());
  for (std::size_t d = 0; d < length.size();) {
    body(index);
    for (d = 0; d < length.size() && ++index[d] == length[d]; d++) index[d] = 0;
  }
}

// The strides of neighbouring elements.
inline indices dense_strides(const indices& length) {
  indices stride(length.size(), 1);
  for (std::size_t d = 1; d < length.size(); d++) stride[d] = stride[d - 1] * length[d - 1];
  return stride;
}

struct layout {
  indices length, stride;

  // From the lowest address that the array has.
  i64 place(const indices& index) const {
    i64 sum = 0;
    for (std::size_t d = 0; d < length.size(); d++) {
      const i64 s = stride[d], i = index[d];
      sum += s < 0 ? (length[d] - 1 - i) * -s : i * s;
    }
    return sum;
  }
  i64 cells() const {
    i64 sum = 1;
    for (std::size_t d = 0; d < length.size(); d++)
      sum += std::abs(i64(stride[d])) * std::max(length[d] - 1, 0);
    return sum;
  }
};

// The cells between the elements are NaN, so that reading or writing one shows. Every fourth seed
// gives zeros, whose signs depend on how a sum begins, every seventh an infinity here and there.
template <class T>
std::vector<T> filled(const layout& l, unsigned seed) {
  std::vector<T> cells(std::size_t(l.cells()), nan_value<T>());
  std::mt19937 random(seed);
  for_each_index(l.length, [&](const indices& i) {
    const T value = random_value<T>(random);
    const bool huge = seed % 7 == 0 && random() % 16 == 0;
    const real_of<T> factor = huge ? std::numeric_limits<real_of<T>>::infinity() : seed % 4 != 0;
    cells[std::size_t(l.place(i))] = factor * value;
  });
  return cells;
}

template <class Signature>
Signature* conv_entry(const std::string& name) {
  return entry<Signature>("qvx_conv_tq9_" + name);
}

// A task's description. Empty vectors aren't handed over.
struct conv_case {
  i32 kind = conv::convolve, mode = conv::direct;
  layout x, y, z;
  indices start, step;

  i32 rank() const { return i32(x.length.size()); }
  i64 start_at(std::size_t d) const {
    return !start.empty() ? start[d] : kind == conv::correlate ? 1 - x.length[d] : 0;
  }
  i64 step_at(std::size_t d) const { return step.empty() ? 1 : step[d]; }
};

inline const i32* given(const indices& vector) {
  return vector.empty() ? nullptr : vector.data();
}

// Elements of type T, arithmetic in W.
template <class T, class W>
conv_task* new_task(const conv_case& c) {
  const i32 domain = is_complex<T> ? conv::complex_data : conv::real_data;
  const i32 precision = std::is_same_v<real_of<T>, float> ? conv::single : conv::double_;
  const i32 internal = std::is_same_v<real_of<W>, float> ? conv::single : conv::double_;
  const auto edit = conv_entry<signature::edittask>("edittask");
  conv_task* task = nullptr;
  EXPECT_EQ(conv_entry<signature::newtask>("newtask")(&task, c.kind, 0, c.mode, domain, precision,
                                                      c.rank(), given(c.x.length),
                                                      given(c.y.length), given(c.z.length)),
            0);
  EXPECT_EQ(edit(task, conv::internal_precision_setting, &internal), 0);
  if (!c.start.empty()) edit(task, conv::start_setting, c.start.data());
  if (!c.step.empty()) edit(task, conv::decimation_setting, c.step.data());
  return task;
}

template <class T, class W>
i32 execute(const conv_case& c, const T* x, const T* y, T* z) {
  conv_task* task = new_task<T, W>(c);
  const i32 status = conv_entry<signature::exec>("exec")(task, x, given(c.x.stride), y,
                                                         given(c.y.stride), z, given(c.z.stride));
  EXPECT_EQ(conv_entry<signature::deletetask>("deletetask")(&task), 0);
  return status;
}

// Cases of any kind and layout whose results lie inside; strides have gaps, run backwards and are
// sometimes 0 for x and y.
class random_cases {
 public:
  explicit random_cases(unsigned seed) : random_(seed) {}

  conv_case next(int rank, i32 longest) {
    indices x, y;
    for (int d = 0; d < rank; d++)
      x.push_back(between(1, longest)), y.push_back(between(1, longest));
    return next(x, y);
  }

  conv_case next(const indices& x, const indices& y) {
    conv_case c;
    c.kind = between(1, 2);
    c.x.length = x, c.y.length = y;
    c.z.length = c.start = c.step = indices(x.size());
    for (std::size_t d = 0; d < x.size(); d++) {
      const i32 first = c.kind == conv::correlate ? 1 - x[d] : 0, last = first + x[d] + y[d] - 2;
      c.step[d] = std::max(between(-2, 3), 1);
      c.start[d] = between(0, 1) ? first : between(first, last);
      const i32 room = (last - c.start[d]) / c.step[d] + 1;
      c.z.length[d] = between(0, 1) ? room : between(1, room);
    }
    for (layout* l : {&c.x, &c.y, &c.z}) l->stride = strides(l->length, l != &c.z);
    return c;
  }

  i32 between(i32 least, i32 most) {
    return least + i32(random_() % std::uint32_t(most - least + 1));
  }

 private:
  indices strides(const indices& length, bool with_zeros) {
    indices stride = dense_strides(length);
    if (between(0, 2) == 0) return stride;
    i32 room = 1;
    for (std::size_t d = 0; d < length.size(); d++) {
      stride[d] = room * between(1, 2) * (between(0, 2) ? 1 : -1);
      room = std::abs(stride[d]) * length[d] + between(0, 1);
      if (with_zeros && between(0, 9) == 0) stride[d] = 0;
    }
    return stride;
  }

  std::mt19937 random_;
};

// Element types with the arithmetic's.
template <class T, class W>
struct precisions {
  using data = T;
  using sums = W;
};
using all_precisions = testing::Types<precisions<double, double>, precisions<float, double>,
                                      precisions<float, float>, precisions<cdouble, cdouble>,
                                      precisions<cfloat, cdouble>, precisions<cfloat, cfloat>>;

}  // namespace qvx::test
