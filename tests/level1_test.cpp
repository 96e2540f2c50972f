// Searches, norms, the construction of rotations, and the core's routines with 32-bit integers.
#include "level1_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class Level1Values : public testing::Test {};
TYPED_TEST_SUITE(Level1Values, all_types);
template <class T>
class Level1ComplexValues : public testing::Test {};
TYPED_TEST_SUITE(Level1ComplexValues, complex_types);

template <class T>
std::string with_result(const std::string& routine) {
  return (is_complex<T> ? mixed<T>(true) : std::string{letter<T>}) + routine;
}

template <class T>
real_of<T> magnitude(T x) {
  if constexpr (is_complex<T>)
    return std::fabs(x.re) + std::fabs(x.im);
  else
    return std::fabs(x);
}

TYPED_TEST(Level1Values, SearchesFindTheFirstPosition) {
  using T = TypeParam;
  const auto amax = level1<blas::amax<T>>(std::string{'i', letter<T>} + "amax");
  const auto amin = level1<blas::amax<T>>(std::string{'i', letter<T>} + "amin");
  std::mt19937 random(1);
  for (const i64 n : {0, 1, 2, 3, 5, 8, 17, 40, 1024, 1025, 2100})
    for (const i64 increment : {1, 2, 0, -1})
      for (int round = 0; round < 20; round++) {
        strided<T> x(n, increment, 1, round % 4);
        // Few different values, and some that are no numbers.
        for (i64 i = 0; i < n; i++) {
          x[i] = T(real_of<T>(int(random() % 7) - 3));
          if (random() % 16 == 0) x[i] = nan_value<T>();
          if (random() % 512 == 0) x[i] = T(real_of<T>(random() % 2 ? 5 : 0.25));
        }
        if (n > 0 && round % 8 == 0) x[n - 1] = T(6);
        i64 largest = 0, smallest = 0;
        for (i64 i = 1; i < n; i++) {
          if (magnitude(x[i]) > magnitude(x[largest])) largest = i;
          if (magnitude(x[i]) < magnitude(x[smallest])) smallest = i;
        }
        const bool found = n > 0 && increment > 0;
        ASSERT_EQ(amax(&n, x.data(), &increment), found ? largest + 1 : 0) << n;
        ASSERT_EQ(amin(&n, x.data(), &increment), found ? smallest + 1 : 0) << n;
      }
}

TYPED_TEST(Level1ComplexValues, MagnitudeOfOneNumber) {
  using T = TypeParam;
  const T z = {-3, 4};
  EXPECT_EQ(level1<blas::cabs1<T>>(std::string{letter<real_of<T>>} + "cabs1")(&z), 7);
}

TYPED_TEST(Level1Values, Norms) {
  using T = TypeParam;
  using R = real_of<T>;
  using limits = std::numeric_limits<R>;
  const auto nrm2 = level1<blas::asum<T>>("x" + with_result<T>("nrm2"));
  const R scales[] = {1, limits::max() / 64, std::sqrt(limits::min()) / 1000,
                      limits::denorm_min() * 64};
  for (const i64 n : lengths)
    for (const i64 increment : increments)
      for (const R scale : scales) {
        strided<T> x(n, increment, 1, 1);
        long double sum = 0;
        for (i64 i = 0; i < (increment ? n : 1); i++) x[i] = scale * x[i];
        for (i64 i = 0; i < n; i++) sum += std::norm(widen(x[i]));
        const auto expected = double(std::sqrt(sum));
        const double tolerance =
            std::max<double>(expected * limits::epsilon() * 2, limits::denorm_min());
        EXPECT_NEAR(double(nrm2(&n, x.data(), &increment)), expected, tolerance)
            << n << " " << scale;
      }
  const i64 n = 20, one = 1;
  std::vector<T> x(20, T(1));
  x[3] = x[17] = T(limits::infinity());
  EXPECT_EQ(nrm2(&n, x.data(), &one), limits::infinity());
  x[5] = nan_value<T>();
  EXPECT_TRUE(std::isnan(nrm2(&n, x.data(), &one)));
}

