// What the multiply's tests share: matrices whose gaps hold NaN, and the product by its definition.
#pragma once

#include "qvx/blas.h"
#include "support.h"

namespace qvx::test {

namespace blas = signature::blas;

// A column-major matrix with a larger leading dimension. Whole numbers make sums exact in any
// order.
template <class T>
struct matrix {
  i64 rows, columns, ld;
  std::vector<T> cells;

  matrix(i64 m, i64 n, unsigned seed, bool whole = true) : rows(m), columns(n), ld(m + 3) {
    cells.assign(std::size_t(ld * n), nan_value<T>());
    const auto values = random_values<T>(m * n, seed, whole);
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < m; i++) (*this)(i, j) = values[std::size_t(i + j * m)];
  }
  T& operator()(i64 i, i64 j) { return cells[std::size_t(i + j * ld)]; }
  const T& operator()(i64 i, i64 j) const { return cells[std::size_t(i + j * ld)]; }
};

constexpr const char* letter_pairs[] = {"NN", "NT", "NC", "TN", "TT", "TC", "CN", "CT", "CC"};

// The matrix that op(X) is taken from, and its elements.
template <class T>
matrix<T> stored(char letter, i64 rows, i64 columns, unsigned seed, bool whole = true) {
  return letter == 'N' ? matrix<T>(rows, columns, seed, whole)
                       : matrix<T>(columns, rows, seed, whole);
}
template <class T>
T element(char letter, const matrix<T>& x, i64 i, i64 j) {
  return letter == 'N' ? x(i, j) : letter == 'T' ? x(j, i) : conj(x(j, i));
}

template <class T, class A>
matrix<T> product(char transa, char transb, i64 k, const matrix<A>& a, const matrix<T>& b, i64 m,
                  i64 n) {
  matrix<T> result(m, n, 0);
  for (i64 j = 0; j < n; j++)
    for (i64 i = 0; i < m; i++) {
      T sum{};
      for (i64 l = 0; l < k; l++) sum += element(transa, a, i, l) * element(transb, b, l, j);
      result(i, j) = sum;
    }
  return result;
}

// Compares the numbers; NaN equals NaN, so that the gaps count too.
template <class T>
void expect_equal(const std::vector<T>& expected, guarded<T>& found, const std::string& what) {
  for (std::size_t i = 0; i < expected.size(); i++)
    if (!(found[i64(i)] == expected[i]) && !same_bits(found[i64(i)], expected[i]))
      return void(ADD_FAILURE() << what << ", cell " << i);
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
