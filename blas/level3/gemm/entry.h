// The multiply as the core calls it.
#pragma once

#include "multiply.h"
#include "small.h"

namespace qvx::gemm {

template <class T>
inline constexpr const char* routine = nullptr;
template <>
inline constexpr const char* routine<float> = "SGEMM";
template <>
inline constexpr const char* routine<double> = "DGEMM";
template <>
inline constexpr const char* routine<cfloat> = "CGEMM";
template <>
inline constexpr const char* routine<cdouble> = "ZGEMM";

template <class T>
void multiply_entry(const char* transa, const char* transb, const std::int64_t* m,
                    const std::int64_t* n, const std::int64_t* k, const T* alpha, const T* a,
                    const std::int64_t* lda, const T* b, const std::int64_t* ldb, const T* beta,
                    T* c, const std::int64_t* ldc) {
  if (*m <= 0 || *n <= 0) return;
  const matrix_view<T> result{c, 1, *ldc};
  const auto left = operation(transa, a, *lda), right = operation(transb, b, *ldb);
  const bool clear = *beta == T(0), small = *alpha != T(0) && is_small(*m, *n, *k);
  if (!small || !clear) scale(shape::full, *m, *n, *beta, result);
  if (small) return small_k(*m, *n, *k, *alpha, left, right, clear, result);
  if (*alpha == T(0)) return;
  workspace work(routine<T>);
  multiply(shape::full, *m, *n, *k, *alpha, left, right, result, work);
}

}  // namespace qvx::gemm
