// Roots of the secular equation
//
//   w(sigma) = 1 / rho + sum over j of z(j)^2 / (d(j)^2 - sigma^2) = 0
//
// for poles d(0) < d(1) < ... and rho > 0: the singular values of a diagonal matrix to which one
// row was added. One lies between each pole and the next, and one above the last.
//
// The unknown is the distance tau from the nearest pole, the origin. Each step forms all
// differences d(j) - sigma and sums d(j) + sigma anew from it, so that these are exact to the last
// digits, however near a pole the root is. Moved step by step, each would gather errors of its own,
// and the singular vectors made of them wouldn't be orthogonal.
//
// The steps are those of R.-C. Li, "Solving secular equations stably and efficiently" (1993): a
// hybrid of his fixed weight and his middle way.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/integers.h"
#include "qvx/lapack_core.h"

namespace qvx::lapack {

inline void lasd5(i64 i, const float* d, const float* z, float* delta, float rho, float* sigma,
                  float* work) {
  qvx_lapack_slasd5(&i, d, z, delta, &rho, sigma, work);
}
inline void lasd5(i64 i, const double* d, const double* z, double* delta, double rho, double* sigma,
                  double* work) {
  qvx_lapack_dlasd5(&i, d, z, delta, &rho, sigma, work);
}
inline void laed6(i64 iteration, i64 upper, float rho, const float* d, const float* z, float value,
                  float* root, i64* info) {
  qvx_lapack_slaed6(&iteration, &upper, &rho, d, z, &value, root, info);
}
inline void laed6(i64 iteration, i64 upper, double rho, const double* d, const double* z,
                  double value, double* root, i64* info) {
  qvx_lapack_dlaed6(&iteration, &upper, &rho, d, z, &value, root, info);
}

template <class R>
R square(R x) {
  return x * x;
}

// The roots of c * x^2 - a * x + b = 0 with the two signs of the square root q, without
// cancellation.
template <class R>
R root_plus(R c, R a, R b) {
  const R q = std::sqrt(std::fabs(a * a - 4 * b * c));
  return a >= 0 ? (a + q) / (2 * c) : 2 * b / (a - q);
}
template <class R>
R root_minus(R c, R a, R b) {
  const R q = std::sqrt(std::fabs(a * a - 4 * b * c));
  return a <= 0 ? (a - q) / (2 * c) : 2 * b / (a + q);
}

// From a change of x^2 to the change of x.
template <class R>
R change_of_root(R x, R change) {
  return change / (x + std::sqrt(std::fabs(x * x + change)));
}

template <class R>
struct secular_equation {
  static constexpr int last_step = 400;

  i64 n;
  const R *d, *z;
  R rho;
  R *delta, *work;       // d(j) - sigma and d(j) + sigma
  R tau = 0, sigma = 0;  // distances of the root from the origin and from zero

  // d(j)^2 - sigma^2
  R distance(i64 j) const { return delta[j] * work[j]; }
  R term(i64 j) const { return z[j] * z[j] / distance(j); }

  void place(i64 origin, R from_origin) {
    tau = from_origin;
    sigma = d[origin] + from_origin;
    for (i64 j = 0; j < n; j++) {
      delta[j] = (d[j] - d[origin]) - from_origin;
      work[j] = (d[j] + d[origin]) + from_origin;
    }
  }

  // A sum of terms, its derivative and the sum of all sums on the way, which bounds the error.
  struct sum {
    R value = 0, slope = 0, error = 0;

    void add(const secular_equation& w, i64 j) {
      const R t = w.z[j] / w.distance(j);
      value += w.z[j] * t;
      slope += t * t;
      error += value;
    }
  };
  // w and its derivative. `below` sums up the poles before the origin, `above` those behind it.
  struct value {
    sum below, above;
    R w, slope, error;

    bool is_zero() const { return std::fabs(w) <= std::numeric_limits<R>::epsilon() / 2 * error; }
  };
};

// The root above the last pole.
template <class R>
class last_root : public secular_equation<R> {
  using base = secular_equation<R>;
  using base::d, base::z, base::rho, base::tau, base::distance;

 public:
  using base::sigma;

  explicit last_root(const base& equation) : base(equation), last_(this->n - 1) {}

  // Answers whether the root was found; `sigma` is it then.
  bool find() {
    this->place(last_, guess());
    auto now = evaluate();
    for (int step = 2; step <= base::last_step; step++) {
      if (now.is_zero()) return true;
      this->place(last_, tau + change_of_root(sigma, correction(now, step == 2)));
      now = evaluate();
    }
    return false;
  }

