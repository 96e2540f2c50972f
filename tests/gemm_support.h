// What the multiply's tests share.
#pragma once

#include "dense.h"
#include "qvx/blas.h"

namespace qvx::test {

namespace blas = signature::blas;

constexpr const char* letter_pairs[] = {"NN", "NT", "NC", "TN", "TT", "TC", "CN", "CT", "CC"};

// The matrix that an op(X) of this size is taken from, as the routines get it.
template <class T>
dense<T> stored(char letter, i64 rows, i64 columns, unsigned seed, bool whole = true) {
  if (letter != 'N') std::swap(rows, columns);
  return with_gaps(random_matrix<T>(rows, columns, seed, whole), rows + 3);
}

template <class T>
std::string gemm_name(const char* before, const char* after) {
  return std::string("qvx_blas_tq9_") + before + letter<T> + "gemm" + after;
}

template <class T>
gemm_descriptor gemm_description() {
  gemm_descriptor d;
  entry<blas::gemm_zero_desc>(gemm_name<T>("", "_zero_desc"))(&d);
  entry<blas::gemm_get_optimal_kernel>(gemm_name<T>("", "_get_optimal_kernel"))(&d);
  return d;
}

}  // namespace qvx::test
