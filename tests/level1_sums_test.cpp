// The order of the additions is part of what the sums promise, so they are held bit for bit against
// plain models of it: running sums that take turns, and how these are joined.
#include <functional>

#include "level1_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
using terms = std::function<T(i64)>;

template <class R>
struct running_sums {
  static constexpr i64 lanes = 16 / sizeof(R);
  i64 n;
  terms<R> term;
  R sums[32] = {};
  i64 next = 0;

  // Whole blocks of terms go to the first `turns` sums in turn.
  void take(i64 block, i64 turns) {
    for (const i64 end = next + std::max<i64>(n - next, 0) / block * block; next < end; next++)
      sums[next % turns] += term(next);
  }
  // Of every `lanes`-th sum from `first` on: neighbours are added, then their sums, and so on.
  R lane(i64 first, i64 count) const {
    if (count == 1) return sums[first];
    return lane(first, count / 2) + lane(first + count / 2 * lanes, count / 2);
  }
  R finish(R total) {
    for (; next < n; next++) total += term(next);
    return total;
  }
};

// Elements side by side.
template <class R>
R contiguous_sum(i64 n, i64 block, terms<R> term) {
  running_sums<R> s{n, term};
  s.take(block, 4 * s.lanes);
  s.take(s.lanes, s.lanes);
  if constexpr (s.lanes == 2)
    return s.finish(s.lane(0, 4) + s.lane(1, 4));
  else
    return s.finish((s.lane(0, 4) + s.lane(1, 4)) + (s.lane(2, 4) + s.lane(3, 4)));
}

// Others: `block` running sums, the first of them from a given value on.
template <class R>
R blocked_sum(i64 n, i64 block, terms<R> term, R first = 0) {
  running_sums<R> s{n, term, {first}};
  if (n < block) return s.finish(first);
  s.take(block, block);
  const i64 count = block / s.lanes;
  if constexpr (s.lanes == 2)
    return s.finish(s.lane(0, count) + s.lane(1, count));
  else
    return s.finish((s.lane(0, count) + s.lane(2, count)) + (s.lane(1, count) + s.lane(3, count)));
}

// Two running sums, the first from a given value on, and a last term without a partner.
template <class T>
T paired_sum(i64 from, i64 n, terms<T> term, T first = T(0)) {
  T second = T(0);
  for (; from + 1 < n; from += 2) first += term(from), second += term(from + 1);
  first += second;
  return from < n ? first + term(from) : first;
}

template <class T>
T plain_sum(i64 n, terms<T> term, T total = T(0)) {
  for (i64 i = 0; i < n; i++) total += term(i);
  return total;
}

// check(n, x, y, contiguous) for vectors of all lengths, increments and alignments.
template <class T, class Check>
void for_vectors(Check check) {
  std::vector<i64> all_lengths(std::begin(lengths), std::end(lengths));
  all_lengths.push_back(530);  // long enough to be worth aligned loads
  for (const i64 n : all_lengths)
    for (const i64 incx : increments)
      for (const i64 incy : increments)
        for (const int shift : {0, 1, 2, 3}) {
          strided<T> x(n, incx, 1, shift), y(n, incy, 2);
          check(n, x, y, incx == 1 && incy == 1);
          if (testing::Test::HasFailure()) {
            FAIL() << "n " << n << ", increments " << incx << " " << incy << ", shift " << shift;
          }
        }
}

TEST(Level1, RealDotProducts) {
  const auto sdot = level1<blas::dot<float>>("xsdot");
  const auto ddot = level1<blas::dot<double>>("xddot");
  const auto dsdot = level1<blas::dot<float, double>>("xdsdot");
  const auto sdsdot = level1<blas::sdsdot>("sdsdot");
  for_vectors<double>([&](i64 n, auto& x, auto& y, bool contiguous) {
    const terms<double> product = [&](i64 i) { return x[i] * y[i]; };
    EXPECT_EQ(ddot(&n, x.data(), x.increment(), y.data(), y.increment()),
              contiguous ? contiguous_sum(n, 32, product) : blocked_sum(n, 8, product));
  });
  for_vectors<float>([&](i64 n, auto& x, auto& y, bool contiguous) {
    const terms<float> product = [&](i64 i) { return x[i] * y[i]; };
    EXPECT_EQ(sdot(&n, x.data(), x.increment(), y.data(), y.increment()),
              contiguous ? contiguous_sum(n, 64, product) : plain_sum(n, product));
    const terms<double> exact = [&](i64 i) { return double(x[i]) * y[i]; };
    const float first = 0.3f;
    EXPECT_EQ(dsdot(&n, x.data(), x.increment(), y.data(), y.increment()),
              blocked_sum(n, 8, exact));
    EXPECT_EQ(sdsdot(&n, &first, x.data(), x.increment(), y.data(), y.increment()),
              float(blocked_sum<double>(n, 8, exact, first)));
  });
}

template <class T>
class Level1Complex : public testing::Test {};
TYPED_TEST_SUITE(Level1Complex, complex_types);