 private:
  // All other poles taken as they are seen from the middle of the interval.
  R guess() {
    const R end = d[last_], before = d[last_ - 1];
    this->place(last_, change_of_root(end, rho / 2));
    R others = 0;
    for (i64 j = 0; j < last_ - 1; j++) others += this->term(j);
    const R c = 1 / rho + others;
    const R w = c + this->term(last_ - 1) + this->term(last_);
    const R gap = (end - before) * (end + before), weight = square(z[last_]);
    if (w <= 0) {
      const R top = std::sqrt(end * end + rho);
      const R limit = square(z[last_ - 1]) / ((before + top) * (end - before + rho / (end + top))) +
                      weight / rho;
      if (c <= limit) return change_of_root(end, rho);
    }
    return change_of_root(end,
                          root_plus(c, -c * gap + square(z[last_ - 1]) + weight, -weight * gap));
  }

  typename base::value evaluate() const {
    typename base::value now;
    for (i64 j = 0; j < last_; j++) now.below.add(*this, j);
    now.above.add(*this, last_);
    const R below = now.below.value, above = now.above.value;
    now.w = 1 / rho + above + below;
    now.slope = now.below.slope + now.above.slope;
    now.error = -8 * (below + above) + std::fabs(now.below.error) - above + 1 / rho;
    return now;
  }

  // Of sigma^2: w is taken for a function with two poles.
  R correction(const typename base::value& now, bool first) const {
    const R p = distance(last_ - 1), q = distance(last_), w = now.w;
    R c = w - p * now.below.slope - q * now.above.slope;
    if (first) c = std::fabs(c);
    R change = first && c == 0 ? rho - sigma * sigma
                               : root_plus(c, (p + q) * w - p * q * now.slope, p * q * w);
    if (w * change > 0) change = -w / now.slope;
    if (first && change - q > rho) change = rho + q;
    if (!first && change - q <= 0) change /= 2;
    return change;
  }

  i64 last_;
};

// The root between the poles i and i + 1.
template <class R>
class middle_root : public secular_equation<R> {
  using base = secular_equation<R>;
  using value = typename base::value;
  using base::n, base::d, base::z, base::rho, base::tau, base::distance;

 public:
  using base::sigma;

  middle_root(const base& equation, i64 i)
      : base(equation), i_(i), gap_((d[i + 1] - d[i]) * (d[i + 1] + d[i])) {}

  bool find() {
    guess();
    value now = evaluate();
    choose_model(now);
    for (int step = 2; step <= base::last_step; step++) {
      if (now.is_zero()) return true;
      now.w <= 0 ? low_ = std::max(low_, tau) : high_ = std::min(high_, tau);
      const R change = three_poles_ ? three_pole_change(now, step) : two_pole_change(now);
      this->place(origin_, next(now, change));
      const R before = now.w;
      now = evaluate();
      review_weights(now.w, before, step == 2);
    }
    return false;
  }

 private:
  // All other poles taken as they are seen from the middle of the interval.
  void guess() {
    const R lower = d[i_], upper = d[i_ + 1];
    const R middle = std::sqrt((lower * lower + upper * upper) / 2);
    const R half = gap_ / 2 / (lower + middle);
    this->place(i_, half);
    R others = 0;
    for (i64 j = 0; j < i_; j++) others += this->term(j);
    for (i64 j = n - 1; j > i_ + 1; j--) others += this->term(j);
    const R c = 1 / rho + others, w = c + this->term(i_) + this->term(i_ + 1);
    const R below = square(z[i_]), above = square(z[i_ + 1]);

    R start;
    near_lower_ = w > 0;
    if (near_lower_) {
      origin_ = i_;
      low_ = 0, high_ = half;
      start = change_of_root(lower, root_minus(c, c * gap_ + below + above, below * gap_));
      const R small = std::sqrt(std::numeric_limits<R>::epsilon() / 2);
      // A pole whose square vanishes is as good as zero.
      tiny_pole_ = lower * lower >= std::numeric_limits<R>::min() && lower <= small * upper &&
                   std::fabs(z[i_]) <= small;
      if (tiny_pole_) start = std::min(10 * lower, high_);
    } else {
      origin_ = i_ + 1;
      low_ = -(gap_ / 2 / (upper + middle)), high_ = 0;
      start = change_of_root(upper, -root_plus(c, c * gap_ - below - above, -above * gap_));
    }
    this->place(origin_, start);
  }

  value evaluate() const {
    value now;
    for (i64 j = 0; j < origin_; j++) now.below.add(*this, j);
    for (i64 j = n - 1; j > origin_; j--) now.above.add(*this, j);
    const R t = z[origin_] / distance(origin_), own = z[origin_] * t;
    const R below = now.below.value, above = now.above.value;
    now.w = 1 / rho + above + below + own;
    now.slope = now.below.slope + now.above.slope + t * t;
    now.error = 8 * (above - below) + std::fabs(now.below.error) + now.above.error + 2 / rho +
                3 * std::fabs(own);
    return now;
  }

