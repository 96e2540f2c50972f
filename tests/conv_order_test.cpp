// Direct sums add in a fixed order, which shows in their last bits. Here it is told once more, for
// one result at a time.
#include "conv_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

enum pairing { in_turn, neighbours, alternate };

// Of the products 0, 1, ... number t goes to partial sum t mod `partials`, in whole blocks and from
// a length on; the others follow. Four products may be added as pairs.
struct rule {
  int partials;
  std::size_t from, block;
  pairing four = in_turn;
};

struct rules {
  rule common, line, row;
};

enum layout_case { dense, strided_correlation, strided_convolution };

const rule one_by_one = {1, 1, 1}, two = {2, 2, 2}, four = {4, 4, 4}, two_from_5 = {2, 5, 2},
           two_from_8 = {2, 8, 8}, four_from_8 = {4, 8, 8}, eight_from_8 = {8, 8, 8};

rule with(rule r, pairing of_four) {
  r.four = of_four;
  return r;
}

template <class T, class W>
const rules order[3];
template <>
const rules order<double, double>[3] = {{two, two_from_5, two_from_5},
                                        {two, four_from_8, four_from_8},
                                        {two, four_from_8, four_from_8}};
template <>
const rules order<float, double>[3] = {{four, four_from_8, four_from_8},
                                       {two, four_from_8, four_from_8},
                                       {four, four_from_8, four_from_8}};
template <>
const rules order<float, float>[3] = {{four, with(eight_from_8, neighbours), eight_from_8},
                                      {four, eight_from_8, eight_from_8},
                                      {four, with(eight_from_8, neighbours), eight_from_8}};
template <>
const rules order<cdouble, cdouble>[3] = {{one_by_one, one_by_one, two_from_5},
                                          {one_by_one, one_by_one, two_from_5},
                                          {one_by_one, one_by_one, two_from_5}};
template <>
const rules order<cfloat, cdouble>[3] = {
    {two, one_by_one, one_by_one}, {two, one_by_one, one_by_one}, {two, one_by_one, one_by_one}};
template <>
const rules order<cfloat, cfloat>[3] = {
    {two, two_from_8, two_from_8},
    {two, with(two_from_8, alternate), with(two_from_8, alternate)},
    {two, two_from_8, with(two_from_8, alternate)}};

template <class W>
W add(W total, const std::vector<W>& p, const rule& r) {
  if (p.size() == 4 && r.four == neighbours) return total + ((p[0] + p[1]) + (p[2] + p[3]));
  if (p.size() == 4 && r.four == alternate) return total + ((p[0] + p[2]) + (p[1] + p[3]));
  const std::size_t partials = std::size_t(r.partials);
  const std::size_t shared = p.size() < r.from ? 0 : p.size() / r.block * r.block;
  if (shared > 0) {
    std::vector<W> s(partials, W(0));
    s[0] = total;
    for (std::size_t t = 0; t < shared; t++) s[t % partials] += p[t];
    for (std::size_t half = partials / 2; half > 0; half /= 2)
      for (std::size_t i = 0; i < half; i++) s[i] += s[i + half];
    total = s[0];
  }
  for (std::size_t t = shared; t < p.size(); t++) total += p[t];
  return total;
}

// A convolution is the correlation of its shorter operand, flipped, with the other one.
template <class T, class W>
class reference {
 public:
  reference(const conv_case& c, const std::vector<T>& x, const std::vector<T>& y)
      : case_(c), a_(c.x), b_(c.y), a_cells_(x), b_cells_(y) {
    const bool convolution = c.kind == conv::convolve;
    for (std::size_t d = 0; d < a_.length.size(); d++) start_.push_back(c.start_at(d));
    if (convolution) {
      if (count(c.x) > count(c.y)) std::swap(a_, b_), std::swap(a_cells_, b_cells_);
      for (std::size_t d = 0; d < start_.size(); d++) start_[d] -= a_.length[d] - 1;
    }
    flipped_ = convolution;
    const double a = count(a_), b = count(b_), z = count(c.z);
    bool a_dense = convolution || a_.stride[0] == 1, b_dense = b_.stride[0] == 1;
    const bool copied = convolution ? z * a > 2 * b : 2 * b <= a * z && 2 * a <= b * z;
    if (copied) a_dense |= !packed(a_), b_dense |= !packed(b_);
    rules_ = order<T, W>[a_dense && b_dense ? dense
                         : convolution      ? strided_convolution
                                            : strided_correlation];
  }

  T operator()(const indices& m) const { return T(start_.size() == 1 ? line(m[0]) : planes(m)); }

 private:
  struct span {
    i64 begin, end;
  };

  static double count(const layout& l) {
    double product = 1;
    for (const i32 n : l.length) product *= n;
    return product;
  }
  static bool packed(const layout& l) {
    const indices stride = dense_strides(l.length);
    const auto from = l.length.size() > 1;
    return std::equal(l.stride.begin() + from, l.stride.end(), stride.begin() + from);
  }

  i64 lag(std::size_t d, i64 m) const { return start_[d] + m * case_.step_at(d); }
  span overlap(std::size_t d, i64 m) const {
    return {std::max<i64>(0, -lag(d, m)), std::min<i64>(a_.length[d], b_.length[d] - lag(d, m))};
  }
  // What four neighbours have in common; nothing if the last group isn't whole.
  span common(std::size_t d, i64 m) const {
    const i64 first = m / 4 * 4;
    if (first + 3 >= case_.z.length[d]) return {0, 0};
    span s = overlap(d, first);
    for (int i = 1; i < 4; i++) {
      const span other = overlap(d, first + i);
      s = {std::max(s.begin, other.begin), std::min(s.end, other.end)};
    }
    return s;
  }

