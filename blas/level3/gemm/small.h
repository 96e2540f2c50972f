// Products so small that packing would cost more than multiplying: C += alpha*A*B for blocks of up
// to 10 by 10 and depths from 1 to 10, in registers. An entry asks first of all:
//
//   if (is_small(m, n, k))
//     return small_k(m, n, k, alpha, operation(transa, a, lda), operation(transb, b, ldb),
//                    false, matrix_view<T>{c, 1, ldc});
//
// With `clear`, C counts as zero, whatever it holds.
//
// With p_l = a(i, l)*b(l, j), an element becomes, rounded in this order,
//   ((c + p_0) + p_1) + ...            for an alpha of one,
//   c + alpha*((p_0 + p_1) + ...)      for any other,
//   c + a*(alpha*b)                    for any other and a depth of 1.
// One case differs: see summation::in_pairs.
#pragma once

#include <array>

#include "pack.h"

namespace qvx::gemm {

constexpr int small_size = 10;

constexpr bool is_small(std::int64_t m, std::int64_t n, std::int64_t k) {
  return k >= 1 && std::max({m, n, k}) <= small_size;
}

enum class summation {
  onto_c,    // the products are added to C
  apart,     // alpha multiplies their sum
  in_pairs,  // apart, but the last m mod 4 rows of floats begin with (p_0 + p_1) + (p_2 + p_3)
};

QVX_INLINE inline __m128 fill(const float& x) {
  return _mm_load1_ps(&x);
}
QVX_INLINE inline __m128d fill(const double& x) {
  return _mm_loaddup_pd(&x);
}

// An element of B, or alpha, that multiplies whole vectors.
template <class T>
class factor {
  using V = pack<T>;

 public:
  QVX_INLINE explicit factor(const T& x) {
    if constexpr (is_complex<T>)
      re_ = fill(x.re), im_ = fill(x.im);
    else
      re_ = fill(x);
  }
  QVX_INLINE V operator*(V x) const {
    if constexpr (std::is_same_v<T, cfloat>)
      return _mm_addsub_ps(re_ * x, im_ * _mm_shuffle_ps(x, x, _MM_SHUFFLE(2, 3, 0, 1)));
    else if constexpr (std::is_same_v<T, cdouble>)
      return _mm_addsub_pd(re_ * x, im_ * _mm_shuffle_pd(x, x, 1));
    else
      return re_ * x;
  }

