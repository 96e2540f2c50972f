// Products in every inner precision against plain loops over the rows. Those in extra precision get
// whole numbers whose sums no double can hold, and exact integers as the oracle.
#include "qvx/xblas.h"

#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::test;
using namespace qvx::xblas;

template <class T>
auto routine(const std::string& name) {
  return std::string("qvx_xblas_tq9_blas_") + letter<T> + name;
}

template <class T, class N>
using like = std::conditional_t<is_complex<T>, complex<N>, N>;

enum kind { general, banded, symmetric, hermitian };

struct options {
  kind matrix;
  i32 code;  // of the transposition or the triangle
  i64 m, n, kl, ku;
  bool two;
  i64 incx, incy;
  double alpha, beta;
  i32 precision;
};

// One call with its data. What must not be read is NaN.
template <class T>
class product {
 public:
  explicit product(const options& o)
      : o_(o),
        across_(o.matrix < symmetric && o.code != no_transpose),
        rows_(across_ ? o.n : o.m),
        columns_(across_ ? o.m : o.n),
        lda_(o.matrix == banded ? o.kl + o.ku + 2 : o.m + 1),
        a_(std::size_t(lda_ * o.n), nan_value<T>()),
        head_(vector(columns_, o.incx, 2)),
        tail_(vector(columns_, o.incx, 3)),
        y_(vector(rows_, o.incy, 4)) {
    const auto values = numbers(o.m * o.n, 1);
    for (i64 j = 0; j < o.n; j++)
      for (i64 i = 0; i < o.m; i++)
        if (T* place = stored(i, j)) {
          *place = values[std::size_t(i + j * o.m)];
          if constexpr (is_complex<T>)
            if (o.matrix == hermitian && i == j) place->im = nan_value<real_of<T>>();
        }
  }

  void expect() {
    const bool short_cut = o_.matrix == general || (o_.matrix >= symmetric && !o_.two);
    const bool reads_matrix = !short_cut || o_.alpha != 0;
    const bool reads_y = o_.beta != 0 || !short_cut || (o_.matrix != general && o_.alpha != 1);
    std::vector<T> expected = y_;
    for (i64 i = 0; i < rows_; i++)
      expected[place(i, rows_, o_.incy)] = o_.precision == extra ? result<__int128>(i)
                                           : o_.precision == single_precision
                                               ? result<real_of<T>>(i)
                                               : result<double>(i);
    if (!reads_matrix) poison(a_), poison(head_), poison(tail_);
    if (!reads_y)
      for (i64 i = 0; i < rows_; i++) y_[place(i, rows_, o_.incy)] = nan_value<T>();
    guarded<T> y(y_);
    call(y.data());
    for (i64 i = 0; i < y.size(); i++)
      ASSERT_EQ(y[i], expected[std::size_t(i)])
          << i << " matrix " << o_.matrix << " code " << o_.code << ' ' << o_.m << " x " << o_.n
          << " band " << o_.kl << ' ' << o_.ku << " two " << o_.two << " increments " << o_.incx
          << ' ' << o_.incy << " factors " << o_.alpha << ' ' << o_.beta << " precision "
          << o_.precision;
    if (o_.beta != 0 || !reads_y) return;
    poison(y_), call(y_.data());  // Here a zero is a factor like others.
    EXPECT_NE(y_[0], y_[0]) << " matrix " << o_.matrix << " two " << o_.two;
  }

  // After change(options, lda) y must stay as it was.
  template <class Change>
  void expect_refusal(Change change) {
    change(o_, lda_);
    guarded<T> y(y_);
    call(y.data());
    for (i64 i = 0; i < y.size(); i++) ASSERT_TRUE(same_bits(y[i], y_[std::size_t(i)])) << i;
  }