  W product(const indices& m, const indices& i) const {
    indices a = i, b = i;
    for (std::size_t d = 0; d < i.size(); d++) {
      if (flipped_) a[d] = a_.length[d] - 1 - i[d];
      b[d] += i32(lag(d, m[d]));
    }
    return W(a_cells_[std::size_t(a_.place(a))]) * W(b_cells_[std::size_t(b_.place(b))]);
  }

  // Short sums begin with their first product, as the sign of a zero tells.
  W one_sum(i64 m, span s) const {
    std::vector<W> p;
    for (i64 i = s.begin; i < s.end; i++) p.push_back(product({i32(m)}, {i32(i)}));
    if (p.empty()) return W(0);
    const real_of<W> minus = -real_of<W>(0);
    W zero = W(0);
    if (p.size() <= 4) zero = minus_zero(minus);
    return add(zero, p, rules_.line);
  }
  static W minus_zero(real_of<W> minus) {
    if constexpr (is_complex<W>)
      return {minus, minus};
    else
      return minus;
  }

  W line(i64 m) const {
    const span own = overlap(0, m), shared = common(0, m);
    if (shared.begin >= shared.end) return one_sum(m, own);
    std::vector<W> p;
    for (i64 i = shared.begin; i < shared.end; i++) p.push_back(product({i32(m)}, {i32(i)}));
    const W sum = add(W(0), p, rules_.common);
    return (sum + one_sum(m, {own.begin, shared.begin})) + one_sum(m, {shared.end, own.end});
  }

  // Calls body for every plane of a that counts.
  void each_plane(const indices& m, const std::function<void(const indices& first)>& body) const {
    indices length, first;
    for (std::size_t d = 0; d < m.size(); d++) {
      const span s = overlap(d, m[d]);
      first.push_back(i32(s.begin));
      length.push_back(d < 2 ? 1 : i32(s.end - s.begin));
    }
    for_each_index(length, [&](indices i) {
      for (std::size_t d = 0; d < i.size(); d++) i[d] += first[d];
      body(i);
    });
  }
  std::vector<W> row(const indices& m, indices i, i64 number) const {
    std::vector<W> p;
    i[1] = i32(number);
    for (const i64 end = overlap(0, m[0]).end; i[0] < end; i[0]++) p.push_back(product(m, i));
    return p;
  }
  W plane_by_plane(W total, const indices& m, span rows) const {
    if (rows.begin < rows.end)
      each_plane(m, [&](const indices& first) {
        W sum = W(0);
        for (i64 r = rows.begin; r < rows.end; r++) sum = add(sum, row(m, first, r), rules_.row);
        total += sum;
      });
    return total;
  }

  W planes(const indices& m) const {
    const span own = overlap(1, m[1]), shared = common(1, m[1]);
    if (shared.begin >= shared.end) return plane_by_plane(W(0), m, own);
    W total = W(0);
    each_plane(m, [&](const indices& first) {
      for (i64 r = shared.begin; r < shared.end; r++)
        for (const W& p : row(m, first, r)) total += p;
    });
    total = plane_by_plane(total, m, {own.begin, shared.begin});
    return plane_by_plane(total, m, {shared.end, own.end});
  }

  const conv_case& case_;
  layout a_, b_;
  std::vector<T> a_cells_, b_cells_;
  std::vector<i64> start_;
  bool flipped_;
  rules rules_;
};

template <class P>
class ConvOrder : public testing::Test {
 protected:
  using T = typename P::data;
  using W = typename P::sums;

  void expect_order(const conv_case& c, unsigned seed) {
    const auto x = filled<T>(c.x, seed), y = filled<T>(c.y, seed + 1);
    std::vector<T> expected = filled<T>(c.z, seed + 2);
    guarded<T> z(expected);
    const reference<T, W> result(c, x, y);
    for_each_index(c.z.length,
                   [&](const indices& m) { expected[std::size_t(c.z.place(m))] = result(m); });
    ASSERT_EQ((execute<T, W>(c, x.data(), y.data(), z.data())), 0);
    for (i64 i = 0; i < z.size(); i++)
      ASSERT_TRUE(same_bits(z[i], expected[std::size_t(i)])) << "cell " << i << " of " << z.size();
  }
};
TYPED_TEST_SUITE(ConvOrder, all_precisions);

TYPED_TEST(ConvOrder, Lines) {
  random_cases cases(1);
  for (unsigned i = 0; i < 3000; i++) {
    SCOPED_TRACE(i);
    ASSERT_NO_FATAL_FAILURE(this->expect_order(cases.next(1, i % 10 ? 12 : 70), i));
  }
}

TYPED_TEST(ConvOrder, Planes) {
  random_cases cases(2);
  for (unsigned i = 0; i < 1000; i++) {
    SCOPED_TRACE(i);
    ASSERT_NO_FATAL_FAILURE(this->expect_order(cases.next(2, i % 10 ? 8 : 20), i));
    ASSERT_NO_FATAL_FAILURE(this->expect_order(cases.next(3, 5), i));
    ASSERT_NO_FATAL_FAILURE(this->expect_order(cases.next(4 + int(i % 4), 2), i));
  }
  for (unsigned i = 0; i < 100; i++) {
    SCOPED_TRACE(i);
    ASSERT_NO_FATAL_FAILURE(this->expect_order(cases.next({14, 11, 2}, {3, 5, 1}), i));
  }
}

}  // namespace
