#include "conv_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

// Sums by their definition in wider precision. The seed 1 gives no zeros.
template <class T, class W>
void expect_values(const conv_case& c) {
  const auto x = filled<T>(c.x, 1), y = filled<T>(c.y, 2);
  std::vector<T> before(std::size_t(c.z.cells()), nan_value<T>());
  guarded<T> z(before);
  ASSERT_EQ((execute<T, W>(c, x.data(), y.data(), z.data())), 0);
  const auto norm = [](const layout& l, const std::vector<T>& cells) {
    long double sum = 0;
    for_each_index(l.length, [&](const indices& i) {
      sum += std::norm(std::complex<long double>(widen(cells[std::size_t(l.place(i))])));
    });
    return std::sqrt(sum);
  };
  const long double epsilon = std::numeric_limits<real_of<W>>::epsilon(),
                    bound = 10 * epsilon * norm(c.x, x) * norm(c.y, y);
  std::vector<bool> written(std::size_t(z.size()));
  for_each_index(c.z.length, [&](const indices& m) {
    wide<T> sum = 0;
    indices first, length, partner(m.size());
    for (std::size_t d = 0; d < m.size(); d++) {
      const i64 k = c.start_at(d) + m[d] * c.step_at(d), nx = c.x.length[d], ny = c.y.length[d];
      const bool flipped = c.kind == conv::convolve;
      const i64 begin = std::max<i64>(0, flipped ? k - ny + 1 : -k);
      const i64 end = std::min(nx, flipped ? k + 1 : ny - k);
      first.push_back(i32(begin)), length.push_back(i32(end - begin));
    }
    for_each_index(length, [&](indices i) {
      for (std::size_t d = 0; d < m.size(); d++) {
        i[d] += first[d];
        const i64 k = c.start_at(d) + m[d] * c.step_at(d);
        partner[d] = i32(c.kind == conv::convolve ? k - i[d] : k + i[d]);
      }
      sum += widen(x[std::size_t(c.x.place(i))]) * widen(y[std::size_t(c.y.place(partner))]);
    });
    const auto place = c.z.place(m);
    const long double rounding = std::numeric_limits<real_of<T>>::epsilon() * std::abs(sum);
    written[std::size_t(place)] = true;
    EXPECT_LE(std::abs(widen(z[place]) - sum), bound + rounding) << "place " << place;
  });
  for (i64 i = 0; i < z.size(); i++)
    EXPECT_TRUE(written[std::size_t(i)] || same_bits(z[i], before[0])) << "gap " << i;
}

template <class P>
class Conv : public testing::Test {
 protected:
  using T = typename P::data;
  using W = typename P::sums;

  void expect_cases(const std::vector<std::pair<indices, indices>>& lengths, int rounds) {
    const memory_balance balance;
    random_cases cases(3);
    for (const auto& [x, y] : lengths)
      for (int i = 0; i < rounds; i++)
        for (const i32 mode : {conv::automatic, conv::direct, conv::by_fft}) {
          conv_case c = cases.next(x, y);
          c.mode = mode;
          SCOPED_TRACE(testing::Message()
                       << "x " << testing::PrintToString(x) << ", y " << testing::PrintToString(y)
                       << ", mode " << mode << ", round " << i);
          expect_values<T, W>(c);
          if (testing::Test::HasFailure()) return;
        }
  }
};
TYPED_TEST_SUITE(Conv, all_precisions);

// Sums and transforms meet at 512 results and at 64 elements; much longer lines go in parts.
TYPED_TEST(Conv, Lines) {
  this->expect_cases({{{1}, {1}},
                      {{9}, {40}},
                      {{300}, {212}},
                      {{300}, {213}},
                      {{600}, {63}},
                      {{64}, {449}},
                      {{64}, {900}},
                      {{2000}, {65}}},
                     6);
}

TYPED_TEST(Conv, Arrays) {
  this->expect_cases({{{1, 1}, {1, 1}},
                      {{3, 3}, {30, 20}},
                      {{9, 8}, {17, 19}},
                      {{20, 1}, {11, 7}},
                      {{5, 4, 6}, {7, 3, 5}},
                      {{3, 4, 2, 3}, {2, 4, 5, 3}},
                      {{2, 1, 2, 3, 2, 1, 2}, {1, 3, 2, 2, 1, 2, 2}}},
                     6);
}

// However the core shares out the work.
TYPED_TEST(Conv, Threads) {
  using T = typename TypeParam::data;
  using W = typename TypeParam::sums;
  random_cases cases(4);
  for (int i = 0; i < 4; i++) {
    conv_case c = cases.next({7, 9, 1 + i % 3}, {11, 6, 5});
    c.mode = conv::by_fft;
    const auto x = filled<T>(c.x, 1), y = filled<T>(c.y, 2);
    std::vector<T> z(std::size_t(c.z.cells()), T(0)), shared = z;
    EXPECT_EQ((execute<T, W>(c, x.data(), y.data(), z.data())), 0);
    core::threads() = {3, false};
    EXPECT_EQ((execute<T, W>(c, x.data(), y.data(), shared.data())), 0);
    core::threads() = {};
    for (std::size_t k = 0; k < z.size(); k++) ASSERT_TRUE(same_bits(z[k], shared[k])) << k;
  }
}

}  // namespace
