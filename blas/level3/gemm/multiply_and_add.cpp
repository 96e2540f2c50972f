#include "blas/level3/gemm/multiply.h"
#include "blas/level3/gemm/rank_one.h"
#include "blas/level3/gemm/shallow.h"
#include "blas/level3/routine_name.h"

namespace qvx::gemm {

template <class T>
void multiply_and_add(i64 m, i64 n, i64 k, const std::type_identity_t<scalar<T>>& alpha,
                      const matrix_view<const T>& a, const matrix_view<const T>& b, T beta,
                      const matrix_view<T>& c, bool apart) {
  if (m < 1 || n < 1) return;
  if (k < 1 || alpha == T(0)) return scale(shape::full, m, n, beta, c);
  if (k == 1) return multiply_rank_one(m, n, alpha, a, b, beta, c);
  if (k <= deepest_shallow) {
    if (width<T> != 1 && m == 1 && n >= 8 && b.column == 1 && c.column == 1)  // It fills packs.
      return multiply_and_add(n, 1, k, alpha, b.transposed(), a.transposed(), beta, c, apart);
    constexpr i64 most_rows = 4032 / sizeof(T);  // Not a page: its columns would collide.
    constexpr i64 few_rows = most_together<T, summation::onto_c>;
    const auto multiply =
        m <= few_rows ? &multiply_shallow<T, few_rows> : &multiply_shallow<T, most_rows>;
    return multiply(m, n, k, alpha, a, b, beta, c, apart || alpha != T(1));
  }
  scale(shape::full, m, n, beta, c);
  workspace work(level3::routine_name<T>("SGEMM", "DGEMM", "CGEMM", "ZGEMM"));
  multiply(shape::full, m, n, k, alpha, a, b, c, work);
}

QVX_ALL_TYPES(QVX_MULTIPLY_AND_ADD, )

}  // namespace qvx::gemm
