// Solutions of Helmholtz and Poisson problems: rectangles and boxes satisfy the plain difference
// equations, spheres converge.
#include <numbers>

#include "poisson_support.h"

namespace qvx::test {
namespace {

template <class R>
class Poisson : public testing::Test {};
TYPED_TEST_SUITE(Poisson, real_types);

constexpr const char* pairs[] = {"dd", "dn", "nd", "nn", "pp"};

// The difference equations at the nodes of a grid, in units of the last direction's mesh.
template <class R>
class equations {
 public:
  explicit equations(const grid_problem<R>& p) : p_(p), f_(p.f) {
    for (std::size_t d = 0; d < p.sizes.size(); d++) {
      strides_.push_back(d ? strides_[d - 1] * (p.sizes[d - 1] + 1) : 1);
      steps_.push_back(double(p.lengths[d]) / double(p.sizes[d]));
    }
  }

  // What is left of the equation at each node that has one, once p.f is the solution.
  std::vector<double> residuals() const {
    std::vector<double> result;
    for (i64 k = 0; k < i64(f_.size()); k++) {
      std::vector<i64> place;
      for (std::size_t d = 0; d < strides_.size(); d++)
        place.push_back(k / strides_[d] % (p_.sizes[d] + 1));
      if (has_equation(place)) result.push_back(residual(k, place));
    }
    return result;
  }

 private:
  // Dirichlet nodes have none, and the last node of a periodic direction is the first one.
  bool has_equation(const std::vector<i64>& place) const {
    for (std::size_t d = 0; d < place.size(); d++) {
      if (place[d] == 0 && p_.letters[2 * d] == 'd') return false;
      if (place[d] == p_.sizes[d] && p_.letters[2 * d + 1] != 'n') return false;
    }
    return true;
  }

  double residual(i64 k, const std::vector<i64>& place) const {
    const double h = steps_.back();
    const auto u = [&](i64 i) { return double(p_.f[std::size_t(i)]); };
    double left = double(p_.q) * h * h * u(k), right = h * h * double(f_[std::size_t(k)]);
    for (std::size_t d = 0; d < place.size(); d++) {
      const i64 n = p_.sizes[d], stride = strides_[d], i = place[d];
      const double ratio = h / steps_[d];
      const bool periodic = p_.letters[2 * d] == 'p';
      // Beyond a Neumann side lies the mirrored neighbour, moved by the derivative.
      const i64 before = i > 0 ? k - stride : periodic ? k + (n - 1) * stride : k + stride;
      const i64 after = i < n ? k + stride : k - stride;
      left += ratio * ratio * (2 * u(k) - u(before) - u(after));
      if (!periodic && (i == 0 || i == n))
        right += ratio * h * doubled_derivative(2 * d + (i == n), place);
    }
    return left - right;
  }

  // At an end of the last direction, or of a rectangle's other one, it is the mean of the last two.
  double doubled_derivative(std::size_t side, const std::vector<i64>& place) const {
    const std::size_t normal = side / 2, last = place.size() - 1;
    i64 index = 0, stride = 1, neighbours[2] = {};
    for (std::size_t d = 0; d < place.size(); d++) {
      if (d == normal) continue;
      index += place[d] * stride;
      if (normal != 2 && (d == last || last == 1)) {
        const i64 i = place[d], n = p_.sizes[d];
        neighbours[0] = neighbours[1] = i == 0 ? stride : i == n ? -stride : 0;
        // The two ends of a periodic direction are one node.
        if (i == 0 && p_.letters[2 * d] == 'p') neighbours[1] = (n - 1) * stride;
      }
      stride *= p_.sizes[d] + 1;
    }
    const auto value = [&](i64 i) { return double(p_.sides[side][std::size_t(index + i)]); };
    return value(0) + (value(neighbours[0]) + value(neighbours[1])) / 2;
  }

