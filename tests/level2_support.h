// What the tests of the matrix-vector routines share: triangles as they are stored and vectors at
// any stride. The data are small whole numbers, so every order of additions gives the same sums.
#pragma once

#include "dense.h"
#include "qvx/blas.h"

namespace qvx::test {

namespace blas = signature::blas;

// A factor that isn't its own conjugate, where there is one.
template <class T>
T some_factor() {
  if constexpr (is_complex<T>)
    return {3, -1};
  else
    return 3;
}

// What a result with a stride of zero holds: its one element takes the terms of all rows.
template <class T>
T total_product(T alpha, const dense<T>& a, const std::vector<T>& x, T y) {
  for (const T term : a* x) y += alpha * term;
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
  std::vector<T> result(std::size_t(n ? 1 + (n - 1) * std::abs(stride) : 0), untouchable<T>());
  for (i64 i = 0; i < n; i++) result[std::size_t(place(i, n, stride))] = values[std::size_t(i)];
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
    std::vector<T> result(std::size_t(size), untouchable<T>());
    for (i64 j = 0; j < n; j++)
      for (i64 i = 0; i < n; i++)
        if (has(i, j)) result[place(i, j)] = a(i, j);
    return result;
  }
};

inline constexpr i64 strides[][2] = {{1, 1}, {1, 2}, {-1, 1}, {3, -2}};

}  // namespace qvx::test
