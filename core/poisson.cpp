// The core's steps of a Poisson solve: transforms along the lines of one direction after the other,
// and tridiagonal systems along the last one. On one thread.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <stdexcept>
#include <vector>

#include "core/dft.h"
#include "qvx/dfti.h"
#include "qvx/poisson_solve_task.h"

namespace qvx::core {
namespace {

using i64 = std::int64_t;
using line = std::vector<double>;

[[noreturn]] void fail(const char* reason) {
  throw std::runtime_error(reason);
}

// Transforms lines of n + 1 values whose first and last one are the same node. The cosine of k
// periods is at k, the sine at n - k.
class ring_transform {
 public:
  explicit ring_transform(i64 n) : n_(n) {
    const i64 format = dft::packed_format, perm = dft::perm;
    if (create_transform(&descriptor_, dft::double_precision, dft::real_domain, 1, &n_))
      fail("no descriptor");
    if (qvx_dft_dfti_set_value_intval(&descriptor_, &format, &perm) ||
        qvx_dft_dfti_commit_descriptor_external(&descriptor_)) {
      qvx_dft_dfti_free_descriptor_external(&descriptor_);
      fail("not committed");
    }
  }
  ring_transform(const ring_transform&) = delete;
  ~ring_transform() { qvx_dft_dfti_free_descriptor_external(&descriptor_); }

  void forward(line& v) {
    v[0] = (v[0] + v.back()) / 2;
    qvx_dft_dfti_compute_forward_d(&descriptor_, v.data());
    const line packed = v;
    each_coefficient([&](std::size_t place, std::size_t k) { v[k] = packed[place] / double(n_); });
    v.back() = 0;
  }
  void backward(line& v) {
    const line coefficients = v;
    each_coefficient([&](std::size_t place, std::size_t k) { v[place] = coefficients[k]; });
    qvx_dft_dfti_compute_backward_d(&descriptor_, v.data());
    v.back() = v[0];
  }

 private:
  // body(place in the packed spectrum, place in ours)
  template <class Body>
  void each_coefficient(Body body) {
    const std::size_t n = std::size_t(n_), pairs = 2 - n % 2;
    body(0, 0);
    if (n % 2 == 0) body(1, n / 2);
    for (std::size_t k = 1; 2 * k < n; k++) {
      body(pairs + 2 * k - 2, k);
      body(pairs + 2 * k - 1, n - k);
    }
  }

  i64 n_;
  dft_descriptor* descriptor_ = nullptr;
};

// The same between two sides, 'd' or 'n', with the transform that commit has prepared for the
// direction. Values on Neumann sides come halved. Coefficients that the sides don't have are zero.
template <class R>
class side_transform {
 public:
  side_transform(const poisson_solve_task& t, int direction, dft_descriptor* descriptor,
                 const char* sides)
      : lower_(sides[0]),
        upper_(sides[1]),
        descriptor_(descriptor),
        settings_(t.problem->blocks[direction].transform),
        numbers_(static_cast<R*>(t.numbers) + t.problem->transforms[direction].first - 1) {}

  void forward(line& v) {
    if (lower_ == 'd' && upper_ == 'n') std::reverse(v.begin(), v.end());
    if (lower_ == 'n' || upper_ == 'n') v.front() *= 2;
    if (lower_ == 'n' && upper_ == 'n') v.back() *= 2;
    run("forward", v);
  }
  void backward(line& v) {
    run("backward", v);
    if (lower_ == 'd' && upper_ == 'n') std::reverse(v.begin(), v.end());
  }

 private:
  void run(const std::string& direction, line& v) {
    const std::string letter = sizeof(R) == 8 ? "d_" : "s_";
    const auto transform =
        entry<signature::trig::run<R>>("qvx_pdett_tq9_" + letter + direction + "_trig_transform");
    std::vector<R> f(v.begin(), v.end());
    i64 status;
    transform(f.data(), &descriptor_, &settings_, numbers_, &status);
    if (status) fail("transform");
    v.assign(f.begin(), f.end());
    if (lower_ == 'd' || upper_ == 'd') v.back() = 0;
  }

