// Norms of general, symmetric and Hermitian matrices. A NaN anywhere makes the norm NaN.
#pragma once

#include "blas/level1/sums.h"
#include "common/letters.h"

namespace qvx::lapack {

using level1::i64;
using level1::single;
using level1::whole;

// sqrt(re^2 + im^2) of two numbers, without care for the range.
inline __m128d root_of_squares(__m128d a, __m128d b) {
  a *= a, b *= b;
  return _mm_sqrt_pd(_mm_unpacklo_pd(a, b) + _mm_unpackhi_pd(a, b));
}

// The same for numbers whose squares may leave the range.
[[gnu::noinline]] inline double scaled_modulus(cdouble z) {
  const double scale = power_near_inverse(z), re = z.re * scale, im = z.im * scale;
  return std::sqrt(re * re + im * im) / scale;
}

// The moduli of as many elements as a pack has real numbers, or of one.
inline __m128 moduli(whole, const float* x) {
  return level1::magnitude(load(x));
}
inline __m128d moduli(whole, const double* x) {
  return level1::magnitude(load(x));
}
inline __m128 moduli(whole, const cfloat* x) {
  const auto pair = [](__m128 v) {
    return _mm_cvtpd_ps(root_of_squares(_mm_cvtps_pd(v), _mm_cvtps_pd(_mm_movehl_ps(v, v))));
  };
  return _mm_movelh_ps(pair(load(x)), pair(load(x + 2)));
}
inline __m128d moduli(whole, const cdouble* x) {
  const __m128d root = root_of_squares(load(x), load(x + 1));
  const __m128d safe = (__m128d)((root > 0x1p-480) & (root < 0x1p480));
  if (_mm_movemask_pd(safe) == 3) [[likely]]
    return root;
  return __m128d{scaled_modulus(x[0]), scaled_modulus(x[1])};
}
template <class T>
pack<real_of<T>> moduli(single, const T* x) {
  if constexpr (!is_complex<T>)
    return level1::magnitude(load<1>(x));
  else if constexpr (sizeof(T) == 8)
    return pack<T>{float(std::sqrt(double(x->re) * x->re + double(x->im) * x->im))};
  else
    return pack<T>{scaled_modulus(*x)};
}

// Calls take(k, whole or single, i) until n elements are done, with k = 0, 1, 2, 3 in turn.
template <class R, class Take>
QVX_INLINE inline void each_pack(i64 n, Take take) {
  constexpr int step = width<R>, sums = 4;
  i64 i = 0;
  for (; i <= n - sums * step; i += sums * step)
    unroll<sums>([&](auto k) QVX_INLINE { take(k, whole{}, i + k * step); });
  for (; i <= n - step; i += step) take(0, whole{}, i);
  for (; i < n; i++) take(0, single{}, i);
}

// The largest number so far, or a NaN if there was one.
template <class R>
class maximum {
 public:
  void take(R x) {
    if (x > value_ || x != x) value_ = x;
  }
  R value() const { return value_; }