  // The first result for a matrix of numbers whose sum overflows.
  T overflow() {
    std::fill(a_.begin(), a_.end(), T(std::numeric_limits<real_of<T>>::max()));
    std::fill(head_.begin(), head_.end(), T(1));
    tail_ = head_;
    std::fill(y_.begin(), y_.end(), T(0));
    call(y_.data());
    return y_[0];
  }

 private:
  std::vector<T> numbers(i64 count, unsigned seed) const {
    auto values = random_values<T>(count, seed, o_.precision == extra);
    if (o_.precision == extra && seed < 3)
      for (std::size_t i = 0; i < values.size(); i += 2) values[i] *= T(1 << 20) * T(1 << 15);
    return values;
  }
  std::vector<T> vector(i64 length, i64 increment, unsigned seed) const {
    return numbers(std::max<i64>((length - 1) * std::abs(increment) + 1, 0), seed);
  }
  static std::size_t place(i64 i, i64 length, i64 increment) {
    return std::size_t(increment < 0 ? (i - length + 1) * increment : i * increment);
  }
  static void poison(std::vector<T>& values) {
    std::fill(values.begin(), values.end(), nan_value<T>());
  }

  // Where element (i, j) of A stands, or null.
  T* stored(i64 i, i64 j) {
    if (o_.matrix == banded)
      return i - j > o_.kl || j - i > o_.ku ? nullptr : &a_[std::size_t(o_.ku + i - j + j * lda_)];
    if (o_.matrix >= symmetric && (o_.code == upper ? i > j : i < j)) return nullptr;
    return &a_[std::size_t(i + j * lda_)];
  }
  // Element (i, j) of op(A), if there is one.
  bool element(i64 i, i64 j, T& value) {
    if (across_) std::swap(i, j);
    const T* found = stored(i, j);
    const bool mirrored = !found && o_.matrix >= symmetric;
    if (mirrored) found = stored(j, i);
    if (!found) return false;
    value = *found;
    if constexpr (is_complex<T>)
      if (o_.matrix == hermitian) {
        if (i == j) value.im = 0;
        if (mirrored != (o_.code != upper && o_.code != lower)) value = conj(value);
      }
    if (across_ && o_.code == conjugate_transpose) value = conj(value);
    return true;
  }

  template <class N>
  T result(i64 row) {
    using number = like<T, N>;
    number head(0), tail(0);
    for (i64 j = 0; j < columns_; j++) {
      T value;
      if (!element(row, j, value)) continue;
      const std::size_t at = place(j, columns_, o_.incx);
      head = head + number(value) * number(head_[at]);
      tail = tail + number(value) * number(tail_[at]);
    }
    const number alpha{N(o_.alpha)}, beta{N(o_.beta)};
    const number sum = !o_.two                  ? head * alpha
                       : o_.matrix >= symmetric ? (head + tail) * alpha
                                                : head * alpha + tail * alpha;
    const number total = sum + number(y_[place(row, rows_, o_.incy)]) * beta;
    if constexpr (is_complex<T>)
      return {real_of<T>(double(total.re)), real_of<T>(double(total.im))};
    else
      return T(double(total));
  }

  void call(T* y) {
    const T alpha = T(real_of<T>(o_.alpha)), beta = T(real_of<T>(o_.beta));
    const i32 *code = &o_.code, *precision = &o_.precision;
    const i64 *m = &o_.m, *n = &o_.n, *kl = &o_.kl, *ku = &o_.ku, *incx = &o_.incx,
              *incy = &o_.incy, *lda = &lda_;
    const T *a = a_.data(), *head = head_.data(), *tail = tail_.data();
    if (o_.matrix == general && o_.two)
      entry<signature::gemv2_x<T>>(routine<T>("gemv2_x"))(code, m, n, &alpha, a, lda, head, tail,
                                                          incx, &beta, y, incy, precision);
    else if (o_.matrix == general)
      entry<signature::gemv_x<T>>(routine<T>("gemv_x"))(code, m, n, &alpha, a, lda, head, incx,
                                                        &beta, y, incy, precision);
    else if (o_.matrix == banded && o_.two)
      entry<signature::gbmv2_x<T>>(routine<T>("gbmv2_x"))(code, m, n, kl, ku, &alpha, a, lda, head,
                                                          tail, incx, &beta, y, incy, precision);
    else if (o_.matrix == banded)
      entry<signature::gbmv_x<T>>(routine<T>("gbmv_x"))(code, m, n, kl, ku, &alpha, a, lda, head,
                                                        incx, &beta, y, incy, precision);
    else if (o_.two)
      entry<signature::symv2_x<T>>(routine<T>(o_.matrix == symmetric ? "symv2_x" : "hemv2_x"))(
          code, n, &alpha, a, lda, head, tail, incx, &beta, y, incy, precision);
    else
      entry<signature::symv_x<T>>(routine<T>(o_.matrix == symmetric ? "symv_x" : "hemv_x"))(
          code, n, &alpha, a, lda, head, incx, &beta, y, incy, precision);
  }