TYPED_TEST(Level1Complex, DotProducts) {
  using T = TypeParam;
  using R = real_of<T>;
  constexpr bool single = std::is_same_v<T, cfloat>;
  for (const bool conjugate : {false, true}) {
    const auto dot = level1<blas::complex_dot<T>>(std::string(single && conjugate ? "x" : "") +
                                                  letter<T> + (conjugate ? "dotc" : "dotu"));
    for_vectors<T>([&](i64 n, auto& x, auto& y, bool contiguous) {
      T result = nan_value<T>(), expected = T(0);
      if (n == 2) y[0] = x[0], y[1] = x[1];  // The imaginary parts of a product cancel.
      dot(&result, &n, x.data(), x.increment(), y.data(), y.increment());
      if (contiguous && n > 0) {
        // The four products of each element are summed apart.
        const auto sum = [&](terms<R> product) {
          R sums[4] = {};
          const i64 blocks = single ? n / 32 * 32 : 0;
          for (i64 i = 0; i < n; i++)
            sums[i < blocks ? i % 4 : i % 2 * (i < n / 2 * 2)] += product(i);
          return (sums[0] + sums[2]) + (sums[1] + sums[3]);
        };
        const R rr = sum([&](i64 i) { return x[i].re * y[i].re; });
        const R ii = sum([&](i64 i) { return x[i].im * y[i].im; });
        const R ir = sum([&](i64 i) { return x[i].im * y[i].re; });
        const R ri = sum([&](i64 i) { return x[i].re * y[i].im; });
        expected = conjugate ? T(rr + ii, single ? -(ir - ri) : ri - ir) : T(rr - ii, ir + ri);
      } else if (n > 0) {
        const terms<T> product = [&](i64 i) { return (conjugate ? conj(x[i]) : x[i]) * y[i]; };
        expected = single ? plain_sum(n, product) : paired_sum(0, n, product);
      }
      EXPECT_TRUE(same_bits(result, expected));
    });
  }
}

template <class T>
class Level1Sums : public testing::Test {};
TYPED_TEST_SUITE(Level1Sums, all_types);

TYPED_TEST(Level1Sums, Magnitudes) {
  using T = TypeParam;
  using R = real_of<T>;
  constexpr bool single = std::is_same_v<R, float>;
  const auto asum =
      level1<blas::asum<T>>((is_complex<T> ? mixed<T>(true) : std::string{letter<T>}) + "asum");
  for_vectors<T>([&](i64 n, auto& x, auto&, bool) {
    const terms<R> magnitude = [&](i64 i) {
      if constexpr (is_complex<T>)
        return std::fabs(x[i].re) + std::fabs(x[i].im);
      else
        return std::fabs(x[i]);
    };
    const terms<R> part = [&](i64 i) {
      if constexpr (is_complex<T>)
        return std::fabs(i % 2 ? x[i / 2].im : x[i / 2].re);
      else
        return std::fabs(x[i]);
    };
    R expected;
    if (*x.increment() == 1) {
      expected = contiguous_sum(is_complex<T> ? 2 * n : n, single ? 32 : 16, part);
    } else if (single || is_complex<T>) {
      expected = blocked_sum(n, is_complex<T> ? 8 : 32, magnitude);
      if (!single) {
        const i64 rest = n < 8 ? 0 : n / 8 * 8;
        expected = paired_sum(rest, n, magnitude, blocked_sum(rest, 8, magnitude));
      }
    } else {
      running_sums<R> s{n, magnitude};
      s.take(16, 16);
      R even = s.lane(0, 8), odd = s.lane(1, 8);
      for (; s.next + 1 < n; s.next += 2) even += magnitude(s.next), odd += magnitude(s.next + 1);
      expected = s.finish(even + odd);
    }
    EXPECT_EQ(asum(&n, x.data(), x.increment()), expected);
  });
}

TYPED_TEST(Level1Sums, SparseDotProducts) {
  using T = TypeParam;
  constexpr bool single = std::is_same_v<real_of<T>, float>;
  std::vector<i64> indices;  // one-based, with repeats
  for (i64 i = 0; i < 131; i++) indices.push_back(i * i % 47 + 1);
  for (const i64 n : lengths) {
    strided<T> x(n, 1, 1), y(47, 1, 2);
    for (const bool conjugate : {false, true}) {
      const terms<T> product = [&](i64 i) {
        return (conjugate ? conj(x[i]) : x[i]) * y[indices[std::size_t(i)] - 1];
      };
      if constexpr (!is_complex<T>) {
        const auto doti = level1<blas::doti<T>>(std::string{letter<T>} + "doti");
        EXPECT_EQ(doti(&n, x.data(), indices.data(), y.data()), blocked_sum(n, 8, product)) << n;
      } else {
        const auto doti =
            level1<blas::complex_doti<T>>(letter<T> + std::string(conjugate ? "dotci" : "dotui"));
        T result = nan_value<T>(), expected;
        doti(&result, &n, x.data(), indices.data(), y.data());
        const i64 eights = n < 8 ? 0 : n / 8 * 8;
        expected = single ? paired_sum(eights, n, product, paired_sum(0, eights, product))
                          : plain_sum(n, product);
        EXPECT_TRUE(same_bits(result, expected)) << n;
      }
    }
  }
}

// With an increment of 0 an update is a sum as well.
TYPED_TEST(Level1Sums, UpdatesOfOneElement) {
  using T = TypeParam;
  const auto axpy = level1<blas::axpy<T>>(std::string{'x', letter<T>} + "axpy");
  const T alpha = T(real_of<T>(0.7)) + random_values<T>(1)[0], y = random_values<T>(1, 3)[0];
  for_vectors<T>([&](i64 n, auto& x, auto&, bool) {
    const terms<T> product = [&](i64 i) { return alpha * x[i]; };
    T result = y, expected = plain_sum(n, product, y);
    if constexpr (std::is_same_v<T, float>) expected = blocked_sum(n, 32, product, y);
    if constexpr (std::is_same_v<T, cdouble>) expected = paired_sum(0, n, product, y);
    const i64 zero = 0;
    axpy(&n, &alpha, x.data(), x.increment(), &result, &zero);
    EXPECT_TRUE(same_bits(result, expected));
  });
}

}  // namespace
