// The multiply for a depth of 1: a column times a row.
#include <array>

#include "blas/level2/general.h"
#include "qvx/export.h"
#include "scale.h"

namespace qvx::gemm {

using namespace level2;

namespace {

enum class old_c { ignored, kept, scaled };

// C := [beta*C +] x*(alpha*y)
template <old_c Old, class T, class Vector>
void add_rank_one(index m, index n, T alpha, Vector x, bool conjugate_x, strided<const T> y,
                  bool conjugate_y, T beta, T* c, index ldc) {
  const full<T> matrix{c, ldc, n};
  const factor<T> scaled(beta, false);
  for_columns<4>(
      0, n, [&]<int N>(index j) __attribute__((always_inline)) {
        const auto times = [&]<int... i>(std::integer_sequence<int, i...>) {
          return std::array{
              factor<T>(alpha * (conjugate_y ? conj(y[j + i]) : y[j + i]), conjugate_x)...};
        }
        (std::make_integer_sequence<int, N>{});
        const auto to = group<N>(matrix, j, 0);
        for_rows<1>(
            to, m, [&]<int, int Count>(index i) __attribute__((always_inline)) {
              const pack<T> value = x.template load<Count>(i);
              unroll<N>([&](auto column) __attribute__((always_inline)) {
                T* at = to.column[column].start + i;
                pack<T> sum = times[column] * value;
                if constexpr (Old == old_c::kept) sum += load<Count>(at);
                if constexpr (Old == old_c::scaled) sum += scaled * load<Count>(at);
                store<Count>(at, sum);
              });
            });
      });
}

template <class T>
bool conjugates(const char* letter) {
  return is_complex<T> && !is_letter(letter, 'N') && !is_letter(letter, 'T');
}

template <class T>
void multiply_rank_one(const char* transa, const char* transb, const index* m, const index* n,
                       const T* alpha, const T* a, const index* inca, const T* b, const index* incb,
                       const T* beta, T* c, const index* ldc) {
  if (*m < 1 || *n < 1) return;
  if (*alpha == T(0)) return scale(shape::full, *m, *n, *beta, matrix_view<T>{c, 1, *ldc});
  with_vectors(
      [&](auto x) {
        const auto add = *beta == T(0)   ? &add_rank_one<old_c::ignored, T, decltype(x)>
                         : *beta == T(1) ? &add_rank_one<old_c::kept, T, decltype(x)>
                                         : &add_rank_one<old_c::scaled, T, decltype(x)>;
        add(*m, *n, *alpha, x, conjugates<T>(transa), {b, *incb}, conjugates<T>(transb), *beta, c,
            *ldc);
      },
      strided<const T>{a, *inca});
}

}  // namespace
}  // namespace qvx::gemm

using namespace qvx;

QVX_EXPORT(qvx_blas_tq9_xsgemmger, &gemm::multiply_rank_one<float>)
QVX_EXPORT(qvx_blas_tq9_xdgemmger, &gemm::multiply_rank_one<double>)
QVX_EXPORT(qvx_blas_tq9_xcgemmger, &gemm::multiply_rank_one<cfloat>)
QVX_EXPORT(qvx_blas_tq9_xzgemmger, &gemm::multiply_rank_one<cdouble>)