  // Where the root is far from the nearest pole, that one counts beside both its neighbours.
  void choose_model(const value& now) {
    const R others = 1 / rho + now.above.value + now.below.value;
    three_poles_ = origin_ > 0 && origin_ < n - 1 && (near_lower_ ? others < 0 : others > 0);
  }

  // The change of sigma^2 to the root of a function with the poles i and i + 1, which has the value
  // and the slope of w. It keeps the weight of the nearer pole; when that proves slow, it goes the
  // middle way and has the slopes of both sides instead.
  R two_pole_change(value now) const {
    const R p = distance(i_), q = distance(i_ + 1), w = now.w;
    const R pole = distance(origin_), other = near_lower_ ? q : p;
    R c;
    if (middle_way_) {
      (near_lower_ ? now.below : now.above).slope += square(z[origin_] / pole);
      c = w - p * now.below.slope - q * now.above.slope;
    } else {
      c = w - other * now.slope + (near_lower_ ? gap_ : -gap_) * square(z[origin_] / pole);
    }
    const R a = (p + q) * w - p * q * now.slope, b = p * q * w;
    if (c != 0) return root_minus(c, a, b);
    if (a != 0) return b / a;
    return b / (middle_way_
                    ? p * p * now.below.slope + q * q * now.above.slope
                    : square(z[origin_]) + other * other * (now.below.slope + now.above.slope));
  }

  // The same with the nearest pole and both its neighbours.
  R three_pole_change(const value& now, int step) {
    const i64 k = origin_;
    const R p = distance(k - 1), q = distance(k + 1);
    const R below = now.below.slope, above = now.above.slope;
    const R others = 1 / rho + now.below.value + now.above.value;
    const R gap = (d[k + 1] - d[k - 1]) * (d[k + 1] + d[k - 1]);
    R c, weights[] = {0, square(z[k]), 0};
    if (middle_way_) {
      c = others - p * below - q * above;
      weights[0] = p * p * below;
      weights[2] = q * q * above;
    } else if (near_lower_) {
      const R t = square(z[k - 1] / p);
      c = others - q * (below + above) + gap * t;
      weights[0] = square(z[k - 1]);
      weights[2] = q * q * (below < t ? above : below - t + above);
    } else {
      const R t = square(z[k + 1] / q);
      c = others - p * (below + above) - gap * t;
      weights[0] = p * p * (above < t ? below : below + (above - t));
      weights[2] = square(z[k + 1]);
    }
    const R poles[] = {p, distance(k), q};
    R change;
    i64 failed;
    laed6(step, near_lower_, c, poles, weights, now.w, &change, &failed);
    if (failed == 0) return change;
    three_poles_ = false;
    return two_pole_change(now);
  }

  // The next tau, strictly between the bounds found so far: those are the pole or were tried, and
  // trying one again would change nothing. A step that would round onto the pole ends beside it,
  // and so does one beyond a tiny pole: halves would take too many steps to come near.
  R next(const value& now, R change) const {
    if (now.w * change >= 0) change = -now.w / now.slope;
    R wanted = tau + change_of_root(sigma, change);
    if (wanted == 0 || (tiny_pole_ && wanted < 0)) wanted = std::numeric_limits<R>::epsilon() * tau;
    if (wanted > low_ && wanted < high_) return wanted;
    const R bound = now.w < 0 ? high_ : low_;
    // The geometric mean, whose square might vanish.
    if (tiny_pole_ && bound > 0) return std::sqrt(tau) * std::sqrt(bound);
    return tau + (bound - tau) / 2;
  }

  void review_weights(R now, R before, bool first) {
    const R slow = std::fabs(before) / 10;
    if (first)
      middle_way_ = (near_lower_ ? -now : now) > slow;
    else if (now * before > 0 && std::fabs(now) > slow)
      middle_way_ = !middle_way_;
  }

  i64 i_, origin_ = 0;
  R gap_;                    // of the squares of the poles i and i + 1
  R low_ = 0, high_ = 0;     // of tau
  bool near_lower_ = false;  // which pole is the origin
  bool tiny_pole_ = false, three_poles_ = false, middle_way_ = false;
};

// Root i, counted from one. `info` becomes 1 if it wasn't found.
template <class R>
void lasd4(i64 n, i64 i, const R* d, const R* z, R* delta, R rho, R* sigma, R* work, i64* info) {
  *info = 0;
  if (n == 1) {
    *sigma = std::sqrt(d[0] * d[0] + rho * z[0] * z[0]);
    delta[0] = work[0] = 1;
    return;
  }
  if (n == 2) return lasd5(i, d, z, delta, rho, sigma, work);
  const secular_equation<R> equation{n, d, z, rho, delta, work};
  const auto find = [&](auto&& root) {
    *info = !root.find();
    *sigma = root.sigma;
  };
  if (i == n)
    find(last_root<R>(equation));
  else
    find(middle_root<R>(equation, i - 1));
}

}  // namespace qvx::lapack