// In one piece, the sum of many squares would lose digits.
TYPED_TEST(Level1Values, NormsOfLongVectors) {
  using T = TypeParam;
  using R = real_of<T>;
  const auto nrm2 = level1<blas::asum<T>>("x" + with_result<T>("nrm2"));
  const i64 n = 500000;
  for (const i64 increment : {1, -2}) {
    strided<T> x(n, increment, 1);
    for (i64 i = 0; i < n; i++) x[i] = T(R(i < n / 2 ? 0.3 : 0.4));
    EXPECT_NEAR(nrm2(&n, x.data(), &increment) / 250, 1, 50 * std::numeric_limits<R>::epsilon());
  }
}

template <class R>
class Level1Rotations : public testing::Test {};
TYPED_TEST_SUITE(Level1Rotations, real_types);

TYPED_TEST(Level1Rotations, OfRealNumbers) {
  using R = TypeParam;
  const auto rotg = level1<blas::rotg<R>>(std::string{letter<R>} + "rotg");
  const R fifth = R(0.2), big = std::numeric_limits<R>::max() / 8;
  // a, b; r, z, c, s
  const R rows[][6] = {{0, 0, 0, 0, 1, 0},
                       {3, 4, 5, 1 / (3 * fifth), 3 * fifth, 4 * fifth},
                       {3 * big, 4 * big, 5 * big, 1 / (3 * fifth), 3 * fifth, 4 * fifth},
                       {4, -3, 5, -3 * fifth, 4 * fifth, -3 * fifth},
                       {-4, 3, -5, -3 * fifth, 4 * fifth, -3 * fifth},
                       {0, -2, -2, 1, 0, 1}};
  for (const auto& row : rows) {
    R a = row[0], b = row[1], c, s;
    rotg(&a, &b, &c, &s);
    EXPECT_FLOAT_EQ(float(a), float(row[2]));
    EXPECT_FLOAT_EQ(float(b), float(row[3]));
    EXPECT_FLOAT_EQ(float(c), float(row[4]));
    EXPECT_FLOAT_EQ(float(s), float(row[5]));
  }
}

TYPED_TEST(Level1Rotations, OfComplexNumbersOfAnySize) {
  using R = TypeParam;
  using T = complex<R>;
  using limits = std::numeric_limits<R>;
  const auto rotg = level1<blas::complex_rotg<T>>(letter<T> + std::string("rotg"));
  std::mt19937 random(1);
  const auto some = [&] {
    const int range = limits::max_exponent - 8;
    const int exponent = int(random() % unsigned(2 * range)) - range;
    return R(std::ldexp(1, exponent)) * random_value<T>(random);
  };
  for (int round = 0; round < 2000; round++) {
    const T a = round % 10 != 5 ? some() : T(0, 1), b = round % 10 ? some() : T(0);
    T r = a, s;
    R c;
    rotg(&r, &b, &c, &s);
    const auto wa = widen(a), wb = widen(b), ws = widen(s), wr = widen(r);
    const long double size = std::hypot(std::abs(wa), std::abs(wb)), near = 8 * limits::epsilon();
    EXPECT_NEAR(double(c * (long double)c + std::norm(ws)), 1, double(near));
    EXPECT_LE(std::abs((long double)c * wa + ws * wb - wr), near * size);
    EXPECT_LE(std::abs((long double)c * wb - std::conj(ws) * wa), near * size);
  }
  T a = T(0), s;
  const T b = {3, -4};
  R c;
  rotg(&a, &b, &c, &s);
  EXPECT_EQ(a, b);
  EXPECT_EQ(c, 0);
  EXPECT_EQ(s, T(1));
}