  const grid_problem<R>& p_;
  const std::vector<R> f_;  // the right-hand side before the commit
  std::vector<i64> strides_;
  std::vector<double> steps_;
};

template <class R>
void expect_solution(const grid_problem<R>& p, const equations<R>& e) {
  const double error = 500 * std::numeric_limits<R>::epsilon();
  // A singular problem is solved for a right-hand side without its mean.
  const auto left = e.residuals();
  const double shift = p.arrays.status == 1 && !left.empty() ? left[0] : 0;
  for (const double value : left) ASSERT_NEAR(value, shift, error);
}

template <class R>
void solve_grid(const std::vector<i64>& sizes, const std::string& letters, R q) {
  SCOPED_TRACE(letters + " q " + std::to_string(q) + " n " + std::to_string(sizes[0]));
  grid_problem<R> p(sizes, letters, q);
  p.arrays->error_messages = p.arrays->warning_messages = 0;
  const bool singular = q == 0 && letters.find('d') == std::string::npos;
  // A second right-hand side keeps the tables.
  for (const i64 stage_code : {0, 9}) {
    p.new_data(unsigned(stage_code) + 1);
    const equations<R> e(p);
    p.arrays->status = stage_code;
    ASSERT_EQ(p.commit(), 0);
    ASSERT_EQ(p.solve(), singular);
    EXPECT_EQ(p.arrays->status, 0);
    expect_solution(p, e);
    if (singular) {
      const double sum = std::accumulate(p.f.begin(), p.f.end(), 0.0);
      EXPECT_NEAR(sum / double(p.f.size()), 0, std::numeric_limits<R>::epsilon());
    }
  }
}

TYPED_TEST(Poisson, rectangles_satisfy_the_five_point_equations) {
  const memory_balance balance;
  for (const std::vector<i64>& sizes : {std::vector<i64>{6, 5}, {5, 6}, {9, 2}, {16, 17}})
    for (const std::string x : pairs)
      for (const std::string y : pairs)
        for (const auto q : {0.7, 0.0}) solve_grid<TypeParam>(sizes, x + y, TypeParam(q));
}

TYPED_TEST(Poisson, boxes_satisfy_the_seven_point_equations) {
  const memory_balance balance;
  for (const std::vector<i64>& sizes : {std::vector<i64>{4, 5, 3}, {7, 4, 6}})
    for (const std::string x : pairs)
      for (const std::string y : pairs)
        for (const std::string z : pairs)
          for (const auto q : {0.7, 0.0}) solve_grid<TypeParam>(sizes, x + y + z, TypeParam(q));
}

TYPED_TEST(Poisson, a_dirichlet_side_keeps_its_values_and_later_ones_win) {
  using R = TypeParam;
  grid_problem<R> p({4, 5, 3}, "dddddd", 1);
  ASSERT_EQ(p.commit(), 0);
  ASSERT_EQ(p.solve(), 0);
  const auto at = [&](i64 i, i64 j, i64 k) { return p.f[std::size_t((k * 6 + j) * 5 + i)]; };
  EXPECT_EQ(at(0, 2, 1), p.sides[0][8]);
  EXPECT_EQ(at(4, 2, 1), p.sides[1][8]);
  EXPECT_EQ(at(0, 0, 1), p.sides[2][5]);
  EXPECT_EQ(at(2, 5, 1), p.sides[3][7]);
  EXPECT_EQ(at(4, 5, 0), p.sides[4][29]);
  EXPECT_EQ(at(0, 0, 3), p.sides[5][0]);
}

// The largest error for a solution u of the equation with right-hand side f. A singular problem's
// solution has the mean zero.
template <class R, class U, class F>
double sphere_error(sphere_problem<R>& p, U u, F f, i64 solved = 0) {
  p.arrays->error_messages = p.arrays->warning_messages = 0;
  p.set(f);
  EXPECT_EQ(p.commit(), 0);
  EXPECT_EQ(p.solve(), solved);
  EXPECT_EQ(p.arrays->status, solved);
  double error = 0, sum = 0;
  p.each_node([&](R&, double phi, double theta) { sum += u(phi, theta); });
  const double shift = solved ? sum / double(p.f.size()) : 0;
  p.each_node([&](R& node, double phi, double theta) {
    error = worse(error, std::fabs(double(node) + shift - u(phi, theta)));
  });
  return error;
}

constexpr double pi = std::numbers::pi;

TEST(Sphere, whole_spheres_converge_with_order_two) {
  const memory_balance balance;
  const auto height = [](double, double t) { return std::cos(t); };
  const auto side = [](double p, double t) { return std::sin(t) * std::cos(p); };
  for (const double q : {0.0, 1.0}) {
    const auto errors = [&](auto u, i64 n) {
      sphere_problem<double> p(true, n, n, 2 * pi, 0, pi, q);
      return sphere_error(
          p, u, [&](double a, double b) { return (2 + q) * u(a, b); }, q == 0);
    };
    EXPECT_LT(errors(height, 32), 2e-2);
    EXPECT_LT(errors(height, 32) * 3.5, errors(height, 16));
    EXPECT_LT(errors(side, 32), 2e-2);
    EXPECT_LT(errors(side, 32) * 3.5, errors(side, 16));
  }
  sphere_problem<float> p(true, 32, 32, float(2 * pi), 0, float(pi), 1);
  EXPECT_LT(sphere_error(p, side, [&](double a, double b) { return 3 * side(a, b); }), 2e-2);
}

// Also where q isn't quite zero.
TEST(Sphere, a_problem_that_counts_as_singular_has_a_solution_without_mean) {
  const auto u = [](double, double t) { return std::cos(t); };
  for (const float q : {0.1f, 1e-7f, 1e-20f}) {
    sphere_problem<float> p(true, 10, 100, float(2 * pi), 0, float(pi), q);
    EXPECT_LT(sphere_error(
                  p, u, [&](double a, double b) { return (2 + q) * u(a, b); }, 1),
              1e-3)
        << q;
  }
}

// Zero at the edges of a band, with its derivatives by theta.
double band(double t) {
  return (t - 0.4) * (1.5 - t);
}
double minus_laplacian_of_band(double t) {
  return 2 - std::cos(t) / std::sin(t) * (1.9 - 2 * t);
}

TEST(Sphere, patches_converge_with_order_two) {
  const memory_balance balance;
  const double q = 0.5;
  const auto u = [](double p, double t) { return std::sin(pi * p) * band(t); };
  const auto f = [&](double p, double t) {
    const double s = std::sin(t);
    return std::sin(pi * p) * minus_laplacian_of_band(t) + (pi * pi / (s * s) + q) * u(p, t);
  };
  const auto error = [&](i64 n) {
    sphere_problem<double> p(false, n, n, 1, 0.4, 1.5, q);
    return sphere_error(p, u, f);
  };
  EXPECT_LT(error(32), 1e-3);
  EXPECT_LT(error(33) * 3.5, error(16));
}

TEST(Sphere, a_band_is_not_singular) {
  sphere_problem<double> p(true, 8, 32, 2 * pi, 0.4, 1.5, 0);
  const auto u = [](double, double t) { return band(t); };
  EXPECT_LT(sphere_error(p, u, [](double, double t) { return minus_laplacian_of_band(t); }), 1e-3);
}

// Whether the caller sets q again, to the same value or another, or leaves it as it is.
TEST(Sphere, a_new_right_hand_side_scales_q_once) {
  const auto error = [](sphere_problem<double>& p, double q) {
    const auto u = [](double a, double t) { return std::sin(t) * std::cos(a); };
    return sphere_error(p, u, [&](double a, double t) { return (2 + q) * u(a, t); });
  };
  sphere_problem<double> p(true, 16, 16, 2 * pi, 0, pi, 50);
  ASSERT_EQ(p.commit(), 0);
  for (const double q : {50, 7}) {
    sphere_problem<double> other(true, 16, 16, 2 * pi, 0, pi, q);
    const double usual = error(other, q);
    for (const i64 stage_code : {9, 99})
      for (const bool sets_q : {true, false}) {
        p.arrays->status = stage_code;
        if (sets_q) p.arrays.numbers[poisson::q] = q;
        EXPECT_EQ(error(p, q), usual) << q << ' ' << stage_code << ' ' << sets_q;
      }
  }
}

}  // namespace
}  // namespace qvx::test
