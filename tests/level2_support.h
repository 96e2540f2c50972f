// What the tests of the matrix-vector routines share: dense matrices as the oracle and vectors at
// any stride. The data are small whole numbers, so every order of additions gives the same sums.
#pragma once

#include "qvx/blas.h"
#include "support.h"

namespace qvx::test {

namespace blas = signature::blas;

template <class T>
struct dense {
  i64 rows, columns;
  std::vector<T> values = std::vector<T>(std::size_t(rows * columns));

  T& operator()(i64 i, i64 j) { return values[std::size_t(i + j * rows)]; }
  T operator()(i64 i, i64 j) const { return values[std::size_t(i + j * rows)]; }
};

template <class T>
dense<T> random_matrix(i64 rows, i64 columns, unsigned seed = 1) {
  return {rows, columns, random_values<T>(rows * columns, seed, true)};
}

// op(A) for the letters N, T and C (or any other) in either case.
template <class T>
dense<T> operated(const dense<T>& a, char trans) {
  trans = char(std::toupper(trans));
  if (trans == 'N') return a;
  dense<T> result{a.columns, a.rows};
  for (i64 i = 0; i < a.rows; i++)
    for (i64 j = 0; j < a.columns; j++) result(j, i) = trans == 'T' ? a(i, j) : conj(a(i, j));
  return result;
}

// alpha * A * x + beta * y; y isn't read when beta is zero.
template <class T>
std::vector<T> product(T alpha, const dense<T>& a, const std::vector<T>& x, T beta,
                       const std::vector<T>& y) {
  std::vector<T> result(std::size_t(a.rows));
  for (i64 i = 0; i < a.rows; i++) {
    T sum(0);
    for (i64 j = 0; j < a.columns; j++) sum += a(i, j) * x[std::size_t(j)];
    result[std::size_t(i)] = alpha * sum;
    if (!(beta == T(0))) result[std::size_t(i)] += beta * y[std::size_t(i)];
  }
  return result;
}

// What a result with a stride of zero holds: its one element takes the terms of all rows.
template <class T>
T total_product(T alpha, const dense<T>& a, const std::vector<T>& x, T y) {
  for (const T term : product(alpha, a, x, T(0), x)) y += term;
  return y;
}

// Where element i of a vector with n elements lies.
inline i64 place(i64 i, i64 n, i64 stride) {
  return stride > 0 ? i * stride : (i - n + 1) * stride;
}

// The vector in memory, with NaNs between its elements.
template <class T>
std::vector<T> spread(const std::vector<T>& values, i64 stride) {
  const i64 n = i64(values.size());
  std::vector<T> result(std::size_t(n ? 1 + (n - 1) * std::abs(stride) : 0), nan_value<T>());
  for (i64 i = 0; i < n; i++) result[std::size_t(place(i, n, stride))] = values[std::size_t(i)];
  return result;
}

// Compares an array with what it should hold, whole numbers exactly; NaNs must be where expected.
template <class T>
void expect_values(guarded<T>& found, const std::vector<T>& expected, const std::string& what) {
  for (i64 i = 0; i < found.size(); i++) {
    const T a = found[i], b = expected[std::size_t(i)];
    const bool both_nan = !(b == b) && !(a == a);
    ASSERT_TRUE(a == b || both_nan) << what << ", element " << i << " of " << found.size();
  }
}

// The matrix in columns of `ld` elements, with NaNs in the rows past its end.
template <class T>
std::vector<T> with_padding(const dense<T>& a, i64 ld) {
  std::vector<T> result(std::size_t(ld * a.columns), nan_value<T>());
  for (i64 j = 0; j < a.columns; j++)
    for (i64 i = 0; i < a.rows; i++) result[std::size_t(i + j * ld)] = a(i, j);
  return result;
}

// The name of a routine for an element type: "x*gemv" gives qvx_blas_tq9_xdgemv.
template <class T>
std::string name(std::string routine) {
  routine[routine.find('*')] = letter<T>;
  return "qvx_blas_tq9_" + routine;
}

// One triangle of a matrix as the routines store it, `width` diagonals beside the main one in a
// band. Places that hold no element of the triangle are NaN.
enum class storage { full, packed, band };

template <class T>
struct triangle {
  storage kind;
  bool upper;
  i64 n, ld, width;

  triangle(storage kind, char uplo, i64 n, i64 width = 0)
      : kind(kind),
        upper(uplo == 'U' || uplo == 'u'),
        n(n),
        ld(kind == storage::band ? width + 2 : n + 1),
        width(kind == storage::band ? width : n) {}

  bool has(i64 i, i64 j) const {
    return upper ? i <= j && j <= i + width : j <= i && i <= j + width;
  }
  std::size_t place(i64 i, i64 j) const {
    if (kind == storage::full) return std::size_t(i + j * ld);
    if (kind == storage::band) return std::size_t((upper ? width : 0) + i - j + j * ld);
    return std::size_t(upper ? i + j * (j + 1) / 2 : i + j * (2 * n - j - 1) / 2);
  }
  std::vector<T> memory(const dense<T>& a) const {
    const i64 size = kind == storage::packed ? n * (n + 1) / 2 : ld * n;
    std::vector<T> result(std::size_t(size), nan_value<T>());
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < n; i++)
        if (has(i, j)) result[place(i, j)] = a(i, j);
    return result;
  }
};

inline constexpr i64 strides[][2] = {{1, 1}, {1, 2}, {-1, 1}, {3, -2}};

}  // namespace qvx::test
