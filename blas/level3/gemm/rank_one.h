// The multiply for a depth of 1: C := beta*C + a*(alpha*b) for a column a and a row b.
#pragma once

#include <array>

#include "blas/level2/updates.h"
#include "blas/level3/gemm/scale.h"

namespace qvx::gemm {

enum class old_c { ignored, kept, scaled };

template <old_c Old, class T, class Vector>
void add_rank_one(i64 m, i64 n, const scalar<T>& alpha, Vector a, bool conjugate_a,
                  const matrix_view<const T>& b, T beta, T* c, std::ptrdiff_t ldc) {
  const level2::full<T> matrix{c, ldc, m, n};
  const factor<T> scaled(beta);
  const auto add = [&]<int N>(i64 j) QVX_INLINE {
    const auto times = [&]<int... i>(std::integer_sequence<int, i...>) {
      return std::array{factor<T>(alpha * b(0, j + i), conjugate_a)...};
    }
    (std::make_integer_sequence<int, N>{});
    const auto to = level2::group<N>(matrix, j, 0, m);
    // Two packs to a turn, so that the speed doesn't depend on where the loop lies.
    level2::for_rows<2>(to, 0, m, [&]<int Packs, int Count>(i64 first) QVX_INLINE {
      unroll<Packs>([&](auto p) QVX_INLINE {
        const i64 i = first + p * Count;
        const pack<T> value = a.template load<Count>(i);
        unroll<N>([&](auto column) QVX_INLINE {
          T* at = to.column[column].start + i;
          pack<T> sum = times[column] * value;
          if constexpr (Old == old_c::kept) sum += load<Count>(at);
          if constexpr (Old == old_c::scaled) sum += scaled * load<Count>(at);
          store<Count>(at, sum);
        });
      });
    });
  };
  if (level2::are_crowded(matrix))
    level2::for_columns<1>(0, n, add);
  else
    level2::for_columns<4>(0, n, add);
}

template <class T>
void multiply_rank_one(i64 m, i64 n, const scalar<T>& alpha, const matrix_view<const T>& a,
                       const matrix_view<const T>& b, T beta, const matrix_view<T>& c) {
  if (a.row != 1 && m > 1 && n > 8) {  // Each few columns would gather it again.
    constexpr i64 most = 8192 / sizeof(T);
    T column[most];
    for (i64 i = 0; i < m; i += most) {
      const i64 rows = std::min(most, m - i);
      for (i64 q = 0; q < rows; q++) column[q] = *a.at(i + q, 0);
      multiply_rank_one(rows, n, alpha, {column, 1, 0, a.conjugate}, b, beta, c.sub(i, 0));
    }
    return;
  }
  level2::with_vectors(
      [&](auto x) {
        const auto add = beta == T(0)   ? &add_rank_one<old_c::ignored, T, decltype(x)>
                         : beta == T(1) ? &add_rank_one<old_c::kept, T, decltype(x)>
                                        : &add_rank_one<old_c::scaled, T, decltype(x)>;
        add(m, n, alpha, x, a.conjugate, b, beta, c.data, c.column);
      },
      level2::strided<const T>{a.data, a.row});
}

}  // namespace qvx::gemm
