#include <numbers>

#include "fft_engine/complex_lines.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::test;
using wide_complex = std::complex<long double>;

// exp(-2 pi i k / n)
wide_complex root_of_unity(i64 k, i64 n) {
  return std::polar<long double>(1, -2 * std::numbers::pi_v<long double> * (k % n) / n);
}

template <class R>
std::vector<wide_complex> transformed(const std::vector<complex<R>>& x, bool forward) {
  const i64 n = i64(x.size());
  std::vector<wide_complex> roots(x.size()), result(x.size());
  for (i64 k = 0; k < n; k++) roots[k] = root_of_unity(forward ? k : n - k, n);
  for (i64 k = 0; k < n; k++)
    for (i64 j = 0; j < n; j++) result[k] += roots[j * k % n] * widen(x[j]);
  return result;
}

// Root of the mean squared error, relative to the values.
template <class R, class Value>
R error(const std::vector<wide_complex>& expected, Value value) {
  long double wrong = 0, all = 0;
  for (std::size_t k = 0; k < expected.size(); k++) {
    wrong += std::norm(expected[k] - widen(value(i64(k))));
    all += std::norm(expected[k]);
  }
  return R(std::sqrt(wrong / all));
}

template <class R>
constexpr R tolerance = 8 * std::numeric_limits<R>::epsilon();

template <class R>
class transform {
 public:
  transform(fft_kind kind, i64 length, bool crowded = false) {
    const fft_places places = {true, true, {crowded, crowded}};
    EXPECT_EQ(fft_dft_spec_init(&spec_, kind, length, places), fft_status::done) << length;
    work_.resize(std::size_t(fft_dft_spec_buffer_size(*spec_)));
  }
  transform(const transform&) = delete;
  ~transform() { fft_dft_spec_free(spec_); }

  const fft_dft_spec<R>& operator*() const { return *spec_; }
  void* work() { return work_.data(); }

 private:
  fft_dft_spec<R>* spec_ = nullptr;
  std::vector<char> work_;
};

template <class R>
class Fft : public testing::Test {};
using precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(Fft, precisions);

const std::vector<i64> lengths = [] {
  std::vector<i64> n{89,  97,  100,  105,  128,  240,  243,  256,
                     298, 360, 1001, 1024, 1331, 2048, 2100, 4099};
  for (i64 i = 1; i <= 70; i++) n.push_back(i);
  return n;
}();

TYPED_TEST(Fft, ComplexOfAnyLength) {
  using R = TypeParam;
  for (i64 n : lengths) {
    transform<R> spec(fft_kind::complex, n);
    const auto x = random_values<complex<R>>(n, unsigned(n));
    for (bool forward : {true, false}) {
      const auto run = [&](const complex<R>* from, complex<R>* to) {
        fft_dft_lines(*spec, fft_values(from), fft_values(to), 1, forward, 1, spec.work());
      };
      const auto expected = transformed(x, forward);
      guarded<complex<R>> y(x), z(x, 1);
      run(x.data(), y.data());
      EXPECT_LT(error<R>(expected, [&](i64 k) { return y[k]; }), tolerance<R>) << n << forward;
      run(z.data(), z.data());
      EXPECT_EQ(std::memcmp(y.data(), z.data(), n * sizeof y[0]), 0) << "in place " << n;
    }
  }
}

// Real values have exactly conjugate results. Only those of length 37, a convolution of 4 by 9
// values, can differ in their last bits.
TYPED_TEST(Fft, ShortSpectraOfRealValuesAreConjugate) {
  using R = TypeParam;
  const i64 lines = 100;  // Differences are rare.
  for (i64 n = 2; n <= 64; n++) {
    if (n == 37) continue;
    transform<R> spec(fft_kind::complex, n);
    const auto x = random_values<R>(n * lines);
    std::vector<complex<R>> y(x.begin(), x.end());
    const auto rows = fft_values(y.data(), 1, n);
    fft_dft_lines(*spec, rows, rows, lines, true, 1, spec.work());
    i64 different = 0;
    for (i64 t = 0; t < lines; t++)
      for (i64 k = 1; k < n; k++)
        different += y[std::size_t(t * n + k)] != conj(y[std::size_t((t + 1) * n - k)]);
    EXPECT_EQ(different, 0) << n;
  }
}

