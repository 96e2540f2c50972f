#include "level1_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

// Holds call(n, x, incx, y, incy) against step(x, y, whole) on one pair of elements after the
// other. `whole` elements stand side by side and fill a vector of the processor.
template <class T, class Call, class Step>
void expect_steps(Call call, Step step, std::vector<i64> increments_of_y = {1, 2, 0, -1, -3}) {
  std::vector<i64> all_lengths(std::begin(lengths), std::end(lengths));
  all_lengths.push_back(33003);  // more than the caches nearby hold
  for (const i64 n : all_lengths)
    for (const i64 incx : increments)
      for (const i64 incy : increments_of_y)
        for (const int shift : {0, 1, 3}) {
          if (n > 1000 && (incx != 1 || incy != 1 || shift != 3)) continue;
          strided<T> x(n, incx, 1, shift), y(n, incy, 2, shift / 2), expected_x(n, incx, 1),
              expected_y(n, incy, 2);
          call(&n, x.data(), &incx, y.data(), &incy);
          const i64 width = 16 / sizeof(T), whole = incx == 1 && incy == 1 ? n / width * width : 0;
          for (i64 i = 0; i < n; i++) step(expected_x[i], expected_y[i], i < whole);
          ASSERT_NO_FATAL_FAILURE(x.expect_equal(expected_x));
          ASSERT_NO_FATAL_FAILURE(y.expect_equal(expected_y));
        }
}

template <class T>
class Level1 : public testing::Test {
 protected:
  using R = real_of<T>;
  const std::string letter_ = {letter<T>};
  const T one_ = T(1), zero_ = T(0), minus_zero_ = T(-R(0)), nan_ = nan_value<T>();
  const T alpha_ = value(0.7, -0.6), beta_ = value(-0.3, 0.8);

  static T value(double re, double im) {
    if constexpr (is_complex<T>)
      return {R(re), R(im)};
    else
      return R(re);
  }

  // a + b * c, where complex parts add the halves of the product one after the other.
  static T add_halves(T a, T b, T c) {
    if constexpr (is_complex<T>)
      return {a.re + b.re * c.re - b.im * c.im, a.im + b.re * c.im + b.im * c.re};
    else
      return a + b * c;
  }
};
TYPED_TEST_SUITE(Level1, all_types);

TYPED_TEST(Level1, Axpy) {
  using T = TypeParam;
  const auto axpy = level1<blas::axpy<T>>("x" + this->letter_ + "axpy");
  for (const T alpha : {this->alpha_, this->zero_, this->minus_zero_})
    expect_steps<T>([&](const i64* n, T* x, const i64* incx, T* y,
                        const i64* incy) { axpy(n, &alpha, x, incx, y, incy); },
                    [&](T& x, T& y, bool whole) {
                      if (alpha == T(0)) return;
                      y = whole ? this->add_halves(y, alpha, x) : y + alpha * x;
                    },
                    {1, 2, -1, -3});
  const i64 n = 5, one = 1;
  strided<T> x(n, 1, 1), y(n, 1, 2);
  x[0] = this->nan_;
  axpy(&n, &this->zero_, x.data(), &one, y.data(), &one);
  EXPECT_EQ(y[0], y[0]);
  axpy(&n, &this->nan_, x.data(), &one, y.data(), &one);
  for (i64 i = 0; i < n; i++) EXPECT_NE(y[i], y[i]);
}

