// The multiply as the core calls it.
#pragma once

#include "multiply.h"
#include "small_depth.h"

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
  const auto left = operation(transa, a, *lda), right = operation(transb, b, *ldb);
  constexpr std::int64_t least = is_complex<T> ? 3 : 1;
  const auto small = [](std::int64_t size, std::int64_t from) {
    return size >= from && size <= most_small;
  };
  if (small(*m, least) && small(*n, least) && small(*k, 1) && *beta == T(1)) {
    const bool only_b = is_letter(transa, 'N') && !is_letter(transb, 'N');
    return multiply_small(*m, *n, *k, *alpha, left, right, c, *ldc,
                          std::is_same_v<T, float> && !only_b);
  }
  const matrix_view<T> result{c, 1, *ldc};
  scale(shape::full, *m, *n, *beta, result);
  if (*alpha == T(0)) return;
  workspace work(routine<T>);
  multiply(shape::full, *m, *n, *k, *alpha, left, right, result, work);
}

}  // namespace qvx::gemm