TYPED_TEST(Fft, RealOfAnyLength) {
  using R = TypeParam;
  for (i64 n : lengths) {
    transform<R> spec(fft_kind::real, n);
    const auto x = random_values<R>(n, unsigned(n));
    const auto expected = transformed(std::vector<complex<R>>(x.begin(), x.end()), true);
    for (auto layout : {fft_layout::perm, fft_layout::pack, fft_layout::ccs}) {
      const i64 size = layout == fft_layout::ccs ? n / 2 * 2 + 2 : n;
      guarded<R> y(std::vector(size, nan_value<R>())), z(std::vector(size, R(0)));
      std::copy(x.begin(), x.end(), z.data());
      fft_dft_fwd_r<R>(*spec, {x.data(), 1, 0}, {y.data(), 1, 0}, 1, layout, 1, spec.work());
      fft_dft_fwd_r<R>(*spec, {z.data(), 1, 0}, {z.data(), 1, 0}, 1, layout, 1, spec.work());
      EXPECT_EQ(std::memcmp(y.data(), z.data(), size * sizeof(R)), 0) << "in place " << n;

      const auto value = [&](i64 k) -> complex<R> {
        const bool last = 2 * k == n;
        if (layout == fft_layout::ccs) return {y[2 * k], y[2 * k + 1]};
        if (k == 0) return y[0];
        if (layout == fft_layout::pack || n % 2) return {y[2 * k - 1], last ? 0 : y[2 * k]};
        return last ? complex<R>(y[1]) : complex<R>(y[2 * k], y[2 * k + 1]);
      };
      const std::vector half(expected.begin(), expected.begin() + n / 2 + 1);
      EXPECT_LT(error<R>(half, value), tolerance<R>) << n;

      if (layout == fft_layout::ccs) {
        y[1] = nan_value<R>();
        if (n % 2 == 0) y[n + 1] = nan_value<R>();
      }
      guarded<R> back(std::vector(n, nan_value<R>()));
      fft_dft_bwd_r<R>(*spec, {y.data(), 1, 0}, {back.data(), 1, 0}, 1, layout, 1 / R(n),
                       spec.work());
      fft_dft_bwd_r<R>(*spec, {y.data(), 1, 0}, {y.data(), 1, 0}, 1, layout, 1 / R(n), spec.work());
      EXPECT_EQ(std::memcmp(y.data(), back.data(), n * sizeof(R)), 0) << "in place " << n;
      const std::vector<wide_complex> original(x.begin(), x.end());
      EXPECT_LT(error<R>(original, [&](i64 k) { return back[k]; }), tolerance<R>) << n;
    }
  }
}

// Where three values are all that isn't zero, any result is soon told.
TYPED_TEST(Fft, LongLengths) {
  using R = TypeParam;
  for (i64 n : {4096, 5040, 65536, 100000, 120011, 1 << 18, 3 << 18, 1 << 20, 1 << 22}) {
    transform<R> spec(fft_kind::complex, n);
    const i64 places[] = {1, n / 3, n - 2};
    std::vector<complex<R>> x(n), y(n);
    for (i64 place : places) x[place] = {R(1), R(0.5)};
    for (bool forward : {true, false}) {
      fft_dft_row<R>(*spec, x.data(), y.data(), forward, 1, spec.work());
      std::vector<wide_complex> expected;
      for (i64 k = 0; k < n; k += n / 500) {
        expected.emplace_back();
        for (i64 place : places)
          expected.back() += widen(x[place]) * root_of_unity((forward ? place : n - place) * k, n);
      }
      EXPECT_LT(error<R>(expected, [&](i64 i) { return y[i * (n / 500)]; }), tolerance<R>) << n;
    }
  }
}