TYPED_TEST(Level1, Axpby) {
  using T = TypeParam;
  const auto axpby = level1<blas::axpby<T>>("x" + this->letter_ + "axpby");
  const T zero = this->zero_;
  const std::pair<T, T> factors[] = {{this->alpha_, this->beta_},
                                     {zero, this->beta_},
                                     {this->alpha_, this->minus_zero_},
                                     {this->alpha_, this->one_},
                                     {zero, this->one_}};
  for (const auto& [alpha, beta] : factors)
    expect_steps<T>(
        [&](const i64* n, T* x, const i64* incx, T* y, const i64* incy) {
          // With a factor of zero y isn't read.
          if (beta == zero && *incy != 0)
            for (i64 i = 0; i < *n; i++) y[i * std::abs(*incy)] = this->nan_;
          axpby(n, &alpha, x, incx, &beta, y, incy);
        },
        [&](T& x, T& y, bool whole) {
          if (beta == zero)
            y = alpha * x;
          else if (alpha != zero || beta != this->one_)
            y = whole && std::is_same_v<T, cdouble> ? alpha * x + beta * y
                                                    : this->add_halves(alpha * x, beta, y);
        });
  // A zero alpha still multiplies x, unless nothing is to change.
  const i64 one = 1;
  const T x = T(std::numeric_limits<real_of<T>>::infinity());
  T y = this->one_;
  axpby(&one, &zero, &x, &one, &this->one_, &y, &one);
  EXPECT_EQ(y, this->one_);
  axpby(&one, &zero, &x, &one, &this->beta_, &y, &one);
  EXPECT_NE(y, y);
}

TYPED_TEST(Level1, CopyAndSwap) {
  using T = TypeParam;
  expect_steps<T>(level1<blas::copy<T>>("x" + this->letter_ + "copy"),
                  [](T& x, T& y, bool) { y = x; });
  expect_steps<T>(level1<blas::swap<T>>("x" + this->letter_ + "swap"),
                  [](T& x, T& y, bool) { std::swap(x, y); });
}

// Factors of the elements' type, and real ones for complex elements.
template <class T, class S>
void expect_scaling(const std::string& name, S alpha) {
  const auto scal = level1<blas::scal<T, S>>(name);
  expect_steps<T>(
      [&](const i64* n, T*, const i64*, T* y, const i64* incy) { scal(n, &alpha, y, incy); },
      [&](T&, T& y, bool) { y = alpha * y; });
}

TYPED_TEST(Level1, Scal) {
  using T = TypeParam;
  for (const T alpha : {this->alpha_, this->zero_, this->one_})
    expect_scaling<T>(this->letter_ + "scal", alpha);
  if constexpr (is_complex<T>) {
    const real_of<T> alpha = this->beta_.re;
    expect_scaling<T>(mixed<T>() + "scal", alpha);
  }
}

TYPED_TEST(Level1, Rot) {
  using T = TypeParam;
  using R = real_of<T>;
  const R c = R(0.6), real_s = R(0.8);
  const auto expect = [&](const std::string& name, const auto& s, auto step) {
    const auto rot = level1<blas::rot<T, std::remove_cvref_t<decltype(s)>>>("x" + name + "rot");
    expect_steps<T>([&](const i64* n, T* x, const i64* incx, T* y,
                        const i64* incy) { rot(n, x, incx, y, incy, &c, &s); },
                    step);
  };
  expect(is_complex<T> ? mixed<T>() : this->letter_, real_s, [&](T& x, T& y, bool) {
    const T old = x;
    x = c * x + real_s * y;
    y = c * y - real_s * old;
  });
  if constexpr (is_complex<T>) {
    const T s = {R(0.48), R(-0.64)};
    expect(this->letter_, s, [&](T& x, T& y, bool) {
      const T u = x, v = y;
      x.re = c * u.re + s.re * v.re - s.im * v.im;
      y.re = c * v.re - s.re * u.re - s.im * u.im;
      if (std::is_same_v<T, cdouble>) {
        x.im = c * u.im + s.re * v.im + s.im * v.re;
        y.im = c * v.im - s.re * u.im + s.im * u.re;
      } else {
        x.im = c * u.im + s.im * v.re + s.re * v.im;
        y.im = c * v.im + s.im * u.re - s.re * u.im;
      }
    });
  }
}

