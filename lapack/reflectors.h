// Householder's elementary reflectors H = I - tau * v * v'.
#pragma once

#include "blas/level1/updates.h"
#include "blas/level2/general.h"
#include "common/each_pack.h"
#include "common/side_by_side.h"

namespace qvx::lapack {

// [x y ...] := [x y ...] * H for vectors x, y, ... and v = (1, w...).
template <int Order, class T>
void reflect(i64 n, T* const (&vectors)[Order], T tau, const T (&w)[Order - 1]) {
  factor<T> of_sum[Order - 1], of_update[Order - 1];
  for (int k = 0; k < Order - 1; k++)
    of_sum[k] = factor<T>(w[k]), of_update[k] = factor<T>(conj(w[k]));
  const factor<T> scale(tau);
  each_pack<T>(n, [&](auto count, i64 i) QVX_INLINE {
    pack<T> x[Order];
    unroll<Order>([&](auto k) QVX_INLINE { x[k] = load<count>(vectors[k] + i); });
    pack<T> sum = x[0];
    unroll<Order - 1>([&](auto k) QVX_INLINE { sum += of_sum[k] * x[k + 1]; });
    const pack<T> t = scale * sum;
    store<count>(vectors[0] + i, x[0] - t);
    unroll<Order - 1>(
        [&](auto k) QVX_INLINE { store<count>(vectors[k + 1] + i, x[k + 1] - of_update[k] * t); });
  });
}

// The increments are always one: what is given for them isn't read.
template <class T>
void rot2(i64 n, T* x, const void*, T* y, const void*, const T* tau, const T* w2) {
  if (n > 0) reflect<2, T>(n, {x, y}, *tau, {*w2});
}
template <class T>
void rot3(i64 n, T* x, const void*, T* y, const void*, T* z, const void*, const T* tau, const T* w2,
          const T* w3) {
  if (n > 0) reflect<3, T>(n, {x, y, z}, *tau, {*w2, *w3});
}

// C := H * C for a few rows: columns side by side, whole in registers.
template <int Rows, class T>
void reflect_few_rows(i64 n, const T* v, T tau, T* c, i64 ldc) {
  factor<T> of_sum[Rows], of_update[Rows];
  for (int i = 0; i < Rows; i++)
    of_sum[i] = factor<T>(conj(v[i])), of_update[i] = factor<T>(tau * v[i]);
  each_few_packs<2, T>(n, [&](auto packs, i64 j) QVX_INLINE {
    const side_by_side<packs, T> columns({c + j * ldc, 1, ldc}, n - j);
    pack<T> x[Rows][packs.value];
    columns.template read<Rows>(0, [&](int i, int p, pack<T> row) QVX_INLINE { x[i][p] = row; });
    unroll<packs>([&](auto p) QVX_INLINE {
      pack<T> sum = of_sum[0] * x[0][p];
      unroll<Rows - 1>([&](auto i) QVX_INLINE { sum += of_sum[i + 1] * x[i + 1][p]; });
      unroll<Rows>([&](auto i) QVX_INLINE { x[i][p] -= of_update[i] * sum; });
    });
    columns.template write<Rows>(0, x);
  });
}

// C := C * H for a few real columns: rows side by side, whole in registers.
template <int Columns, class T>
void reflect_few_columns(i64 m, const T* v, T tau, T* c, i64 ldc) {
  factor<T> of_sum[Columns], of_update[Columns];
  for (int k = 0; k < Columns; k++)
    of_sum[k] = factor<T>(v[k]), of_update[k] = factor<T>(tau * v[k]);
  each_pack<T>(m, [&](auto count, i64 i) QVX_INLINE {
    pack<T> x[Columns];
    unroll<Columns>([&](auto k) QVX_INLINE { x[k] = load<count>(c + i + k * ldc); });
    pack<T> sum = of_sum[0] * x[0];
    unroll<Columns - 1>([&](auto k) QVX_INLINE { sum += of_sum[k + 1] * x[k + 1]; });
    unroll<Columns>([&](auto k)
                        QVX_INLINE { store<count>(c + i + k * ldc, x[k] - of_update[k] * sum); });
  });
}

// C := H * C. A group of columns is still in the cache when its dot products are there.
template <class T>
void reflect_from_left(const T* v, T tau, const level2::full<T>& c) {
  using vector = level2::contiguous<const T>;
  const level2::full<const T> old{c.a, c.ld, c.m, c.n};
  level2::for_columns<4>(0, c.n, [&]<int N>(i64 j) QVX_INLINE {
    T sums[N];
    dot_group(old, j, 0, c.m, vector{v}, true, sums);
    factor<T> t[N][1];
    for (int k = 0; k < N; k++) t[k][0] = factor<T>(-tau * conj(sums[k]));
    update_columns(level2::group<N>(c, j, 0, c.m), level2::columns<1, vector>{{vector{v}}}, t);
  });
}

// C := C * H, in strips of rows that stay in the cache.
template <class T>
void reflect_from_right(const T* v, T tau, const level2::full<T>& c) {
  using vector = level2::contiguous<const T>;
  constexpr i64 strip = 1024 / sizeof(T);
  const level2::full<const T> old{c.a, c.ld, c.m, c.n};
  for (i64 first = 0; first < c.m; first += strip) {
    const i64 end = std::min(first + strip, c.m);
    T sums[strip] = {};
    level2::for_columns<4>(0, c.n, [&]<int N>(i64 j) QVX_INLINE {
      T t[N];
      std::copy_n(v + j, N, t);
      add_columns(level2::group<N>(old, j, first, end), t, level2::contiguous<T>{sums});
    });
    level2::for_columns<4>(0, c.n, [&]<int N>(i64 j) QVX_INLINE {
      factor<T> t[N][1];
      for (int k = 0; k < N; k++) t[k][0] = factor<T>(-tau * conj(v[j + k]));
      update_columns(level2::group<N>(c, j, first, end), level2::columns<1, vector>{{vector{sums}}},
                     t);
    });
  }
}

template <class T>
void apply_reflector(const char* side, i64 m, i64 n, const T* v, T tau, T* c, i64 ldc) {
  const bool left = is_letter(side, 'L');
  const i64 order = left ? m : n;
  if (order == 1)  // H is a number
    return level1::scal(left ? n : m, T(1) - tau * v[0] * conj(v[0]), c, left ? ldc : 1);
  constexpr bool few_columns_pay = !is_complex<T>;  // complex ones would be no faster
  if (order <= 6 && (left || few_columns_pay))
    return unroll<5>([&](auto k) {
      if (order != k + 2) return;
      if (left) return reflect_few_rows<k + 2>(n, v, tau, c, ldc);
      if constexpr (few_columns_pay) reflect_few_columns<k + 2>(m, v, tau, c, ldc);
    });
  (left ? reflect_from_left<T> : reflect_from_right<T>)(v, tau, {c, ldc, m, n});
}

// With tau = 0 nothing else is read.
template <class T>
void larfx(const char* side, const i64* m, const i64* n, const T* v, const T* tau, T* c,
           const i64* ldc, T*) {
  if (*tau != T(0)) apply_reflector(side, *m, *n, v, *tau, c, *ldc);
}

}  // namespace qvx::lapack
