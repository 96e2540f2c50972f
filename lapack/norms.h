// Norms of general, symmetric and Hermitian matrices. A NaN anywhere makes the norm NaN.
#pragma once

#include <cstring>

#include "blas/level1/sums.h"
#include "blas/level2/storage.h"
#include "common/letters.h"

namespace qvx::lapack {

using level1::single;
using level1::whole;

// The modulus of a number whose squares may leave the range of doubles.
[[gnu::noinline]] inline double extended_modulus(cdouble z) {
  return double(std::sqrt(squared_modulus(complex<__float80>(z))));
}

// The moduli of two elements, or of one and a zero. Everything here is added up in double
// precision: sums of floats would soon outgrow their terms.
template <class Count, class T>
QVX_INLINE inline __m128d moduli(Count count, const T* x) {
  if constexpr (!is_complex<T>) {
    return level1::magnitude(load_double(count, x));
  } else {
    const T* const other = x + std::is_same_v<Count, whole>;
    const __m128d a = load_double(whole{}, &x->re), b = load_double(whole{}, &other->re);
    const __m128d re = _mm_unpacklo_pd(a, b), im = _mm_unpackhi_pd(a, b);
    __m128d root = _mm_sqrt_pd(re * re + im * im);
    if constexpr (std::is_same_v<T, cdouble>) {
      const auto exact = ((root > 0x1p-480) & (root < 0x1p480)) | (_mm_or_pd(re, im) == 0);
      if (_mm_movemask_pd(__m128d(exact)) != 3) [[unlikely]]
        root = __m128d{extended_modulus(*x), extended_modulus(*other)};
    }
    return std::is_same_v<Count, whole> ? root : _mm_move_sd(__m128d{}, root);
  }
}

// Calls take(k, whole or single, i) until n elements are done, with k = 0, 1, 2, 3 in turn.
template <class Take>
QVX_INLINE inline void each_pair(i64 n, Take take) {
  i64 i = 0;
  for (; i <= n - 8; i += 8) unroll<4>([&](auto k) QVX_INLINE { take(k, whole{}, i + 2 * k); });
  for (; i <= n - 2; i += 2) take(0, whole{}, i);
  if (i < n) take(0, single{}, i);
}

// The distance to the next column if it is worth asking for ahead, else 0. The processor does that
// by itself for a whole matrix, but not for triangles and strips.
template <class T>
i64 next_column(i64 size, i64 lda) {
  return level2::come_from_memory<T>(size) ? lda : 0;
}

// Asks for eight elements when the first of each_pair's four turns comes to x.
template <class T>
QVX_INLINE inline void fetch_next(int turn, const T* x, i64 next) {
  if (turn == 0 && next != 0) fetch(x + next, 8 * sizeof(T));
}

// The largest number so far, or a NaN if there was one. Both are found without a branch: numbers in
// no order would mislead it.
class maximum {
 public:
  void take(double x) {
    value_ = x > value_ ? x : value_;
    sum_ += x;
  }
  double value() const { return sum_ != sum_ ? sum_ : value_; }

 private:
  double value_ = 0, sum_ = 0;  // the sum is NaN if a number is
};

// The largest in n columns. column(j) tells how many elements each has, and where.
template <class Column>
double largest_modulus(i64 n, Column column, i64 next = 0) {
  __m128d most[4] = {}, sums[4] = {};  // the sum is NaN if a term is
  for (i64 j = 0; j < n; j++) {
    const auto [rows, x] = column(j);
    each_pair(rows, [&, x = x](int k, auto count, i64 i) QVX_INLINE {
      fetch_next(k, x + i, next);
      const __m128d m = moduli(count, x + i);
      most[k] = _mm_max_pd(m, most[k]);
      sums[k] += m;
    });
  }
  const __m128d all = _mm_max_pd(_mm_max_pd(most[0], most[1]), _mm_max_pd(most[2], most[3]));
  const double sum = add_places(level1::merge<4>(sums));
  return sum != sum ? sum : std::max(all[0], all[1]);
}

// The sum of the moduli. `also(count, i, moduli)` sees them too.
template <class T, class Also>
QVX_INLINE inline double sum_moduli(i64 n, const T* x, Also also, i64 next = 0) {
  __m128d sums[4] = {};
  each_pair(n, [&](int k, auto count, i64 i) QVX_INLINE {
    fetch_next(k, x + i, next);
    const __m128d m = moduli(count, x + i);
    also(count, i, m);
    sums[k] += m;
  });
  return add_places(level1::merge<4>(sums));
}

// The largest sum of the moduli in a row; the sums are left in `work`.
template <class T>
double largest_row_sum(i64 m, i64 n, const T* a, i64 lda, real_of<T>* work) {
  constexpr i64 strip = 512;
  const i64 next = next_column<T>(m * n, lda);
  for (i64 first = 0; first < m; first += strip, a += strip) {
    const i64 rows = std::min(strip, m - first);
    double sums[strip];
    std::memset(sums, 0, std::size_t(rows) * sizeof(double));
    const auto add_columns = [&](auto columns, i64 j) QVX_INLINE {
      each_pair(rows, [&](int k, auto count, i64 i) QVX_INLINE {
        __m128d sum = load(count, sums + i);
        unroll<columns>([&](auto c) QVX_INLINE {
          const T* const x = a + i + (j + c) * lda;
          fetch_next(k, x, columns * next);
          sum += moduli(count, x);
        });
        store(count, sums + i, sum);
      });
    };
    i64 j = 0;
    for (; j <= n - 4; j += 4) add_columns(constant<4>{}, j);
    for (; j < n; j++) add_columns(constant<1>{}, j);
    for (i64 i = 0; i < rows; i++) work[first + i] = real_of<T>(sums[i]);
  }
  return largest_modulus(1, [=](i64) { return std::pair(m, work); });
}

// The square root of sum(scale), which adds up the squares of all elements times `scale`. Squares
// of doubles may need a second look.
template <class Sum>
double root_of_sum(Sum sum) {
  const double squares = sum(1.0);
  if (squares > 1e-290 && squares < 1e300) return std::sqrt(squares);
  const double scale = squares < 1 ? 0x1p600 : 0x1p-600;
  return std::sqrt(sum(scale)) / scale;
}

template <class T>
double sum_of_squares(i64 n, const T* x, double scale) {
  return level1::sum_of_squares(n, x, 1, [=](auto v) { return scale * v; });
}

enum class norm { none, largest, of_columns, of_rows, frobenius };

inline norm chosen_norm(const char* letter) {
  if (is_letter(letter, 'M')) return norm::largest;
  if (is_letter(letter, 'O') || *letter == '1') return norm::of_columns;
  if (is_letter(letter, 'I')) return norm::of_rows;
  if (is_letter(letter, 'F') || is_letter(letter, 'E')) return norm::frobenius;
  return norm::none;
}

template <class T>
real_of<T> lange(const char* letter, extent m, extent n, const T* a, i64 lda, real_of<T>* work) {
  using R = real_of<T>;
  maximum result;
  switch (chosen_norm(letter)) {
    case norm::largest:
      return R(largest_modulus(n, [=](i64 j) { return std::pair(m, a + j * lda); }));
    case norm::of_columns:
      for (i64 j = 0; j < n; j++) result.take(sum_moduli(m, a + j * lda, [](auto...) {}));
      break;
    case norm::of_rows:
      return R(largest_row_sum(m, n, a, lda, work));
    case norm::frobenius:
      return R(root_of_sum([=](double scale) {
        double sum = 0;
        for (i64 j = 0; j < n; j++) sum += sum_of_squares(m, a + j * lda, scale);
        return sum;
      }));
    case norm::none:
      break;
  }
  return R(result.value());
}

// A symmetric or Hermitian matrix, of which one triangle is stored. A Hermitian diagonal is real,
// whatever its imaginary parts hold.
template <bool Hermitian, class T>
struct stored_triangle {
  bool upper;
  i64 n;
  const T* a;
  i64 lda;

