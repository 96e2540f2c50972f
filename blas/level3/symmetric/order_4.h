// The symmetric rank-k update of order 4, which fixes the order of its sums: the first step stands
// apart, the next ones go to the lanes of a vector in turn, the last few are added one by one.
#pragma once

#include "blas/level3/symmetric/triangle_of_c.h"
#include "common/pack.h"

namespace qvx::level3 {

template <class R>
void rank_k_of_order_4(const char* uplo, const char* trans, extent n, i64 k, R alpha, const R* a,
                       i64 lda, R beta, R* c, i64 ldc) {
  if (n != 4 || k < 1 || alpha == 0)
    return rank_k<false>(uplo, trans, n, k, alpha, a, lda, beta, c, ldc);
  constexpr i64 lanes = width<R>;
  const auto x = operand_of<false>(trans, a, lda);

  const i64 steps = (k - 1) / lanes * lanes;
  pack<R> sums[4][4] = {};
  for (int j = 0; j < 4; j++)
    for (int i = 0; i <= j; i++) sums[i][j][0] = x(i, 0) * x(j, 0);
  for (i64 l = 1; l <= steps; l += lanes) {
    pack<R> rows[4];
    for (int i = 0; i < 4; i++)
      for (i64 lane = 0; lane < lanes; lane++) rows[i][lane] = x(i, l + lane);
    for (int j = 0; j < 4; j++)
      for (int i = 0; i <= j; i++) sums[i][j] += rows[i] * rows[j];
  }

  for (int j = 0; j < 4; j++)
    for (int i = 0; i <= j; i++) {
      R sum = steps ? add_places(sums[i][j]) : sums[i][j][0];
      for (i64 l = steps + 1; l < k; l++) sum += x(i, l) * x(j, l);
      R& element = shape_of(uplo) == shape::upper ? c[i + j * ldc] : c[j + i * ldc];
      element = beta == 0 ? alpha * sum : beta * element + alpha * sum;
    }
}

}  // namespace qvx::level3
