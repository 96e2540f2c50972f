// What stands before and after the real transform of n values, so that the two make a
// trigonometric transform.
//
// With t = pi / n the tables of a transform hold, as far as its type needs them,
//   sines:     sin(k t) for k = 1, 2, ...
//   rotations: cos(k t), sin(k t) for k = 1, 2, ...
//   halves:    sin((k + 1/2) t) for k = 0, 1, ...
//   quarters:  sin((k + 1/2) t / 2) for k = 0, 1, ...
// The factors even and odd are for the elements at even and at odd places.
#pragma once

#include <numbers>

#include "pde/trig/loops.h"

namespace qvx::trig {

// A packed spectrum is Y(0), for even n then Y(n/2), and from here on the real and imaginary parts
// of Y(1), Y(2), ...
template <class R>
R* spectrum_pairs(R* x, i64 n) {
  return x + 2 - n % 2;
}
inline i64 spectrum_count(i64 n) {
  return (n - 1) / 2;
}

// Spectra whose one part becomes a result at once and whose other part has to be added up. The
// results lie in turn; for odd n each sum comes before the value of its pair. Gives the whole sum.
template <class R, class Split>
QVX_INLINE inline R spread(R* x, i64 n, R sum, Split&& split) {
  R* const spectrum = spectrum_pairs(x, n);
  const bool sum_first = n % 2;
  upwards<R>(spectrum_count(n), [&](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    const auto y = take_pairs<V>(spectrum + 2 * k);
    const auto [value, term] = split(y.first, y.second);
    const auto sums = add_up<R>(term);
    const V result = sum + (sum_first ? sums.before : sums.after);
    sum += sums.total;
    if (sum_first)
      put_pairs(spectrum + 2 * k, result, value);
    else
      put_pairs(spectrum + 2 * k, value, result);
  });
  return sum;
}

// DST-I of x(1) to x(n-1): x(k) = 2 sum x(j) sin(pi j k / n).
template <class R>
void before_dst1(R* x, i64 n, const R* sines, R scale) {
  x[0] = 0;
  upwards<R>((n - 1) / 2, [&](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    R *low = x + 1 + k, *high = x + n - 1 - k;
    const V a = take<V>(low), b = take_back<V>(high);
    const V even = take<V>(sines + k) * (a + b) * (2 * scale), odd = (a - b) * scale;
    put(low, even + odd), put_back(high, even - odd);
  });
  if (n % 2 == 0) x[n / 2] *= 4 * scale;
}
template <class R>
void after_dst1(R* x, i64 n) {
  const R first = x[0] / 2;
  x[0] = 0;
  if (n % 2 == 0) x[1] = first;
  spread(x, n, first, [](auto re, auto im) QVX_INLINE { return pairs{-im, re}; });
}

// DCT-I of x(0) to x(n): x(k) = x(0) + (-1)^k x(n) + 2 sum x(j) cos(pi j k / n). Gives x(1), which
// is a sum of its own.
template <class R>
R before_dct1(R* x, i64 n, const R* rotations, R scale) {
  pack<R> sums = {(x[0] - x[n]) * scale};
  x[0] = (x[0] + x[n]) * scale;
  upwards<R>((n - 1) / 2, [&](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    R *low = x + 1 + k, *high = x + n - 1 - k;
    const V a = take<V>(low), b = take_back<V>(high);
    const V even = (a + b) * scale, odd = (a - b) * (2 * scale);
    const auto [cosine, sine] = take_pairs<V>(rotations + 2 * k);
    if constexpr (std::is_same_v<V, R>)
      sums[0] += cosine * odd;
    else
      sums += cosine * odd;
    put(low, even - sine * odd), put_back(high, even + sine * odd);
  });
  if (n % 2 == 0) x[n / 2] *= 2 * scale;
  return add_places(sums);
}
template <class R>
void after_dct1(R* x, i64 n, R first) {
  const R middle = x[1];
  if (n % 2 == 0) x[1] = first;
  const R last = spread(x, n, first, [](auto re, auto im) QVX_INLINE { return pairs{re, -im}; });
  x[n] = n % 2 ? last : middle;
}

// A DCT-II ends with this and a DCT-III begins with it: the sum and the difference of x(k) and
// x(n-k) are turned by k t / 2. For even n, x(n/2) is its own opposite and written twice.
template <class R>
void turn_opposites(R* x, i64 n, const R* rotations, const R* halves) {
  const auto turn = [](auto& a, auto& b, auto cosine, auto sine) QVX_INLINE {
    const auto sum = a + b, difference = a - b;
    a = cosine * sum - sine * difference;
    b = sine * sum + cosine * difference;
  };
  const i64 count = n / 2;
  // cos((k + 1/2) t) = sin((n/2 - k - 1/2) t)
  const auto cosine_of_half = [=](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    const i64 rest = count - 1 - k;
    return n % 2 ? take_pairs_back<V>(rotations + 2 * rest).second : take_back<V>(halves + rest);
  };
  upwards<R>(count / 2, [&](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    R *low = x + 1 + 2 * k, *high = x + n - 2 - 2 * k;
    auto a = take_pairs<V>(low), b = take_pairs_back<V>(high);
    const auto [cosine, sine] = take_pairs<V>(rotations + 2 * k);
    turn(a.first, b.second, cosine_of_half(v, k), take<V>(halves + k));
    turn(a.second, b.first, cosine, sine);
    put_pairs(low, a.first, a.second), put_pairs_back(high, b.first, b.second);
  });
  if (count % 2) turn(x[count], x[n - count], cosine_of_half(R(), count / 2), halves[count / 2]);
}

// DCT-II of x(0) to x(n-1): x(j) = 2 sum x(k) cos(pi j (2k+1) / 2n). The sum and the difference of
// two neighbours are a value of the spectrum, which lies a place higher for even n.
template <class R>
void before_dct2(R* x, i64 n, R even, R odd) {
  const R last = x[n - 1] * odd;
  downwards<R>(spectrum_count(n), [&](auto v, i64 k) QVX_INLINE {
    const auto [first, second] = take_pairs<decltype(v)>(x + 1 + 2 * k);
    const auto a = first * (odd / 2), b = second * (even / 2);
    put_pairs(spectrum_pairs(x, n) + 2 * k, a + b, a - b);
  });
  x[0] *= even;
  if (n % 2 == 0) x[1] = last;
}
template <class R>
void after_dct2(R* x, i64 n, const R* rotations, const R* halves) {
  x[0] *= 2;
  turn_opposites(x, n, rotations, halves);
}

// DCT-III, the same backwards: x(k) = x(0) + 2 sum x(j) cos(pi j (2k+1) / 2n).
template <class R>
void after_dct3(R* x, i64 n, R even, R odd) {
  const R last = x[1] * odd;
  x[0] *= even;
  upwards<R>(spectrum_count(n), [&](auto v, i64 k) QVX_INLINE {
    const auto [re, im] = take_pairs<decltype(v)>(spectrum_pairs(x, n) + 2 * k);
    put_pairs(x + 1 + 2 * k, (re + im) * odd, (re - im) * even);
  });
  if (n % 2 == 0) x[n - 1] = last;
}

// DCT-IV of x(0) to x(n-1): x(k) = 2 sum x(j) cos(pi (2j+1) (2k+1) / 4n), and DST-IV with the sine,
// which is that of the reversed line with every other sign changed.
//
// For even n the complex numbers (x(2m) + i x(n-1-2m)) exp(-pi i (4m+1) / 4n) go through the real
// transform as they lie.
template <class R>
void before_dct4(R* x, i64 n, const R* quarters, bool reversed) {
  upwards<R>(n / 4, [&](auto v, i64 m) QVX_INLINE {
    using V = decltype(v);
    R *low = x + 2 * m, *high = x + n - 2 - 2 * m;
    auto a = take_pairs<V>(low), b = take_pairs_back<V>(high);
    if (reversed) std::swap(a.first, b.second), std::swap(a.second, b.first);
    const auto p = take_pairs<V>(quarters + 2 * m);
    const auto q = take_pairs_back<V>(quarters + n - 2 - 2 * m);
    put_pairs(low, a.first * q.second + b.second * p.first,
              b.second * q.second - a.first * p.first);
    put_pairs_back(high, b.first * p.second + a.second * q.first,
                   a.second * p.second - b.first * q.first);
  });
  if (n % 4) {
    R* const middle = x + n / 2 - 1;
    const auto [sine, cosine] = take_pairs<R>(quarters + n / 2 - 1);
    if (reversed) std::swap(middle[0], middle[1]);
    put_pairs(middle, middle[0] * cosine + middle[1] * sine, middle[1] * cosine - middle[0] * sine);
  }
}
// With A = Y(k) and B = conj(Y(n/2-k)), p = exp(-pi i k/n) (A+B) and q = exp(pi i k/n) (A-B) hold
// four results. Two of them lie a place below their spectrum's, so at the upper end one waits for
// the next step.
template <class R>
void after_dct4(R* x, i64 n, const R* rotations, R even, R odd) {
  const R first = x[0], middle = x[1];
  R waiting = (middle - first) * odd;
  x[0] = (middle + first) * even;
  const i64 count = (n / 2 - 1) / 2;
  upwards<R>(count, [&](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    R *low = x + 2 + 2 * k, *high = x + n - 2 - 2 * k;
    const auto a = take_pairs<V>(low), b = take_pairs_back<V>(high);
    const auto [cosine, sine] = take_pairs<V>(rotations + 2 * k);
    const pairs<V> sum = {a.first + b.first, a.second - b.second};
    const pairs<V> difference = {a.first - b.first, a.second + b.second};
    const pairs<V> p = {cosine * sum.first + sine * sum.second,
                        cosine * sum.second - sine * sum.first};
    const pairs<V> q = {cosine * difference.first - sine * difference.second,
                        cosine * difference.second + sine * difference.first};
    put_pairs(low - 1, (p.first + q.second) * odd, (p.first - q.second) * even);
    put_pairs_back(high, (q.first - p.second) * even,
                   delayed((q.first + p.second) * -odd, waiting));
  });
  R* const last = x + n - 2 - 2 * count;
  if (n % 4 == 0) {
    const R root = std::numbers::sqrt2_v<R>, re = last[0], im = last[1];
    last[-1] = root * (re + im) * odd;
    last[0] = root * (re - im) * even;
  }
  last[1] = waiting;
}

// For odd n the line goes on beyond its ends as the cosines do: it is mirrored at the lower end,
// and with the other sign at the upper one. Every second element of it, from the middle on and with
// changing signs, is a line whose real transform has the results.
template <class R>
void before_odd_dct4(const R* x, i64 n, R* line, bool reversed) {
  R sign = 1;
  for (i64 m = 0, j = (n - 1) / 2, step = 2; m < n; m++) {
    line[m] = sign * x[reversed ? n - 1 - j : j];
    sign = -sign;
    j += step;
    if (j >= n) j = 2 * n - 1 - j, step = -2, sign = -sign;
    if (j < 0) j = -1 - j, step = 2;
  }
}
template <class R>
void after_odd_dct4(const R* line, i64 n, R* x, R even, R odd) {
  // Y(h) makes the results at the distance h from the middle, with signs that come round after
  // four.
  R of_re[4], of_im[4];
  for (i64 k = 0; k < 4; k++) {
    const R factor = std::numbers::sqrt2_v<R> * (k % 2 ? odd : even);
    of_re[k] = k == 1 || k == 2 ? -factor : factor;
    of_im[k] = k >= 2 ? -factor : factor;
  }
  const i64 middle = (n - 1) / 2;
  x[middle] = of_re[middle % 4] * line[0];
  for (i64 h = 1; h <= middle; h++) {
    const R re = line[2 * h - 1], im = line[2 * h];
    const i64 low = middle - h, high = middle + h;
    x[low] = of_re[low % 4] * re - of_im[low % 4] * im;
    x[high] = of_re[high % 4] * re + of_im[high % 4] * im;
  }
}

template <class R>
void reverse(R* x, i64 n) {
  upwards<R>(n / 2, [&](auto v, i64 k) QVX_INLINE {
    using V = decltype(v);
    const V a = take<V>(x + k), b = take_back<V>(x + n - 1 - k);
    put(x + k, b), put_back(x + n - 1 - k, a);
  });
}

}  // namespace qvx::trig