  double diagonal(i64 j) const {
    const T* const x = a + j * (lda + 1);
    if constexpr (Hermitian)
      return std::fabs(x->re);
    else
      return moduli(single{}, x)[0];
  }
  // The elements of column j beside the diagonal: `rows(j)` from row first(j) on.
  i64 first(i64 j) const { return upper ? 0 : j + 1; }
  i64 rows(i64 j) const { return upper ? j : n - 1 - j; }
  const T* column(i64 j) const { return a + first(j) + j * lda; }
  i64 next() const { return next_column<T>(n * n / 2, lda); }
};

// Adds to elements of `work` in turn.
inline void add(whole, double* work, __m128d x) {
  store(work, load(work) + x);
}
inline void add(whole, float* work, __m128d x) {
  store<2>(work, load<2>(work) + _mm_cvtpd_ps(x));
}
template <class R>
void add(single, R* work, __m128d x) {
  *work += R(x[0]);
}

// The largest sum of the moduli in a column or row. An element beside the diagonal stands for two:
// its column adds it up, its row finds it in `work`.
template <bool Hermitian, class T>
double largest_sum(const stored_triangle<Hermitian, T>& a, real_of<T>* work) {
  std::fill_n(work, a.n, real_of<T>(0));
  maximum result;
  const i64 next = a.next();
  for (i64 j = 0; j < a.n; j++) {
    auto* const of_rows = work + a.first(j);
    const double sum = sum_moduli(
        a.rows(j), a.column(j),
        [=](auto count, i64 i, __m128d m) QVX_INLINE { add(count, of_rows + i, m); }, next);
    const double total = work[j] + (sum + a.diagonal(j));
    if (a.upper)
      work[j] = real_of<T>(total);  // Later columns have more for this row.
    else
      result.take(total);
  }
  return a.upper ? largest_modulus(1, [&](i64) { return std::pair(a.n, work); }) : result.value();
}

template <bool Hermitian, class T>
real_of<T> lansy(const char* letter, const char* uplo, extent n, const T* a, i64 lda,
                 real_of<T>* work) {
  using R = real_of<T>;
  const norm wanted = chosen_norm(letter);
  if (wanted == norm::none) return 0;
  const stored_triangle<Hermitian, T> matrix{is_letter(uplo, 'U'), n, a, lda};
  if (wanted == norm::frobenius)
    return R(root_of_sum([=](double scale) {
      double beside = 0, diagonal = 0;
      for (i64 j = 0; j < n; j++) {
        beside += sum_of_squares(matrix.rows(j), matrix.column(j), scale);
        diagonal += std::pow(scale * matrix.diagonal(j), 2);
      }
      return 2 * beside + diagonal;
    }));
  if (wanted != norm::largest) return R(largest_sum(matrix, work));
  maximum result;
  result.take(largest_modulus(
      n, [&](i64 j) { return std::pair(matrix.rows(j), matrix.column(j)); }, matrix.next()));
  for (i64 j = 0; j < n; j++) result.take(matrix.diagonal(j));
  return R(result.value());
}

}  // namespace qvx::lapack