TYPED_TEST(Level1Rotations, Modified) {
  using R = TypeParam;
  const auto rotmg = level1<blas::rotmg<R>>(std::string{letter<R>} + "rotmg");
  const R old = 77, big = R(0x1p30), half = R(0.5), less = R(0.8);
  const struct {
    R d1, d2, x1, y1, new_d1, new_d2, new_x1, h[5];
  } rows[] = {
      {-1, 1, 1, 1, 0, 0, 0, {-1, 0, 0, 0, 0}},
      {1, 1, 2, 0, 1, 1, 2, {-2, old, old, old, old}},
      {1, 0, 2, 3, 1, 0, 2, {-2, old, old, old, old}},
      {1, -1, 1, 2, 0, 0, 0, {-1, 0, 0, 0, 0}},
      {1, 1, 2, 1, less, less, R(2.5), {0, old, -half, half, old}},
      {1, 1, 1, 2, less, less, R(2.5), {1, half, old, old, half}},
  };
  for (const auto& row : rows) {
    R d1 = row.d1, d2 = row.d2, x1 = row.x1, h[] = {old, old, old, old, old};
    rotmg(&d1, &d2, &x1, &row.y1, h);
    EXPECT_EQ(d1, row.new_d1);
    EXPECT_EQ(d2, row.new_d2);
    EXPECT_EQ(x1, row.new_x1);
    for (int i = 0; i < 5; i++) EXPECT_EQ(h[i], row.h[i]) << i;
  }
  // A weight that has grown too large gives H in full.
  R d1 = 1, d2 = big, x1 = 1, h[5];
  const R y1 = R(0x1p-20);
  rotmg(&d1, &d2, &x1, &y1, h);
  EXPECT_EQ(h[0], -1);
  EXPECT_EQ(h[1], 1);
  EXPECT_EQ(h[2], -R(0x1p-8));
  EXPECT_EQ(h[3], 1024);
  EXPECT_EQ(h[4], 4096);
  EXPECT_LT(d2, 0x1p24);
}

// Whatever it is given, the construction comes to an end.
TYPED_TEST(Level1Rotations, ModifiedAlwaysEnds) {
  using R = TypeParam;
  const auto rotmg = level1<blas::rotmg<R>>(std::string{letter<R>} + "rotmg");
  std::mt19937_64 random(1);
  const auto any = [&] {
    const auto bits = random();
    R value;
    std::memcpy(&value, &bits, sizeof value);
    return random() % 8 ? value : std::numeric_limits<R>::infinity();
  };
  for (int round = 0; round < 100000; round++) {
    R d1 = any(), d2 = any(), x1 = any(), y1 = any(), h[5];
    rotmg(&d1, &d2, &x1, &y1, h);
    // Weights that all but cancel each other.
    d1 = 1, x1 = R(1 + random() % 1000), y1 = R(1 + random() % 1000), d2 = -(x1 * x1) / (y1 * y1);
    rotmg(&d1, &d2, &x1, &y1, h);
    EXPECT_GE(d1, 0);
  }
}

// The names belong to the core. A look-up in the kernel library must find them there.
TYPED_TEST(Level1Values, CoreRoutinesWithShortIntegers) {
  using T = TypeParam;
  const i32 n = 5, two = 2, minus = -1;
  const T alpha = random_values<T>(1, 9)[0];
  strided<T> x(n, two, 1), y(n, minus, 2), expected(n, minus, 2);
  const auto name = [](const char* routine) {
    return std::string("qvx_blas_lp64_") + letter<T> + routine;
  };

  entry<blas::axpy<T, i32>>(name("axpy"))(&n, &alpha, x.data(), &two, y.data(), &minus);
  for (i64 i = 0; i < n; i++) expected[i] += alpha * x[i];
  y.expect_equal(expected);
  entry<blas::scal<T, T, i32>>(name("scal"))(&n, &alpha, y.data(), &minus);
  for (i64 i = 0; i < n; i++) expected[i] = alpha * expected[i];
  y.expect_equal(expected);

  T dot, expected_dot = T(0);
  if constexpr (is_complex<T>)
    entry<blas::complex_dot<T, i32>>(name("dotu"))(&dot, &n, x.data(), &two, y.data(), &minus);
  else
    dot = entry<blas::dot<T, T, i32>>(name("dot"))(&n, x.data(), &two, y.data(), &minus);
  for (i64 i = 0; i < n; i++) expected_dot += x[i] * y[i];
  EXPECT_LT(magnitude(dot - expected_dot), 1e-6);

  entry<blas::copy<T, i32>>(name("copy"))(&n, x.data(), &two, y.data(), &minus);
  for (i64 i = 0; i < n; i++) expected[i] = x[i];
  y.expect_equal(expected);
}

}  // namespace
