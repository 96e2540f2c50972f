// What the tests of the LAPACK routines share: entries, and comparisons in wider precision.
#pragma once

#include "dense.h"
#include "qvx/lapack.h"

namespace qvx::test {

// The routine "*potrf_l_small" for an element type.
template <class T, class Signature>
Signature* lapack(std::string name) {
  name[name.find('*')] = letter<T>;
  return entry<Signature>("qvx_lapack_ps_tq9_" + name);
}

// Both matrices are the same up to `ulps` roundings of their largest value.
template <class T>
void expect_near(const dense<wide<T>>& found, const dense<wide<T>>& expected, double ulps,
                 const std::string& what) {
  long double size = 0, error = 0;
  for (std::size_t i = 0; i < expected.cells.size(); i++) {
    size = std::max(size, std::abs(expected.cells[i]));
    const long double difference = std::abs(found.cells[i] - expected.cells[i]);
    error = difference <= error ? error : difference;  // NaN stays
  }
  EXPECT_LE(error, size * ulps * std::numeric_limits<real_of<T>>::epsilon()) << what;
}

// The matrix between guards in columns of `ld` elements, with untouchable cells below its rows.
template <class T>
guarded<T> stored(const dense<T>& a, i64 ld) {
  return guarded<T>(with_gaps(a, ld).cells);
}
template <class T>
dense<T> read_back(guarded<T>& cells, i64 rows, i64 columns, i64 ld) {
  dense<T> a{rows, columns};
  for (i64 j = 0; j < columns; j++) {
    for (i64 i = 0; i < rows; i++) a(i, j) = cells[i + j * ld];
    for (i64 i = rows; i < ld; i++)
      EXPECT_TRUE(same_bits(cells[i + j * ld], untouchable<T>())) << "written below the matrix";
  }
  return a;
}

}  // namespace qvx::test