 private:
  V re_, im_;
};

// x, or zero where `bits` are: for a C that doesn't count.
QVX_INLINE inline __m128 keep(__m128 x, __m128 bits) {
  return _mm_and_ps(x, bits);
}
QVX_INLINE inline __m128d keep(__m128d x, __m128d bits) {
  return _mm_and_pd(x, bits);
}

// The first `Count` elements of a vector. No memory behind them is touched.
template <int Count, class T>
QVX_INLINE inline pack<T> load_first(const T* from) {
  constexpr int bytes = Count * sizeof(T);
  const auto* numbers = reinterpret_cast<const real_of<T>*>(from);
  if constexpr (bytes == 16)
    return load(numbers);
  else if constexpr (bytes == 12)
    return _mm_movelh_ps(load_first<2>(from), _mm_load_ss(numbers + 2));
  else if constexpr (bytes == 8)
    return pack<T>(_mm_load_sd(reinterpret_cast<const double*>(from)));
  else
    return _mm_load_ss(numbers);
}

template <int Count, class T>
QVX_INLINE inline void store_first(T* to, pack<T> x) {
  constexpr int bytes = Count * sizeof(T);
  auto* numbers = reinterpret_cast<real_of<T>*>(to);
  if constexpr (bytes == 16) {
    store(numbers, x);
  } else if constexpr (bytes == 12) {
    store_first<2>(to, x);
    _mm_store_ss(numbers + 2, _mm_movehl_ps(x, x));
  } else if constexpr (bytes == 8) {
    _mm_store_sd(reinterpret_cast<double*>(to), __m128d(x));
  } else {
    _mm_store_ss(numbers, x);
  }
}

// A column of `Rows` elements as vectors.
template <class T, int Rows>
struct small_column {
  static constexpr int height = tile<T>::height, vectors = (Rows + height - 1) / height;
  static constexpr int count(int v) { return std::min(height, Rows - v * height); }
};

// A few columns of C. A's rows are contiguous.
template <class T, int Rows, summation Order, int Columns>
QVX_INLINE inline void add_small_columns(std::int64_t k, const factor<T>& alpha, const T* a,
                                         std::ptrdiff_t lda, matrix_view<const T> b, pack<T> kept,
                                         T* c, std::ptrdiff_t ldc) {
  using V = pack<T>;
  using column = small_column<T, Rows>;
  constexpr int height = column::height, vectors = column::vectors;
  V sums[Columns][vectors];

  // Adds the next products. Vectors from `fresh` on begin a new sum with them.
  const auto step = [&](auto fresh) __attribute__((always_inline)) {
    V x[vectors];
    unroll<vectors>([&](auto v) __attribute__((always_inline)) {
      x[v] = load_first<column::count(v)>(a + v * height);
    });
    unroll<Columns>([&](auto j) __attribute__((always_inline)) {
      const factor<T> y(*b.at(0, j));
      unroll<vectors>([&](auto v) __attribute__((always_inline)) {
        const V product = y * x[v];
        sums[j][v] = v < fresh ? sums[j][v] + product : product;
      });
    });
    a += lda, b.data += b.row, k--;
  };
  constexpr std::integral_constant<int, 0> all;
  constexpr std::integral_constant<int, vectors - 1> last;
  constexpr std::integral_constant<int, vectors> none;
  const auto each_vector = [&](auto&& use) __attribute__((always_inline)) {
    unroll<Columns>([&](auto j) __attribute__((always_inline)) {
      unroll<vectors>([&](auto v) __attribute__((always_inline)) {
        use(sums[j][v], c + j * ldc + v * height, std::integral_constant<int, column::count(v)>{});
      });
    });
  };

  if constexpr (Order == summation::onto_c)
    each_vector([&](V & sum, const T* from, auto count)
                    __attribute__((always_inline)) { sum = keep(load_first<count>(from), kept); });
  else
    step(all);
  if constexpr (Order == summation::in_pairs) {
    step(none);
    V pair[Columns];
    unroll<Columns>([&](auto j) __attribute__((always_inline)) { pair[j] = sums[j][last]; });
    step(last);
    step(none);
    unroll<Columns>([&](auto j) __attribute__((always_inline)) { sums[j][last] += pair[j]; });
  }
  while (k > 0) step(none);
  each_vector([&](V sum, T * to, auto count) __attribute__((always_inline)) {
    if constexpr (Order != summation::onto_c) sum = keep(load_first<count>(to), kept) + alpha * sum;
    store_first<count>(to, sum);
  });
}

// Copies op(A) so that its rows are contiguous.
template <class T, int Rows>
void gather_small_columns(std::int64_t k, matrix_view<const T> a, T* to, std::ptrdiff_t ld) {
  using V = pack<T>;
  using column = small_column<T, Rows>;
  V sign{};
  if constexpr (is_complex<T>)
    for (int i = 1; i < 2 * column::height; i += 2) sign[i] = a.conjugate ? -0.0f : 0.0f;
  for (; k > 0; k--, a.data += a.column, to += ld)
    unroll<column::vectors>([&](auto v) __attribute__((always_inline)) {
      constexpr int count = column::count(v);
      const T* from = a.at(v * column::height, 0);
      V x;
      if constexpr (count == column::height)
        x = gather(from, a.row);
      else if constexpr (std::is_same_v<T, float>)
        x = _mm_setr_ps(from[0], from[count > 1 ? a.row : 0], from[count > 2 ? 2 * a.row : 0], 0);
      else
        x = load_first<count>(from);
      if constexpr (std::is_same_v<T, cfloat>) x = _mm_xor_ps(x, sign);
      if constexpr (std::is_same_v<T, cdouble>) x = _mm_xor_pd(x, sign);
      store_first<column::height>(to + v * column::height, x);
    });
}

// The views come by reference: copying a record that was just written would cost more than a small
// product.
template <class T, int Rows, summation Order>
void add_small(std::int64_t n, std::int64_t k, T alpha, const matrix_view<const T>& a,
               const matrix_view<const T>& b, bool clear, const matrix_view<T>& c) {
  using column = small_column<T, Rows>;
  constexpr int most = column::vectors * column::height, together = column::vectors <= 5 ? 2 : 1;
  T rows[small_size * most];
  const bool gathered = a.row != 1 || a.conjugate;
  if (gathered) gather_small_columns<T, Rows>(k, a, rows, most);
  const T* from = gathered ? rows : a.data;
  const std::ptrdiff_t ld = gathered ? most : a.column;
  const factor<T> scale(alpha);
  const auto kept = pack<T>(_mm_set1_epi32(clear ? 0 : -1));
  std::int64_t j = 0;
  for (; j + together <= n; j += together)
    add_small_columns<T, Rows, Order, together>(k, scale, from, ld, b.sub(0, j), kept, c.at(0, j),
                                                c.column);
  for (; j < n; j++)
    add_small_columns<T, Rows, Order, 1>(k, scale, from, ld, b.sub(0, j), kept, c.at(0, j),
                                         c.column);
}

// By the order of summation.
template <class T, int Rows>
constexpr std::array small_kernels = [] {
  constexpr bool pairs = std::is_same_v<T, float> && Rows % 4 != 0;
  constexpr summation last = pairs ? summation::in_pairs : summation::apart;
  return std::array{&add_small<T, Rows, summation::onto_c>, &add_small<T, Rows, summation::apart>,
                    &add_small<T, Rows, last>};
}();

template <class T>
void small_k(std::int64_t m, std::int64_t n, std::int64_t k, T alpha,
             const std::type_identity_t<matrix_view<const T>>& a,
             const std::type_identity_t<matrix_view<const T>>& b, bool clear,
             const matrix_view<T>& c) {
  if (alpha == T(0)) return;
  summation order = alpha == T(1) ? summation::onto_c : summation::apart;
  const bool b_alone_transposed = a.row == 1 && b.column == 1;
  if (order == summation::apart && k >= 4 && !b_alone_transposed) order = summation::in_pairs;

  T columns[small_size * small_size];
  matrix_view<const T> copy{columns, 1, small_size};
  const bool alpha_goes_into_b = k == 1 && order == summation::apart;
  const bool copied = b.conjugate || alpha_goes_into_b;
  if (copied) {
    for (std::int64_t j = 0; j < n; j++)
      for (std::int64_t l = 0; l < k; l++)
        columns[j * small_size + l] = alpha_goes_into_b ? alpha * b(l, j) : b(l, j);
    if (alpha_goes_into_b) order = summation::onto_c;
  }

  static constexpr auto kernels = []<int... i>(std::integer_sequence<int, i...>) {
    return std::array{small_kernels<T, i + 1>...};
  }
  (std::make_integer_sequence<int, small_size>{});
  kernels[std::size_t(m - 1)][std::size_t(order)](n, k, alpha, a, copied ? copy : b, clear, c);
}

}  // namespace qvx::gemm