 private:
  R value_ = 0;
};

template <class T, class R = real_of<T>>
R largest_modulus(i64 n, const T* x) {
  pack<R> most[4] = {}, sums[4] = {};  // the sum is NaN if a term is
  each_pack<R>(n, [&](int k, auto count, i64 i) QVX_INLINE {
    const pack<R> m = moduli(count, x + i);
    most[k] = m > most[k] ? m : most[k];
    sums[k] += m;
  });
  const R sum = add_places(level1::merge<4>(sums));
  if (sum != sum) return sum;
  maximum<R> result;
  for (const pack<R>& v : most)
    for (int k = 0; k < width<R>; k++) result.take(v[k]);
  return result.value();
}

// The sum of the moduli. Long vectors are cut, for a sum mustn't outgrow its terms. `also(count, i,
// moduli)` sees the packs.
template <class T, class R = real_of<T>, class Also>
QVX_INLINE inline R sum_moduli(i64 n, const T* x, Also also) {
  double total = 0;
  for (i64 first = 0; first < n; first += 4096) {
    pack<R> sums[4] = {};
    each_pack<R>(std::min<i64>(n - first, 4096), [&](int k, auto count, i64 i) QVX_INLINE {
      const pack<R> m = moduli(count, x + first + i);
      also(count, first + i, m);
      sums[k] += m;
    });
    total += add_places(level1::merge<4>(sums));
  }
  return R(total);
}

// The largest sum of the moduli in a row; the sums are left in `sums`.
template <class T, class R = real_of<T>>
R largest_row_sum(i64 m, i64 n, const T* a, i64 lda, R* sums) {
  std::fill_n(sums, m, R(0));
  const auto add_columns = [&](auto columns, i64 j) QVX_INLINE {
    each_pack<R>(m, [&](int, auto count, i64 i) QVX_INLINE {
      pack<R> sum = load(count, sums + i);
      unroll<columns>([&](auto c) QVX_INLINE { sum += moduli(count, a + i + (j + c) * lda); });
      store(count, sums + i, sum);
    });
  };
  i64 j = 0;
  for (; j <= n - 4; j += 4) add_columns(constant<4>{}, j);
  for (; j < n; j++) add_columns(constant<1>{}, j);
  maximum<R> result;
  for (i64 i = 0; i < m; i++) result.take(sums[i]);
  return result.value();
}

// The square root of sum(scale), which adds up the squares of all elements times `scale`. Squares
// of doubles may need a second look.
template <class R, class Sum>
R root_of_sum(Sum sum) {
  const double squares = sum(1.0);
  if (std::is_same_v<R, float> || (squares > 1e-290 && squares < 1e300))
    return R(std::sqrt(squares));
  const double scale = squares < 1 ? 0x1p600 : 0x1p-600;
  return R(std::sqrt(sum(scale)) / scale);
}

template <class T>
double sum_of_squares(i64 n, const T* x, double scale) {
  return level1::sum_of_squares(n, x, 1, [=](auto v) { return scale * v; });
}

template <class T, class R = real_of<T>>
R lange(const char* norm, i64 m, i64 n, const T* a, i64 lda, R* work) {
  if (m < 1 || n < 1) return 0;
  maximum<R> result;
  if (is_letter(norm, 'M')) {
    for (i64 j = 0; j < n; j++) result.take(largest_modulus(m, a + j * lda));
  } else if (is_letter(norm, 'O') || *norm == '1') {
    for (i64 j = 0; j < n; j++) result.take(sum_moduli(m, a + j * lda, [](auto...) {}));
  } else if (is_letter(norm, 'I')) {
    return largest_row_sum(m, n, a, lda, work);
  } else if (is_letter(norm, 'F') || is_letter(norm, 'E')) {
    return root_of_sum<R>([=](double scale) {
      double sum = 0;
      for (i64 j = 0; j < n; j++) sum += sum_of_squares(m, a + j * lda, scale);
      return sum;
    });
  }
  return result.value();
}

// A symmetric or Hermitian matrix, of which one triangle is stored. A Hermitian diagonal is real,
// whatever its imaginary parts hold.
template <bool Hermitian, class T>
struct stored_triangle {
  bool upper;
  i64 n;
  const T* a;
  i64 lda;

  real_of<T> diagonal(i64 j) const {
    const T x = a[j * (lda + 1)];
    if constexpr (Hermitian)
      return std::fabs(x.re);
    else
      return moduli(single{}, &x)[0];
  }
  // The stored elements of column j beside the diagonal are those of `rows(j)` rows from first(j).
  i64 first(i64 j) const { return upper ? 0 : j + 1; }
  i64 rows(i64 j) const { return upper ? j : n - 1 - j; }
  const T* column(i64 j) const { return a + first(j) + j * lda; }
};

// The largest sum of the moduli in a column or row. An element beside the diagonal stands for two:
// its column adds it up, its row finds it in `sums`.
template <bool Hermitian, class T, class R = real_of<T>>
R largest_sum(const stored_triangle<Hermitian, T>& a, R* sums) {
  std::fill_n(sums, a.n, R(0));
  maximum<R> result;
  for (i64 j = 0; j < a.n; j++) {
    R* const of_rows = sums + a.first(j);
    const R sum = sum_moduli(a.rows(j), a.column(j), [=](auto count, i64 i, auto m) QVX_INLINE {
      store(count, of_rows + i, load(count, of_rows + i) + m);
    });
    const R total = sums[j] + (sum + a.diagonal(j));
    // Upper triangles have more to come for this row.
    if (a.upper)
      sums[j] = total;
    else
      result.take(total);
  }
  if (a.upper)
    for (i64 j = 0; j < a.n; j++) result.take(sums[j]);
  return result.value();
}

template <bool Hermitian, class T, class R = real_of<T>>
R lansy(const char* norm, const char* uplo, i64 n, const T* a, i64 lda, R* work) {
  if (n < 1) return 0;
  const bool sums = is_letter(norm, 'I') || is_letter(norm, 'O') || *norm == '1';
  const bool squares = is_letter(norm, 'F') || is_letter(norm, 'E');
  if (!sums && !squares && !is_letter(norm, 'M')) return 0;
  const stored_triangle<Hermitian, T> matrix{is_letter(uplo, 'U'), n, a, lda};
  if (sums) return largest_sum(matrix, work);
  if (squares)
    return root_of_sum<R>([=](double scale) {
      double beside = 0, diagonal = 0;
      for (i64 j = 0; j < n; j++) {
        beside += sum_of_squares(matrix.rows(j), matrix.column(j), scale);
        const R x = matrix.diagonal(j);
        diagonal += sum_of_squares(1, &x, scale);
      }
      return 2 * beside + diagonal;
    });
  maximum<R> result;
  for (i64 j = 0; j < n; j++) {
    result.take(largest_modulus(matrix.rows(j), matrix.column(j)));
    result.take(matrix.diagonal(j));
  }
  return result.value();
}

}  // namespace qvx::lapack
