#include <algorithm>

#include "lapack_support.h"
#include "qvx/lapack_core.h"

namespace {

using namespace qvx;
using namespace qvx::test;

template <class T>
class LapackSingularValues : public testing::Test {};
TYPED_TEST_SUITE(LapackSingularValues, real_types);

template <class T>
std::vector<T> random_poles(i64 n, double first) {
  auto d = random_values<T>(n, unsigned(n));
  for (T& x : d) x = std::fabs(x) + T(0.01);
  std::sort(d.begin(), d.end());
  d[0] = T(first);
  return d;
}

TYPED_TEST(LapackSingularValues, RootsOfTheSecularEquation) {
  using T = TypeParam;
  const T eps = std::numeric_limits<T>::epsilon();
  const auto lasd4 = lapack<T, signature::lasd4<T>>("*lasd4");
  for (const i64 n : {1, 2, 3, 4, 5, 12, 60})
    for (const double first : {0.0, double(std::numeric_limits<T>::min()), 1e-18, 1e-9, 0.005})
      for (const double weight : {1.0, 1e-6, 1e-14})
        for (const T rho : {T(0.3), T(7), T(1e-5), T(1e9)})
          for (i64 i = 1; i <= n; i++) {
            const auto d = random_poles<T>(n, first);
            auto z = random_values<T>(n, 7);
            z[0] *= T(weight);
            z[std::size_t(n / 2)] *= T(weight);
            guarded<T> delta(std::vector<T>(d.size())), work(std::vector<T>(d.size()));
            T sigma;
            i64 info = 7;
            lasd4(&n, &i, d.data(), z.data(), delta.data(), &rho, &sigma, work.data(), &info);
            SCOPED_TRACE("root " + std::to_string(i) + " of " + std::to_string(n) + ", first " +
                         std::to_string(first) + ", weight " + std::to_string(weight) + ", rho " +
                         std::to_string(rho));
            ASSERT_EQ(info, 0);
            if (n == 1) {
              ASSERT_NEAR(sigma, std::sqrt(d[0] * d[0] + rho * z[0] * z[0]), 4 * eps);
              ASSERT_EQ(delta[0], 1);
              ASSERT_EQ(work[0], 1);
              continue;
            }
            long double w = 1 / static_cast<long double>(rho), size = w;
            for (i64 j = 0; j < n; j++) {
              const long double weight = z[std::size_t(j)];
              const long double term =
                  weight * weight / (static_cast<long double>(delta[j]) * work[j]);
              w += term;
              size += std::abs(term);
              ASSERT_GT(j < i ? -delta[j] : delta[j], 0) << "not between its poles";
              ASSERT_NEAR(delta[j], d[std::size_t(j)] - sigma, 8 * eps * (sigma + 1));
              ASSERT_NEAR(work[j], d[std::size_t(j)] + sigma, 8 * eps * (sigma + 1));
            }
            ASSERT_LE(std::abs(w), 16 * n * eps * size);
          }
}

// The first guess can be far from a root among poles and weights of very different sizes. Singular
// vectors are orthogonal only if all differences and sums are those of one sigma.
TYPED_TEST(LapackSingularValues, DifferencesBelongToOneRoot) {
  using T = TypeParam;
  const i64 n = 4;
  const T d[] = {0, T(3e-4), T(4e-4), 1}, z[] = {T(1e-3), T(1e-6), T(1e-7), T(0.1)}, rho = 1;
  for (i64 i = 1; i <= n; i++) {
    SCOPED_TRACE("root " + std::to_string(i));
    T delta[n], work[n], sigma;
    i64 info = 7;
    lapack<T, signature::lasd4<T>>("*lasd4")(&n, &i, d, z, delta, &rho, &sigma, work, &info);
    ASSERT_EQ(info, 0);
    const i64 nearest = i == n || -delta[i - 1] < delta[i] ? i - 1 : i;
    const long double pole = d[nearest], tau = -delta[nearest];
    for (i64 j = 0; j < n; j++) {
      EXPECT_NEAR(delta[j] / (d[j] - pole - tau), 1, 4 * std::numeric_limits<T>::epsilon());
      EXPECT_NEAR(work[j] / (d[j] + pole + tau), 1, 4 * std::numeric_limits<T>::epsilon());
    }
  }
}

// The first steps lead beyond the pole. The root is so near that halving tau would not get there.
TEST(LapackSecularEquation, FindsARootBesideATinyPole) {
  const i64 n = 3, first = 1;
  const double d[] = {2.2738801731022835e-42, 0.0091375211580917437, 0.05285448282950489},
               z[] = {7.356340695843414e-126, 0.79323807996372819, -0.60891160975584779},
               rho = 5.894331045681751;
  double delta[n], work[n], sigma;
  i64 info = 7;
  lapack<double, signature::lasd4<double>>("*lasd4")(&n, &first, d, z, delta, &rho, &sigma, work,
                                                     &info);
  EXPECT_EQ(info, 0);
  EXPECT_NEAR(delta[0] / -1.55e-213, 1, 0.01);
}

// The first step hits this root.
TEST(LapackCore, FindsARootBetweenThreePoles) {
  const i64 iteration = 1, upper = 1;
  const double rho = -0.5 - (-1 / 3. - 1 + 1 / 2.), poles[] = {-3, -1, 2}, weights[] = {1, 1, 1};
  const double value = -0.5;
  double x;
  i64 info = 7;
  qvx_lapack_dlaed6(&iteration, &upper, &rho, poles, weights, &value, &x, &info);
  EXPECT_EQ(info, 0);
  EXPECT_NEAR(rho + 1 / (-3 - x) + 1 / (-1 - x) + 1 / (2 - x), 0, 1e-15);
}

// An orthogonal matrix.
template <class T>
dense<T> random_rotation(i64 n, unsigned seed) {
  auto a = widened(random_matrix<T>(n, n, seed));
  for (i64 j = 0; j < n; j++)
    for (int round = 0; round < 2; round++) {
      for (i64 l = 0; l < j; l++) {
        long double dot = 0;
        for (i64 i = 0; i < n; i++) dot += a(i, l) * a(i, j);
        for (i64 i = 0; i < n; i++) a(i, j) -= dot * a(i, l);
      }
      long double square = 0;
      for (i64 i = 0; i < n; i++) square += a(i, j) * a(i, j);
      for (i64 i = 0; i < n; i++) a(i, j) /= std::sqrt(square);
    }
  return rounded<T>(a);
}

struct merge_case {
  i64 nl, nr, sqre, upper, lower, both;  // rows of the blocks, and sizes of the groups
};

// Singular vectors of two blocks in their groups. The first has the given parts of both.
template <class T>
dense<T> grouped(i64 above, i64 below, T first_above, T first_below, const merge_case& c) {
  const auto a = random_rotation<T>(above, 1), b = random_rotation<T>(below, 2);
  dense<T> v{above + below, 1 + c.upper + c.lower + c.both};
  i64 next_a = 0, next_b = 0;
  for (i64 j = 0; j < v.columns; j++) {
    const bool with_both = j > c.upper + c.lower;
    const T of_a = j == 0 ? first_above : with_both ? T(0.8) : j <= c.upper;
    const T of_b = j == 0 ? first_below : with_both ? T(-0.6) : j > c.upper;
    for (i64 i = 0; of_a != 0 && i < above; i++) v(i, j) = of_a * a(i, next_a);
    for (i64 i = 0; of_b != 0 && i < below; i++) v(above + i, j) = of_b * b(i, next_b);
    next_a += of_a != 0, next_b += of_b != 0;
  }
  return v;
}

// Columns 0 to k - 1 of one matrix times d times rows 0 to k - 1 of another.
template <class T>
dense<wide<T>> composed(const dense<T>& u, const std::vector<T>& d, const dense<T>& vt) {
  auto scaled = widened(u);
  for (i64 j = 0; j < u.columns; j++)
    for (i64 i = 0; i < u.rows; i++) scaled(i, j) *= d[std::size_t(j)];
  return scaled * widened(vt);
}

template <class T>
dense<wide<T>> identity(i64 n) {
  dense<wide<T>> result{n, n};
  for (i64 i = 0; i < n; i++) result(i, i) = 1;
  return result;
}

TYPED_TEST(LapackSingularValues, MergeOfTwoBlocks) {
  using T = TypeParam;
  for (const merge_case& c : std::initializer_list<merge_case>{{1, 1, 0, 0, 0, 0},
                                                               {3, 4, 1, 0, 0, 0},
                                                               {3, 4, 0, 1, 0, 0},
                                                               {3, 4, 1, 0, 1, 0},
                                                               {3, 4, 0, 2, 2, 1},
                                                               {3, 4, 1, 3, 4, 0},
                                                               {3, 4, 1, 0, 3, 0},
                                                               {3, 4, 1, 0, 2, 2},
                                                               {3, 4, 0, 3, 0, 0},
                                                               {9, 8, 1, 4, 3, 5},
                                                               {20, 25, 1, 15, 19, 4}}) {
    const i64 rows = c.nl + c.nr + 1, columns = rows + c.sqre, k = 1 + c.upper + c.lower + c.both;
    SCOPED_TRACE(std::to_string(rows) + " rows, order " + std::to_string(k));
    const auto left = grouped<T>(c.nl, c.nr, 0, 0, c);
    dense<T> old_u{rows, k};
    for (i64 j = 0; j < k; j++)
      for (i64 i = 0; i < c.nl + c.nr; i++) old_u(i < c.nl ? i : i + 1, j) = left(i, j);
    old_u(c.nl, 0) = 1;
    const auto old_vt = op('T', c.sqre ? grouped<T>(c.nl + 1, c.nr + 1, T(0.6), T(0.8), c)
                                       : grouped<T>(c.nl + 1, c.nr, 1, 0, c));

    // The merged matrix: the old singular values, and z in the row between the blocks.
    auto poles = random_poles<T>(k, 0), z = random_values<T>(k, 3);
    if (c.sqre) z[0] = -z[0];
    std::vector<i64> order(static_cast<std::size_t>(rows), -100);
    for (i64 j = 1; j < k; j++) order[std::size_t(j)] = k + 1 - j;
    dense<wide<T>> expected{rows, columns};
    for (i64 j = 0; j < k; j++) {
      const auto place = std::size_t(j == 0 ? 0 : order[std::size_t(j)] - 1);
      for (i64 l = 0; l < columns; l++)
        for (i64 i = 0; i < rows; i++)
          expected(i, l) += widen(old_vt(j, l)) * (widen(old_u(i, 0)) * z[place] +
                                                   widen(old_u(i, j)) * (j ? poles[place] : 0));
    }

    const i64 ldq = k + 1, ldu = rows + 2, ldvt = columns + 1, sizes[] = {c.upper, c.lower, c.both};
    guarded<T> q(std::vector<T>(std::size_t(ldq * k), nan_value<T>()));
    guarded<T> u(std::vector<T>(std::size_t(ldu * rows), nan_value<T>()));
    guarded<T> vt(std::vector<T>(std::size_t(ldvt * columns), nan_value<T>()));
    auto u2 = stored(old_u, ldu), vt2 = stored(old_vt, ldvt);
    std::vector<T> d(static_cast<std::size_t>(k));
    i64 info = 7;
    lapack<T, signature::lasd3<T>>("*lasd3")(
        &c.nl, &c.nr, &c.sqre, &k, d.data(), q.data(), &ldq, poles.data(), u.data(), &ldu,
        u2.data(), &ldu, vt.data(), &ldvt, vt2.data(), &ldvt, order.data(), sizes, z.data(), &info);
    ASSERT_EQ(info, 0);
    EXPECT_TRUE(std::is_sorted(d.begin(), d.end()));
    dense<T> new_u{rows, k}, new_vt{k, columns};
    for (i64 j = 0; j < k; j++) {
      for (i64 i = 0; i < rows; i++) new_u(i, j) = u[i + j * ldu];
      for (i64 i = 0; i < columns; i++) new_vt(j, i) = vt[j + i * ldvt];
    }
    const auto w = widened(new_u), v = widened(new_vt);
    expect_near<T>(op('T', w) * w, identity<T>(k), 40, "left vectors");
    expect_near<T>(v * op('T', v), identity<T>(k), 40, "right vectors");
    expect_near<T>(composed(new_u, d, new_vt), expected, 80, "product");
  }
}

TYPED_TEST(LapackSingularValues, MergeReportsItsArguments) {
  using T = TypeParam;
  // nl, nr, sqre, k, ldq, ldu, ldu2, ldvt, ldvt2 and the place that is reported
  const i64 cases[][10] = {{0, 2, 1, 3, 9, 9, 9, 9, 9, 1},  {2, 0, 2, 3, 9, 9, 9, 9, 9, 2},
                           {2, 2, 2, 3, 9, 9, 9, 9, 9, 3},  {2, 2, 2, 0, 9, 9, 9, 9, 9, 4},
                           {2, 2, 1, 6, 9, 9, 9, 9, 9, 4},  {2, 2, 1, 3, 2, 9, 9, 9, 9, 7},
                           {2, 2, 1, 3, 9, 4, 4, 9, 9, 10}, {2, 2, 1, 3, 9, 9, 4, 9, 9, 12},
                           {2, 2, 1, 3, 9, 9, 9, 5, 9, 14}, {2, 2, 1, 3, 9, 9, 9, 9, 5, 16}};
  for (const auto& c : cases) {
    i64 info = 7;
    core::take_message();
    lapack<T, signature::lasd3<T>>("*lasd3")(
        &c[0], &c[1], &c[2], &c[3], nullptr, nullptr, &c[4], nullptr, nullptr, &c[5], nullptr,
        &c[6], nullptr, &c[7], nullptr, &c[8], nullptr, nullptr, nullptr, &info);
    EXPECT_EQ(info, -c[9]);
    EXPECT_EQ(core::take_message(), (std::is_same_v<T, float> ? "SLASD3" : "DLASD3"));
  }
}

}  // namespace
