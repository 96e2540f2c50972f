// What the tests of the LAPACK routines share: entries, matrices in columns, and comparisons in
// wider precision.
#pragma once

#include "qvx/lapack.h"
#include "support.h"

namespace qvx::test {

// The routine "*potrf_l_small" for an element type.
template <class T, class Signature>
Signature* lapack(std::string name) {
  name[name.find('*')] = letter<T>;
  return entry<Signature>("qvx_lapack_ps_tq9_" + name);
}

// A matrix of any values, column after column.
template <class T>
struct matrix {
  i64 rows = 0, columns = 0;
  std::vector<T> values = std::vector<T>(std::size_t(rows * columns));

  T& operator()(i64 i, i64 j) { return values[std::size_t(i + j * rows)]; }
  const T& operator()(i64 i, i64 j) const { return values[std::size_t(i + j * rows)]; }
  T* data() { return values.data(); }
};

template <class T>
matrix<T> random_matrix(i64 rows, i64 columns, unsigned seed = 1) {
  return {rows, columns, random_values<T>(rows * columns, seed)};
}

template <class T>
matrix<wide<T>> widened(const matrix<T>& a) {
  matrix<wide<T>> result{a.rows, a.columns};
  for (std::size_t i = 0; i < a.values.size(); i++) result.values[i] = widen(a.values[i]);
  return result;
}

template <class W>
matrix<W> operator*(const matrix<W>& a, const matrix<W>& b) {
  matrix<W> c{a.rows, b.columns};
  for (i64 j = 0; j < c.columns; j++)
    for (i64 l = 0; l < a.columns; l++)
      for (i64 i = 0; i < c.rows; i++) c(i, j) += a(i, l) * b(l, j);
  return c;
}

inline long double conjugate(long double x) {
  return x;
}
inline std::complex<long double> conjugate(std::complex<long double> x) {
  return std::conj(x);
}

// The transpose, conjugated or not.
template <class W>
matrix<W> turned(const matrix<W>& a, bool conjugated = false) {
  matrix<W> b{a.columns, a.rows};
  for (i64 j = 0; j < b.columns; j++)
    for (i64 i = 0; i < b.rows; i++) b(i, j) = conjugated ? conjugate(a(j, i)) : a(j, i);
  return b;
}

// Both matrices are the same up to `ulps` roundings of their largest value.
template <class T>
void expect_near(const matrix<wide<T>>& found, const matrix<wide<T>>& expected, double ulps,
                 const std::string& what) {
  long double size = 0, error = 0;
  for (std::size_t i = 0; i < expected.values.size(); i++) {
    size = std::max(size, std::abs(expected.values[i]));
    const long double difference = std::abs(found.values[i] - expected.values[i]);
    error = difference <= error ? error : difference;  // NaN stays
  }
  EXPECT_LE(error, size * ulps * std::numeric_limits<real_of<T>>::epsilon()) << what;
}

// The matrix between guards in columns of `ld` elements, with NaNs below its rows.
template <class T>
guarded<T> stored(const matrix<T>& a, i64 ld) {
  std::vector<T> cells(std::size_t(ld * a.columns), nan_value<T>());
  for (i64 j = 0; j < a.columns; j++)
    for (i64 i = 0; i < a.rows; i++) cells[std::size_t(i + j * ld)] = a(i, j);
  return guarded<T>(cells);
}
template <class T>
matrix<T> read_back(guarded<T>& cells, i64 rows, i64 columns, i64 ld) {
  matrix<T> a{rows, columns};
  for (i64 j = 0; j < columns; j++) {
    for (i64 i = 0; i < rows; i++) a(i, j) = cells[i + j * ld];
    for (i64 i = rows; i < ld; i++)
      EXPECT_TRUE(same_bits(cells[i + j * ld], nan_value<T>())) << "written below the matrix";
  }
  return a;
}

}  // namespace qvx::test