  char lower_, upper_;
  dft_descriptor* descriptor_;
  trig_transform settings_;  // a copy, for its status changes
  R* numbers_;
};

// An equation between three neighbours. Exchanging rows fills a fourth place.
struct equation {
  double before, own, after, value, second_after = 0;
};

line solve(std::vector<equation> rows) {
  line u(rows.size());
  for (std::size_t i = 0; i < rows.size(); i++) {
    equation& a = rows[i];
    if (i + 1 < rows.size()) {
      equation& b = rows[i + 1];
      if (std::fabs(b.before) > std::fabs(a.own)) {
        const equation old = a;
        a = {0, b.before, b.own, b.value, b.after};
        b = {old.own, old.after, old.second_after, old.value};
      }
      const double factor = a.own == 0 ? 0 : b.before / a.own;
      b.own -= factor * a.after;
      b.after -= factor * a.second_after;
      b.value -= factor * a.value;
    }
    if (a.own == 0) fail("singular");
  }
  for (std::size_t i = rows.size(); i-- > 0;) {
    double value = rows[i].value;
    if (i + 1 < rows.size()) value -= rows[i].after * u[i + 1];
    if (i + 2 < rows.size()) value -= rows[i].second_after * u[i + 2];
    u[i] = value / rows[i].own;
  }
  return u;
}

// Solves a system that counts as singular: the right-hand side loses its mean, the first unknown is
// zero. One of the equations can be spared only if q vanishes beside their coefficients.
line solve_singular(std::vector<equation> rows, const line& weights, double q) {
  double sum = 0, weight = 0;
  for (std::size_t i = 0; i < rows.size(); i++) sum += rows[i].value, weight += weights[i];
  for (std::size_t i = 0; i < rows.size(); i++) rows[i].value -= weights[i] * sum / weight;
  if (std::fabs(q) < 1e-14) rows[0] = {0, 1, 0, 0};
  line u = solve(rows);
  const double first = u[0];
  for (double& value : u) value -= first;
  return u;
}

// Along the last direction of a rectangle or box.
void solve_column(line& f, double diagonal, const char* sides, bool singular) {
  const std::size_t first = sides[0] == 'd', end = f.size() - (sides[1] == 'd');
  std::vector<equation> rows;
  line weights;
  for (std::size_t j = first; j < end; j++) {
    weights.push_back(j == 0 || j + 1 == f.size() ? 0.5 : 1);  // of a Neumann end
    rows.push_back({-1, diagonal * weights.back(), -1, f[j]});
  }
  const line u = singular ? solve_singular(rows, weights, diagonal - 2) : solve(rows);
  std::fill(f.begin(), f.end(), 0);
  std::copy(u.begin(), u.end(), f.begin() + std::ptrdiff_t(first));
}

void solve_ring(line& f, double diagonal, ring_transform& transform, bool singular) {
  transform.forward(f);
  const std::size_t n = f.size() - 1;
  for (std::size_t k = 0; k < n; k++) {
    const double eigenvalue = diagonal - 2 * std::cos(2 * std::numbers::pi * double(k) / double(n));
    if (eigenvalue == 0 && !singular) fail("singular");
    f[k] = singular && k == 0 ? 0 : f[k] / eigenvalue;
  }
  transform.backward(f);
}

// Between the poles, or between two edges where the solution is zero. The equation of a pole takes
// its right-hand side from the first ring, as commit has multiplied its own by zero.
template <class R>
void solve_meridian(const poisson_solve_task& t, line& f, double eigenvalue, bool with_poles) {
  const R* const numbers = t.numbers;
  const double q = sizeof(R) == 8 ? t.q : double(t.q_s), h = numbers[1];
  const auto sine = [&](double j) { return std::sin(numbers[poisson::lower_theta] + j * h); };
  const std::size_t last = f.size() - 1;
  if (with_poles && last < 2) fail("no ring between the poles");
  std::vector<equation> rows;
  line weights;
  for (std::size_t j = !with_poles; j < f.size() - !with_poles; j++) {
    const double at = double(j), before = sine(at - 0.5), after = sine(at + 0.5);
    if (j == 0 || j == last) {
      const std::size_t ring = j == 0 ? 1 : last - 1;
      const double slope = std::sin(h / 2);
      weights.push_back((1 - std::cos(h / 2)) / h);
      rows.push_back({-slope, slope + q * weights.back(), -slope,
                      weights.back() * f[ring] / sine(double(ring))});
    } else {
      weights.push_back(sine(at));
      rows.push_back(
          {-before, eigenvalue / sine(at) + before + after + q * sine(at), -after, f[j]});
    }
  }
  const line u = with_poles && t.singular ? solve_singular(rows, weights, q) : solve(rows);
  std::fill(f.begin(), f.end(), 0);
  std::copy(u.begin(), u.end(), f.begin() + !with_poles);
}

// body(line, i, j) for all lines of a direction, i and j being their places along the others.
template <class R, class Body>
void each_line(const poisson_solve_task& t, int rank, int direction, Body body) {
  const i64 nodes[] = {t.sizes[0] + 1, t.sizes[1] + 1, rank == 3 ? t.sizes[2] + 1 : 1};
  const i64 strides[] = {1, nodes[0], nodes[0] * nodes[1]};
  const int a = direction == 0 ? 1 : 0, b = direction == 2 ? 1 : 2;
  line v(std::size_t(nodes[direction]));
  for (i64 j = 0; j < nodes[b]; j++)
    for (i64 i = 0; i < nodes[a]; i++) {
      R* const first = static_cast<R*>(t.grid) + i * strides[a] + j * strides[b];
      for (std::size_t k = 0; k < v.size(); k++) v[k] = first[i64(k) * strides[direction]];
      body(v, i, j);
      for (std::size_t k = 0; k < v.size(); k++) first[i64(k) * strides[direction]] = R(v[k]);
    }
}

// A step of a solve by its name: what it does along a direction of a rectangle (or sphere) or box.
enum class work { transform, transform_back, solve, solve_sphere };
struct step {
  int rank, direction;
  work what;
};
constexpr step ft_2d = {2, 0, work::transform}, inv_ft_2d = {2, 0, work::transform_back};
constexpr step ft_3d_x = {3, 0, work::transform}, inv_ft_3d_x = {3, 0, work::transform_back};
constexpr step ft_3d_y = {3, 1, work::transform}, inv_ft_3d_y = {3, 1, work::transform_back};
constexpr step lu_2d = {2, 1, work::solve}, lu_3d = {3, 2, work::solve};
constexpr step lu_sph_2d = {2, 1, work::solve_sphere};

template <class R>
void transform_lines(const poisson_solve_task& t, const step& s, const char* sides) {
  const auto run = [&](auto&& transform) {
    each_line<R>(t, s.rank, s.direction, [&](line& v, i64, i64) {
      s.what == work::transform ? transform.forward(v) : transform.backward(v);
    });
  };
  if (sides[0] == 'p')
    run(ring_transform(t.sizes[s.direction]));
  else
    run(side_transform<R>(t, s.direction, s.rank == 2 ? t.descriptor : t.descriptors[s.direction],
                          sides));
}

template <class R>
void solve_lines(const poisson_solve_task& t, const step& s, const char* sides) {
  std::optional<ring_transform> ring;
  if (sides[0] == 'p' && s.what == work::solve) ring.emplace(t.sizes[s.direction]);
  each_line<R>(t, s.rank, s.direction, [&](line& v, i64 i, i64 j) {
    if (std::all_of(v.begin(), v.end(), [](double value) { return value == 0; })) return;
    const R* const x = s.rank == 2 ? t.spectrum : t.spectra[0];
    const double eigenvalue = x[i] + (s.rank == 2 ? 0.0 : static_cast<R*>(t.spectra[1])[j]);
    const bool constant = i == 0 && j == 0;
    if (s.what == work::solve_sphere)
      solve_meridian<R>(t, v, eigenvalue, sides[0] == 'p' && constant);
    else if (ring)
      solve_ring(v, eigenvalue, *ring, t.singular && constant);
    else
      solve_column(v, eigenvalue, sides, t.singular && constant);
  });
}

// A failure lasts through the steps that follow.
template <class R>
void run(const step& s, poisson_solve_task* t, const char* sides) {
  if (t->status < 0) return;
  try {
    const bool solves = s.what == work::solve || s.what == work::solve_sphere;
    solves ? solve_lines<R>(*t, s, sides) : transform_lines<R>(*t, s, sides);
  } catch (const std::exception&) {
    t->status = -1;
  }
}

}  // namespace
}  // namespace qvx::core

using namespace qvx;

#define ROUTINE(name, sides)                                 \
  void qvx_pdepl_s_##name##_##sides(poisson_solve_task* t) { \
    core::run<float>(core::name, t, #sides);                 \
  }                                                          \
  void qvx_pdepl_d_##name##_##sides(poisson_solve_task* t) { \
    core::run<double>(core::name, t, #sides);                \
  }
#define STEP(name) \
  ROUTINE(name, dd) ROUTINE(name, dn) ROUTINE(name, nd) ROUTINE(name, nn) ROUTINE(name, pp)
QVX_POISSON_STEPS(STEP)
ROUTINE(lu_sph_2d, dd)
ROUTINE(lu_sph_2d, pp)

void qvx_pdepl_pl_get_max_thread(std::int64_t* threads, std::int64_t*) {
  *threads = core::threads().most;
}
