// Copies, transpositions and sums of matrices against the formula for each element.
#include "qvx/trans.h"

#include "support.h"
#include "trans/in_place.h"

namespace {

using namespace qvx;
using namespace qvx::test;

constexpr char letters[] = {'N', 't', 'R', 'c'};
constexpr char orderings[] = {'r', 'C'};

bool transposes(char letter) {
  return letter == 't' || letter == 'c';
}

// An element of op(X) by its letter.
template <class T>
T element(char letter, T x) {
  return letter == 'R' || letter == 'c' ? conj(x) : x;
}

// The same times alpha, but a transposition doesn't multiply by one.
template <class T>
T copied(char letter, T alpha, T x) {
  return transposes(letter) && alpha == T(1) ? element(letter, x) : alpha * element(letter, x);
}

// Where element (i, j) lies.
struct layout {
  char ordering;
  i64 ld, stride = 1;

  i64 operator()(i64 i, i64 j) const {
    return ordering == 'C' ? j * ld + i * stride : i * ld + j * stride;
  }
  i64 size(i64 rows, i64 columns) const { return (*this)(rows - 1, columns - 1) + 1; }
};

template <class T>
struct Trans : testing::Test {
  static auto routine(const std::string& name) { return "qvx_trans_tq9_qvx_" + name; }
  static std::string typed(const std::string& name) { return routine(letter<T> + name); }

  static T value(double re, double im) {
    if constexpr (is_complex<T>)
      return {real_of<T>(re), real_of<T>(im)};
    else
      return T(re);
  }
  const T alphas_[2] = {T(1), value(0.7, -0.6)};

  void SetUp() override { core::threads().most = 1; }
  void TearDown() override { core::threads().most = 1; }