TYPED_TEST(Fft, SpectraInTheOrderOfReversedDigits) {
  using R = TypeParam;
  const bool single = sizeof(R) == 4;
  const i64 n = single ? 2100 : 8400;  // 4 3 5 5 7 and 4 4 3 5 5 7
  transform<R> natural(fft_kind::complex, n), reversed(fft_kind::unordered, n);
  const auto x = random_values<complex<R>>(n, 1);
  std::vector<complex<R>> y(n), z(x);
  fft_dft_row<R>(*natural, x.data(), y.data(), true, 1, natural.work());
  fft_dft_row<R>(*reversed, z.data(), z.data(), true, 1, reversed.work());
  const i64 unit = single ? 1 : 4;
  EXPECT_EQ(z[1], y[n / 4]);
  EXPECT_EQ(z[12 * unit], y[35]);
  EXPECT_EQ(z[300 * unit], y[1]);
  fft_dft_row<R>(*reversed, z.data(), z.data(), false, 1 / R(n), reversed.work());
  const std::vector<wide_complex> original = [&] {
    std::vector<wide_complex> wide;
    for (auto value : x) wide.push_back(widen(value));
    return wide;
  }();
  EXPECT_LT(error<R>(original, [&](i64 i) { return z[i]; }), tolerance<R>);

  for (i64 length : {single ? 1980 : 4950, 8192, 53 * 97 * 2}) {
    transform<R> spec(fft_kind::unordered, length);
    std::vector<complex<R>> impulse(length);
    impulse[1] = 1;
    fft_dft_row<R>(*spec, impulse.data(), impulse.data(), true, 1, spec.work());
    EXPECT_NEAR(impulse[1].im, -2 * std::numbers::pi / double(length), 1e-6) << length;
  }
}

// Neighbouring columns and rows: each the same as one line after the other.
TYPED_TEST(Fft, ManyLines) {
  using R = TypeParam;
  for (i64 n : {1, 2, 5, 16, 30, 97, 128, 360})
    for (i64 count : {1, 2, 3, 7, 8, 17, 40}) {
      transform<R> spec(fft_kind::complex, n, count % 2);  // crowded columns go another way
      const auto x = random_values<complex<R>>(n * count, unsigned(n));
      std::vector<complex<R>> rows(n * count);
      for (i64 t = 0; t < count; t++)
        fft_dft_row<R>(*spec, &x[t * n], &rows[t * n], false, R(0.25), spec.work());
      const auto check = [&](const char* what, auto value) {
        for (i64 t = 0; t < count; t++) {
          std::vector<wide_complex> expected(n);
          for (i64 k = 0; k < n; k++) expected[k] = widen(rows[t * n + k]);
          const auto line = [&](i64 k) { return value(t, k); };
          ASSERT_LT(error<R>(expected, line), tolerance<R>) << what << ' ' << n << ' ' << t;
        }
      };
      const auto columns = [&](const std::vector<complex<R>>& from) {
        std::vector<complex<R>> to(from.size());
        for (i64 i = 0; i < n * count; i++) to[i % n * count + i / n] = from[i];
        return to;
      };

      guarded<complex<R>> y(columns(x));
      const auto lines = fft_values(y.data(), count, 1);
      if (fft_dft_lines(*spec, lines, lines, count, false, R(0.25), spec.work()))
        check("columns", [&](i64 t, i64 k) { return y[k * count + t]; });

      const i64 apart = n + 3;
      guarded<complex<R>> z(std::vector(apart * count, complex<R>(0)));
      fft_dft_lines(*spec, fft_values(x.data(), 1, n), fft_values(z.data(), 1, apart), count, false,
                    R(0.25), spec.work());
      check("rows", [&](i64 t, i64 k) { return z[t * apart + k]; });
    }
}

// Rows of reals have the same bits in every layout, and long ones of odd length alone, too.
TYPED_TEST(Fft, RealRowsHaveTheSameBitsInEveryLayout) {
  using R = TypeParam;
  const i64 rows = 3;
  for (i64 n : {33, 47, 63, 64, 75, 99, 256, 4100}) {
    transform<R> spec(fft_kind::real, n);
    const i64 row = n + 2;
    const auto x = random_values<R>(row * rows, unsigned(n));
    const auto run = [&](fft_layout layout, i64 at_once) {
      auto spectrum = x, back = x;
      for (i64 t = 0; t < rows; t += at_once) {
        const i64 distance = at_once > 1 ? row : 0;
        R *const y = &spectrum[t * row], *const z = &back[t * row];
        fft_dft_fwd_r<R>(*spec, {&x[t * row], 1, distance}, {y, 1, distance}, at_once, layout, 1,
                         spec.work());
        fft_dft_bwd_r<R>(*spec, {y, 1, distance}, {z, 1, distance}, at_once, layout, 1,
                         spec.work());
      }
      return back;
    };
    const auto expected = run(fft_layout::ccs, rows);
    EXPECT_EQ(run(fft_layout::perm, rows), expected) << n;
    EXPECT_EQ(run(fft_layout::pack, rows), expected) << n;
    if (n % 2 && n > 64) {
      EXPECT_EQ(run(fft_layout::ccs, 1), expected) << n;
    }
  }
}

}  // namespace