  options o_;
  bool across_;
  i64 rows_, columns_, lda_;
  std::vector<T> a_, head_, tail_, y_;
};

template <class T>
struct Xblas : testing::Test {
  // All precisions, one or two vectors, increments and factors.
  static void expect(kind matrix, i32 code, i64 m, i64 n, i64 kl = 0, i64 ku = 0) {
    for (const i32 precision : {single_precision, double_precision, indigenous, extra})
      for (const bool two : {false, true})
        for (const auto& [incx, incy] : {std::pair<i64, i64>{1, 1}, {-2, 3}, {3, -1}})
          for (const double alpha : {0, 1, 3})
            for (const double beta : {0, 1, -2}) {
              // A single vector wants to know what a Hermitian triangle is.
              if (matrix == hermitian && !two && code != upper && code != lower) continue;
              product<T> one({matrix, code, m, n, kl, ku, two, incx, incy, alpha, beta, precision});
              ASSERT_NO_FATAL_FAILURE(one.expect());
            }
  }
};
TYPED_TEST_SUITE(Xblas, all_types);

TYPED_TEST(Xblas, General) {
  for (const i32 trans : {111, 112, 113, 5})
    for (const auto& [m, n] : {std::pair<i64, i64>{1, 1}, {0, 3}, {27, 5}, {6, 19}})
      this->expect(general, trans, m, n);
}

TYPED_TEST(Xblas, Band) {
  struct band {
    i64 m, n, kl, ku;
  };
  for (const i32 trans : {111, 112, 113})
    for (const auto& [m, n, kl, ku] : {band{1, 1, 0, 0},
                                       {9, 4, 0, 0},
                                       {5, 14, 1, 2},
                                       {23, 21, 2, 15},
                                       {9, 8, 1, 4},
                                       {40, 17, 19, 3}})
      this->expect(banded, trans, m, n, kl, ku);
}

TYPED_TEST(Xblas, Triangle) {
  for (const i32 uplo : {121, 122, 5})
    for (const i64 n : {1, 6, 21}) {
      this->expect(symmetric, uplo, n, n);
      if (is_complex<TypeParam>) this->expect(hermitian, uplo, n, n);
    }
}

