// The core's own small problems behind singular values.
#include <cmath>
#include <limits>

#include "qvx/lapack_core.h"

namespace {

using i64 = std::int64_t;

// From a change of x^2 to the change of x.
template <class R>
R change_of_root(R x, R change) {
  return change / (x + std::sqrt(x * x + change));
}

// With p and q for the squares of d, the root x = sigma^2 of
// 1 / rho + z1^2 / (p - x) + z2^2 / (q - x) solves a quadratic equation, here for the distance from
// the nearer pole.
template <class R>
void lasd5(i64 i, const R* d, const R* z, R* delta, R rho, R* sigma, R* work) {
  const R gap = (d[1] - d[0]) * (d[1] + d[0]);
  const R first = rho * z[0] * z[0], second = rho * z[1] * z[1];
  int origin = 1;
  R change;
  if (i == 1 && gap / 2 + second > first) {
    origin = 0;
    const R b = gap + first + second;
    change = 2 * first * gap / (b + std::sqrt(std::fabs(b * b - 4 * first * gap)));
  } else {
    const R b = first + second - gap, root = std::sqrt(b * b + 4 * second * gap);
    if (i == 1)
      change = b > 0 ? -2 * second * gap / (b + root) : (b - root) / 2;
    else
      change = b > 0 ? (b + root) / 2 : 2 * second * gap / (root - b);
  }
  const R tau = change_of_root(d[origin], change);
  *sigma = d[origin] + tau;
  for (int j = 0; j < 2; j++) {
    delta[j] = (d[j] - d[origin]) - tau;
    work[j] = (d[j] + d[origin]) + tau;
  }
}

// The function rises from pole to pole. Each step takes it for one with the two poles beside the
// root that has the same value and the same slopes from either side, and stays within the bounds.
bool find_root(int left, const double* d, const double* z, double at_zero, double& x) {
  double low = at_zero < 0 ? 0 : d[left], high = at_zero < 0 ? d[left + 1] : 0;
  x = 0;
  for (int step = 0; step < 200; step++) {
    double f = 0, slopes[2] = {};
    for (int j = 0; j < 3; j++) {
      f += z[j] / (d[j] * (d[j] - x));
      slopes[j > left] += z[j] / ((d[j] - x) * (d[j] - x));
    }
    f = at_zero + x * f;
    if (f == 0) return true;
    (f < 0 ? low : high) = x;
    const double p = d[left] - x, q = d[left + 1] - x;
    const double c = f - p * slopes[0] - q * slopes[1];
    const double a = (p + q) * f - p * q * (slopes[0] + slopes[1]), b = p * q * f;
    const double s = std::sqrt(std::fabs(a * a - 4 * b * c));
    double next = x + (a > 0 ? 2 * b / (a + s) : c != 0 ? (a - s) / (2 * c) : b / a);
    if (!(next > low && next < high)) next = low + (high - low) / 2;
    const double change = std::fabs(next - x);
    x = next;
    if (change <= 4 * std::numeric_limits<double>::epsilon() * std::fabs(x)) return true;
  }
  return false;
}

template <class R>
void laed6(i64 upper, const R* d, const R* z, R value, R* root, i64* info) {
  const double poles[] = {d[0], d[1], d[2]}, weights[] = {z[0], z[1], z[2]};
  double x;
  *info = !find_root(upper ? 1 : 0, poles, weights, value, x);
  *root = R(x);
}

}  // namespace

void qvx_lapack_slasd5(const i64* i, const float* d, const float* z, float* delta, const float* rho,
                       float* sigma, float* work) {
  lasd5(*i, d, z, delta, *rho, sigma, work);
}
void qvx_lapack_dlasd5(const i64* i, const double* d, const double* z, double* delta,
                       const double* rho, double* sigma, double* work) {
  lasd5(*i, d, z, delta, *rho, sigma, work);
}

void qvx_lapack_slaed6(const i64*, const i64* upper, const float*, const float* d, const float* z,
                       const float* value, float* root, i64* info) {
  laed6(*upper, d, z, *value, root, info);
}
void qvx_lapack_dlaed6(const i64*, const i64* upper, const double*, const double* d,
                       const double* z, const double* value, double* root, i64* info) {
  laed6(*upper, d, z, *value, root, info);
}