TYPED_TEST(Level1, SparseUpdatesAndMoves) {
  using T = TypeParam;
  const i64 indices[] = {7, 2, 7, 1, 4, 7, 9};  // one-based, unsorted, repeated
  const auto run = [&](const std::string& name, auto call, auto step) {
    for (const i64 count : {-1, 0, 1, 7}) {
      strided<T> x(7, 1, 1), y(9, 1, 2), expected_x(7, 1, 1), expected_y(9, 1, 2);
      call(&count, x.data(), y.data());
      for (i64 i = 0; i < count; i++) step(expected_x[i], expected_y[indices[i] - 1]);
      SCOPED_TRACE(name);
      x.expect_equal(expected_x);
      y.expect_equal(expected_y);
    }
  };
  const std::string& p = this->letter_;
  const auto axpyi = level1<blas::axpyi<T>>(p + "axpyi");
  for (const T alpha : {this->alpha_, this->minus_zero_})
    run(
        "axpyi", [&](const i64* n, T* x, T* y) { axpyi(n, &alpha, x, indices, y); },
        [&](T& x, T& y) { y = alpha == T(0) ? y : y + alpha * x; });

  run(
      "gthr",
      [&](const i64* n, T* x, T* y) { level1<blas::gthr<T>>(p + "gthr")(n, y, x, indices); },
      [](T& x, T& y) { x = y; });
  run(
      "gthrz",
      [&](const i64* n, T* x, T* y) { level1<blas::gthrz<T>>(p + "gthrz")(n, y, x, indices); },
      [](T& x, T& y) { x = std::exchange(y, T(0)); });
  run(
      "sctr",
      [&](const i64* n, T* x, T* y) { level1<blas::sctr<T>>(p + "sctr")(n, x, indices, y); },
      [](T& x, T& y) { y = x; });

  if constexpr (!is_complex<T>) {
    const auto roti = level1<blas::roti<T>>(p + "roti");
    const T sine = T(0.8);
    for (const T cosine : {T(0.6), T(1)})
      run(
          "roti", [&](const i64* n, T* x, T* y) { roti(n, x, indices, y, &cosine, &sine); },
          [&](T& x, T& y) {
            const T old = x;
            x = cosine * x + sine * y;
            y = cosine * y - sine * old;
          });
  }
}

// Multiplied by one or by zero, a signalling NaN would not keep its bits.
TYPED_TEST(Level1, NeutralFactorsTouchNothing) {
  using T = TypeParam;
  const T signal = T(std::numeric_limits<real_of<T>>::signaling_NaN()), one = T(1), zero = T(0);
  const i64 n = 3, step = 1, indices[] = {1, 2, 3};
  std::vector<T> x(3, signal), y(3, signal);
  level1<blas::axpyi<T>>(this->letter_ + "axpyi")(&n, &zero, x.data(), indices, y.data());
  if constexpr (!is_complex<T>)
    level1<blas::roti<T>>(this->letter_ + "roti")(&n, x.data(), indices, y.data(), &one, &zero);
  if constexpr (std::is_same_v<T, double>)
    level1<blas::scal<T>>("dscal")(&n, &one, x.data(), &step);
  for (const auto& v : {x, y})
    for (const T& element : v) EXPECT_TRUE(same_bits(element, signal));
}

template <class T>
class Level1Real : public Level1<T> {};
TYPED_TEST_SUITE(Level1Real, real_types);

TYPED_TEST(Level1Real, Rotm) {
  using T = TypeParam;
  const auto rotm = level1<blas::rotm<T>>(this->letter_ + "rotm");
  const T none = nan_value<T>(), h11 = T(0.6), h21 = T(-0.3), h12 = T(0.2), h22 = T(0.7);
  // The flag, the entries as given, and H as it counts.
  const T rows[][9] = {{-1, h11, h21, h12, h22, h11, h12, h21, h22},
                       {T(-0.5), h11, h21, h12, h22, h11, h12, h21, h22},
                       {0, none, h21, h12, none, 1, h12, h21, 1},
                       {1, h11, none, none, h22, h11, 1, -1, h22},
                       {none, h11, none, none, h22, h11, 1, -1, h22},
                       {-2, none, none, none, none, 1, 0, 0, 1}};
  for (const auto& row : rows)
    expect_steps<T>([&](const i64* n, T* x, const i64* incx, T* y,
                        const i64* incy) { rotm(n, x, incx, y, incy, row); },
                    [&](T& x, T& y, bool) {
                      const T old = x;
                      x = row[5] * x + row[6] * y;
                      y = row[7] * old + row[8] * y;
                    });
}

}  // namespace