  static void expect_equal(guarded<T>& actual, const std::vector<T>& expected) {
    for (i64 i = 0; i < actual.size(); i++)
      ASSERT_TRUE(same_bits(actual[i], expected[std::size_t(i)])) << "element " << i;
  }
};
TYPED_TEST_SUITE(Trans, all_types);

struct shape {
  i64 rows, columns;
};
constexpr shape shapes[] = {{1, 1}, {1, 9}, {6, 1}, {5, 7}, {35, 18}, {97, 130}};

TYPED_TEST(Trans, CopiesAndTranspositions) {
  using T = TypeParam;
  const auto plain = entry<signature::omatcopy<T>>(this->typed("omatcopy"));
  const auto strided = entry<signature::omatcopy2<T>>(this->typed("omatcopy2"));
  const auto sequential = entry<signature::omatcopy2<T>>(this->typed("omatcopy2_seq"));
  for (const auto& [rows, columns] : shapes)
    for (const char ordering : orderings)
      for (const char letter : letters)
        for (const T alpha : this->alphas_)
          for (const i64 stride : {1, 2}) {
            const bool across = transposes(letter);
            const i64 length = ordering == 'C' ? rows : columns;
            const i64 length_there = across ? rows + columns - length : length;
            const i64 stride_there = 2 * stride - 1;
            const layout a{ordering, stride * length + (ordering == 'C'), stride};
            const layout b{ordering, stride_there * length_there + (letter == 'R'), stride_there};
            const auto from = random_values<T>(a.size(rows, columns));
            const auto old =
                random_values<T>(across ? b.size(columns, rows) : b.size(rows, columns), 2);
            auto expected = old;
            for (i64 i = 0; i < rows; i++)
              for (i64 j = 0; j < columns; j++)
                expected[std::size_t(across ? b(j, i) : b(i, j))] =
                    copied(letter, alpha, from[std::size_t(a(i, j))]);
            SCOPED_TRACE(testing::Message() << rows << " x " << columns << ' ' << ordering << letter
                                            << " stride " << stride);
            for (const int threads : {1, 3}) {
              core::threads().most = threads;
              guarded<T> to(old, threads);
              if (stride == 1)
                plain(ordering, letter, rows, columns, alpha, from.data(), a.ld, to.data(), b.ld);
              else
                strided(ordering, letter, rows, columns, alpha, from.data(), a.ld, a.stride,
                        to.data(), b.ld, b.stride);
              ASSERT_NO_FATAL_FAILURE(this->expect_equal(to, expected));
            }
            guarded<T> to(old);
            sequential(ordering, letter, rows, columns, alpha, from.data(), a.ld, a.stride,
                       to.data(), b.ld, b.stride);
            ASSERT_NO_FATAL_FAILURE(this->expect_equal(to, expected));
          }
}

// More than the caches hold, so lines are asked for ahead.
TYPED_TEST(Trans, LargeTranspositions) {
  using T = TypeParam;
  const auto copy = entry<signature::omatcopy<T>>(this->typed("omatcopy"));
  const auto add = entry<signature::omatadd<T>>(this->typed("omatadd"));
  const i64 rows = 1500, columns = 1450;
  const T one(1);
  const auto a = random_values<T>(rows * columns), b = random_values<T>(rows * columns, 2);
  std::vector<T> copied(a.size()), sum(a.size());
  copy('C', 'T', rows, columns, one, a.data(), rows, copied.data(), columns);
  add('C', 'T', 'N', columns, rows, one, a.data(), rows, one, b.data(), columns, sum.data(),
      columns);
  i64 wrong = 0;
  for (i64 i = 0; i < rows; i++)
    for (i64 j = 0; j < columns; j++) {
      const auto from = std::size_t(i + j * rows), to = std::size_t(j + i * columns);
      wrong += !same_bits(copied[to], a[from]) || !same_bits(sum[to], one * a[from] + one * b[to]);
    }
  EXPECT_EQ(wrong, 0);
}

TYPED_TEST(Trans, InPlace) {
  using T = TypeParam;
  const auto imatcopy = entry<signature::imatcopy<T>>(this->typed("imatcopy"));
  const memory_balance balance;
  // Orders above 64 with and without a border, and shapes that only fit with other lines.
  constexpr shape all[] = {{1, 1},   {1, 9},   {9, 1},   {5, 7},  {35, 18},
                           {16, 16}, {19, 19}, {80, 80}, {97, 97}};
  for (const auto& [rows, columns] : all)
    for (const char ordering : orderings)
      for (const char letter : letters)
        for (const T alpha : this->alphas_)
          for (const i64 more_there : {0, 1, 4})
            for (const i64 more : {0, 3})
              for (const int way : {0, 1, 2}) {  // plainly, without memory, with threads
                const bool across = transposes(letter);
                const i64 length = ordering == 'C' ? rows : columns;
                const layout a{ordering, length + more};
                const layout b{ordering, (across ? rows + columns - length : length) + more_there};
                const i64 size = std::max(a.size(rows, columns),
                                          across ? b.size(columns, rows) : b.size(rows, columns));
                const auto old = random_values<T>(size);
                guarded<T> cells(old, way);
                core::threads().most = way == 2 ? 3 : 1;
                if (way == 1) core::refuse_requests(1, 1);
                imatcopy(ordering, letter, rows, columns, alpha, cells.data(), a.ld, b.ld);
                core::refuse_requests(0, 0);
                for (i64 i = 0; i < rows; i++)
                  for (i64 j = 0; j < columns; j++)
                    ASSERT_TRUE(same_bits(cells[across ? b(j, i) : b(i, j)],
                                          copied(letter, alpha, old[std::size_t(a(i, j))])))
                        << rows << " x " << columns << ' ' << ordering << letter << " from " << a.ld
                        << " to " << b.ld << ", way " << way << ", element " << i << ' ' << j;
              }
}

TYPED_TEST(Trans, Sums) {
  using T = TypeParam;
  const auto omatadd = entry<signature::omatadd<T>>(this->typed("omatadd"));
  const T alpha = this->alphas_[1], beta = this->value(-0.3, 0.8);
  for (const auto& [rows, columns] : shapes)
    for (const char ordering : orderings)
      for (const char letter_a : letters)
        for (const char letter_b : letters)
          for (const i64 gap : {0, 1}) {
            const i64 length = ordering == 'C' ? rows : columns, other = rows + columns - length;
            const layout a{ordering, (transposes(letter_a) ? other : length) + gap};
            const layout b{ordering, (transposes(letter_b) ? other : length) + 2 * gap};
            const auto place = [](const layout& x, char letter, i64 i, i64 j) {
              return std::size_t(transposes(letter) ? x(j, i) : x(i, j));
            };
            const auto x = random_values<T>(std::max(a.size(rows, columns), a.size(columns, rows)));
            const auto y =
                random_values<T>(std::max(b.size(rows, columns), b.size(columns, rows)), 2);
            const auto expect = [&](guarded<T>& c, const layout& at, std::vector<T> expected) {
              for (i64 i = 0; i < rows; i++)
                for (i64 j = 0; j < columns; j++)
                  expected[std::size_t(at(i, j))] =
                      alpha * element(letter_a, x[place(a, letter_a, i, j)]) +
                      beta * element(letter_b, y[place(b, letter_b, i, j)]);
              SCOPED_TRACE(testing::Message()
                           << rows << " x " << columns << ' ' << ordering << letter_a << letter_b);
              this->expect_equal(c, expected);
            };
            const layout at{ordering, length + 3};
            const auto old = random_values<T>(at.size(rows, columns), 3);
            guarded<T> c(old, 1);
            omatadd(ordering, letter_a, letter_b, rows, columns, alpha, x.data(), a.ld, beta,
                    y.data(), b.ld, c.data(), at.ld);
            ASSERT_NO_FATAL_FAILURE(expect(c, at, old));
            if (!transposes(letter_a)) {
              guarded<T> over_a(x);
              omatadd(ordering, letter_a, letter_b, rows, columns, alpha, over_a.data(), a.ld, beta,
                      y.data(), b.ld, over_a.data(), a.ld);
              ASSERT_NO_FATAL_FAILURE(expect(over_a, a, x));
            }
            if (!transposes(letter_b)) {
              guarded<T> over_b(y);
              omatadd(ordering, letter_a, letter_b, rows, columns, alpha, x.data(), a.ld, beta,
                      over_b.data(), b.ld, over_b.data(), b.ld);
              ASSERT_NO_FATAL_FAILURE(expect(over_b, b, y));
            }
          }
}

// Multiplied by one, a signalling NaN would become a quiet one, and an infinity would spoil the
// other part of a complex number.
TYPED_TEST(Trans, TranspositionsMoveWhatIsNotScaled) {
  using T = TypeParam;
  using R = real_of<T>;
  const R infinity = std::numeric_limits<R>::infinity();
  const R signal = std::numeric_limits<R>::signaling_NaN();
  const auto copy = entry<signature::omatcopy<T>>(this->typed("omatcopy"));
  const auto in_place = entry<signature::imatcopy<T>>(this->typed("imatcopy"));
  for (const i64 n : {10, 16, 80})
    for (const char letter : {'T', 'C'}) {
      std::vector<T> a(std::size_t(n * n), this->value(infinity, 1)), b(a);
      a[1] = this->value(signal, -0.0);
      const T there = letter == 'C' ? conj(a[1]) : a[1], other = letter == 'C' ? conj(a[0]) : a[0];
      copy('R', letter, n, n, T(1), a.data(), n, b.data(), n);
      in_place('R', letter, n, n, T(1), a.data(), n, n);
      for (const auto& result : {a, b}) {
        EXPECT_TRUE(same_bits(result[std::size_t(n)], there)) << letter << n;
        EXPECT_TRUE(same_bits(result[0], other)) << letter << n;
      }
    }
  T a = this->value(infinity, 1), b;
  copy('R', 'N', 1, 1, T(1), &a, 1, &b, 1);
  in_place('R', 'N', 1, 1, T(1), &a, 1, 1);
  for (const T& result : {a, b}) EXPECT_EQ(result != result, is_complex<T>);
}

TYPED_TEST(Trans, SumsReadOperandsWithZeroFactors) {
  using T = TypeParam;
  const T nan = nan_value<T>(), one = T(1);
  T c = one;
  const auto omatadd = entry<signature::omatadd<T>>(this->typed("omatadd"));
  omatadd('R', 'N', 'N', 1, 1, one, &one, 1, T(0), &nan, 1, &c, 1);
  EXPECT_NE(c, c);
}

TYPED_TEST(Trans, UnknownLettersAndEmptyMatrices) {
  using T = TypeParam;
  const auto copy = entry<signature::omatcopy<T>>(this->typed("omatcopy"));
  const auto in_place = entry<signature::imatcopy<T>>(this->typed("imatcopy"));
  const auto add = entry<signature::omatadd<T>>(this->typed("omatadd"));
  const auto a = random_values<T>(6), old = random_values<T>(6, 2);
  const T two = T(2);
  const auto expect = [&](const std::vector<T>& expected, auto call) {
    guarded<T> cells(old);
    call(cells.data());
    this->expect_equal(cells, expected);
  };
  struct call {
    char ordering, letter;
    i64 rows, columns;
  };
  for (const auto& [ordering, letter, rows, columns] : {call{'R', 'X', 2, 2},
                                                        {'X', 'T', 2, 3},
                                                        {'X', 'N', 2, 2},
                                                        {'R', 'N', 0, 2},
                                                        {'C', 'T', 2, 0}}) {
    expect(old, [&](T* b) { copy(ordering, letter, rows, columns, two, a.data(), 3, b, 3); });
    expect(old, [&](T* b) { in_place(ordering, letter, rows, columns, two, b, 3, 3); });
  }
  for (const char letter : {'X', '\0'}) {
    expect(old, [&](T* c) { add('R', letter, 'N', 2, 2, two, &a[0], 2, two, &a[0], 2, c, 2); });
    expect(old, [&](T* c) { add('R', 'N', letter, 2, 2, two, &a[0], 2, two, &a[0], 2, c, 2); });
  }
  // Where the ordering makes no difference in place, any letter will do; a sum takes it for rows.
  expect({old[0], old[2], old[1], old[3], old[4], old[5]},
         [&](T* b) { in_place('X', 'T', 2, 2, T(1), b, 2, 2); });
  expect({old[0] * two, old[1] * two, old[2] * two, old[3] * two, old[4], old[5]},
         [&](T* b) { in_place('X', 'N', 2, 2, two, b, 2, 2); });
  expect({a[0] * two, a[1] * two, a[2] * two, old[3], old[4], old[5]},
         [&](T* c) { add('X', 'N', 'N', 1, 3, T(1), &a[0], 3, T(1), &a[0], 3, c, 3); });
}

// A core may finish the border itself, so the shares leave it alone.
TYPED_TEST(Trans, SharesOfASquare) {
  using T = TypeParam;
  constexpr i64 side = 64 / sizeof(T);
  for (const i64 n : {side - 1, side, 3 * side + 2, 9 * side, 10 * side + 1})
    for (const int threads : {1, 2, 5}) {
      const i64 ld = n + 3, whole = n / side * side;
      const auto old = random_values<T>(n * ld);
      auto expected = old;
      for (i64 i = 0; i < whole; i++)
        for (i64 j = 0; j < whole; j++)
          expected[std::size_t(i * ld + j)] = old[std::size_t(j * ld + i)];
      guarded<T> cells(old);
      for (int t = threads - 1; t >= 0; t--)
        trans::transpose_share<T>(n, cells.data(), ld, t, threads);
      ASSERT_NO_FATAL_FAILURE(this->expect_equal(cells, expected)) << n << ' ' << threads;
    }
}

}  // namespace
