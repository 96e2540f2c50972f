// Dense matrices for the level-3 tests. Their values are small whole numbers, so every sum is exact
// in all four precisions and results are compared with ==.
#pragma once

#include "common/letters.h"
#include "qvx/blas.h"
#include "support.h"

namespace qvx::test {

namespace blas = signature::blas;

struct dense {
  i64 rows, columns;
  std::vector<cdouble> values;

  dense(i64 m, i64 n) : rows(m), columns(n), values(std::size_t(m * n)) {}
  cdouble& operator()(i64 i, i64 j) { return values[std::size_t(i + j * rows)]; }
  const cdouble& operator()(i64 i, i64 j) const { return values[std::size_t(i + j * rows)]; }
};

// Rounds a value of the oracle to the element type under test.
template <class T>
T narrow(cdouble z) {
  if constexpr (is_complex<T>)
    return T(z);
  else
    return T(z.re);
}

inline cdouble widened(double x) {
  return x;
}
template <class R>
cdouble widened(complex<R> z) {
  return cdouble(z);
}

template <class T>
dense random_dense(i64 m, i64 n, unsigned seed) {
  dense x(m, n);
  std::mt19937 random(seed);
  for (cdouble& value : x.values) value = widened(random_value<T>(random, true));
  return x;
}

// op(x) for one of the letters N, T and C.
inline dense applied(char letter, const dense& x) {
  if (letter == 'N') return x;
  dense y(x.columns, x.rows);
  for (i64 j = 0; j < y.columns; j++)
    for (i64 i = 0; i < y.rows; i++) y(i, j) = letter == 'C' ? conj(x(j, i)) : x(j, i);
  return y;
}

inline dense product(const dense& a, const dense& b) {
  dense c(a.rows, b.columns);
  for (i64 j = 0; j < c.columns; j++)
    for (i64 l = 0; l < a.columns; l++)
      for (i64 i = 0; i < c.rows; i++) c(i, j) += a(i, l) * b(l, j);
  return c;
}

// Column-major with `padding` more rows, which hold NaN.
template <class T>
std::vector<T> stored(const dense& x, i64 padding) {
  std::vector<T> array(std::size_t((x.rows + padding) * x.columns), nan_value<T>());
  for (i64 j = 0; j < x.columns; j++)
    for (i64 i = 0; i < x.rows; i++)
      array[std::size_t(i + j * (x.rows + padding))] = narrow<T>(x(i, j));
  return array;
}

inline bool in_triangle(char uplo, i64 i, i64 j) {
  return upper(uplo) == 'U' ? i <= j : i >= j;
}

}  // namespace qvx::test