TYPED_TEST(Xblas, SenselessArgumentsLeaveTheResult) {
  using change = void (*)(options&, i64&);
  constexpr change anywhere[] = {[](options& o, i64&) { o.precision = 210; },
                                 [](options& o, i64&) { o.precision = 215; },
                                 [](options& o, i64&) { o.incx = 0; },
                                 [](options& o, i64&) { o.incy = 0; },
                                 [](options& o, i64&) { o.n = 0; },
                                 [](options& o, i64& lda) { lda = o.matrix == banded ? 5 : 3; }};
  constexpr change sizes[] = {[](options& o, i64&) { o.m = -1; }};
  constexpr change bands[] = {
      [](options& o, i64&) { o.code = 110; }, [](options& o, i64&) { o.code = 114; },
      [](options& o, i64&) { o.kl = -1; },    [](options& o, i64&) { o.kl = 4; },
      [](options& o, i64&) { o.ku = -1; },    [](options& o, i64&) { o.ku = 4; }};
  const auto expect = [](kind matrix, i32 code, const auto& changes) {
    for (const bool two : {false, true})
      for (const change& c : changes) {
        product<TypeParam> one({matrix, code, 4, 4, 2, 3, two, 1, 1, 3, 2, double_precision});
        ASSERT_NO_FATAL_FAILURE(one.expect_refusal(c)) << matrix << ' ' << &c - &changes[0];
      }
  };
  for (const i32 trans : {111, 112}) {
    expect(general, trans, anywhere), expect(general, trans, sizes);
    expect(banded, trans, anywhere), expect(banded, trans, sizes), expect(banded, trans, bands);
  }
  expect(symmetric, upper, anywhere);
  if (!is_complex<TypeParam>) return;
  expect(hermitian, lower, anywhere);
  product<TypeParam> one({hermitian, lower, 4, 4, 0, 0, false, 1, 1, 3, 2, double_precision});
  one.expect_refusal([](options& o, i64&) { o.code = 120; });
}

// Without its leading digits a sum shows the steps that made it.
TEST(XblasExtra, TakesEveryStepOfItsSums) {
  auto a = random_values<double>(5, 14), x = random_values<double>(5, 15);
  for (double& value : a) value /= 3;
  for (double& value : x) value /= 7;
  const auto multiply = [&](double alpha, double beta, double y) {
    const i64 n = i64(a.size()), one = 1;
    const i32 trans = no_transpose, precision = extra;
    entry<signature::gemv_x<double>>(routine<double>("gemv_x"))(
        &trans, &one, &n, &alpha, a.data(), &one, x.data(), &one, &beta, &y, &one, &precision);
    return y;
  };
  a.push_back(-multiply(1, 0, 0)), x.push_back(1);
  EXPECT_EQ(multiply(1 / 3., -1, multiply(1 / 3., 0, 0)), -0x1.8d3e58ebaeba8p-118);
}

template <class T>
struct XblasComplex : testing::Test {};
TYPED_TEST_SUITE(XblasComplex, complex_types);

// An infinity times (1, 0) has no imaginary part any more.
TYPED_TEST(XblasComplex, FactorsOfOne) {
  const struct {
    kind matrix;
    i32 code;
    bool two;
    double beta;
    bool multiplies;
  } cases[] = {{general, 111, false, 0, false},   {general, 111, false, 2, true},
               {general, 111, true, 2, false},    {banded, 111, false, 0, true},
               {banded, 111, true, 0, true},      {symmetric, 121, false, 0, false},
               {symmetric, 121, false, 2, false}, {symmetric, 121, true, 0, true}};
  for (const auto& c : cases) {
    product<TypeParam> one(
        {c.matrix, c.code, 2, 2, 1, 1, c.two, 1, 1, 1, c.beta, single_precision});
    const TypeParam y = one.overflow();
    EXPECT_TRUE(std::isinf(y.re)) << c.matrix << c.two << c.beta;
    EXPECT_EQ(std::isnan(y.im), c.multiplies) << c.matrix << c.two << c.beta;
  }
}

TYPED_TEST(XblasComplex, HermitianDiagonalIsReal) {
  using T = TypeParam;
  using R = real_of<T>;
  const i32 uplo = lower;
  const i64 n = 1;
  const T a = {2, nan_value<R>()}, x = {1, std::numeric_limits<R>::infinity()}, one = 1, zero = 0;
  for (const i32 precision : {single_precision, double_precision, extra}) {
    T y = one;
    entry<signature::symv_x<T>>(routine<T>("hemv_x"))(&uplo, &n, &one, &a, &n, &x, &n, &zero, &y,
                                                      &n, &precision);
    EXPECT_EQ(y.re, 2);
  }
}

}  // namespace
