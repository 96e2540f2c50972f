// Dense matrices: the oracle of most families, and the arrays that their routines get.
#pragma once

#include "support.h"

namespace qvx::test {

// Conjugates of the oracles' wide numbers as well.
using qvx::conj;
inline std::complex<long double> conj(const std::complex<long double>& x) {
  return std::conj(x);
}

// Column after column, each `ld` cells behind the one before.
template <class T>
struct dense {
  i64 rows = 0, columns = 0, ld = rows;
  std::vector<T> cells = std::vector<T>(std::size_t(ld * columns));

  T& operator()(i64 i, i64 j) { return cells.at(std::size_t(i + j * ld)); }
  const T& operator()(i64 i, i64 j) const { return cells.at(std::size_t(i + j * ld)); }
  T* data() { return cells.data(); }
  const T* data() const { return cells.data(); }
  bool operator==(const dense&) const = default;
};

template <class T>
dense<T> random_matrix(i64 rows, i64 columns, unsigned seed = 1, bool whole = false) {
  return {rows, columns, rows, random_values<T>(rows * columns, seed, whole)};
}
// Of small whole numbers, whose sums are exact in any order.
template <class T>
dense<T> whole_matrix(i64 rows, i64 columns, unsigned seed = 1) {
  return random_matrix<T>(rows, columns, seed, true);
}

// For cells that a routine has nothing to do with: a result that reads one isn't a number, and a
// sum or a product that is written back makes the NaN a quiet one.
template <class T>
T untouchable() {
  using limits = std::numeric_limits<real_of<T>>;
  if constexpr (is_complex<T>)
    return {limits::signaling_NaN(), limits::signaling_NaN()};
  else
    return limits::signaling_NaN();
}

// The same matrix with another leading dimension and untouchable cells below its rows.
template <class T>
dense<T> with_gaps(const dense<T>& a, i64 ld) {
  dense<T> result{a.rows, a.columns, ld,
                  std::vector<T>(std::size_t(ld * a.columns), untouchable<T>())};
  for (i64 j = 0; j < a.columns; j++)
    for (i64 i = 0; i < a.rows; i++) result(i, j) = a(i, j);
  return result;
}

// The same in wider precision, and back.
template <class T>
dense<wide<T>> widened(const dense<T>& a) {
  dense<wide<T>> result{a.rows, a.columns, a.ld};
  for (std::size_t i = 0; i < a.cells.size(); i++) result.cells[i] = widen(a.cells[i]);
  return result;
}
template <class T>
dense<T> rounded(const dense<wide<T>>& a) {
  dense<T> result{a.rows, a.columns, a.ld};
  for (std::size_t i = 0; i < a.cells.size(); i++)
    if constexpr (is_complex<T>)
      result.cells[i] = {real_of<T>(a.cells[i].real()), real_of<T>(a.cells[i].imag())};
    else
      result.cells[i] = T(a.cells[i]);
  return result;
}

// op(A) for the letters N, T and C in either case, without gaps.
template <class T>
dense<T> op(char letter, const dense<T>& a) {
  letter = char(std::toupper(letter));
  if (letter == 'N') return with_gaps(a, a.rows);
  dense<T> result{a.columns, a.rows};
  for (i64 j = 0; j < a.rows; j++)
    for (i64 i = 0; i < a.columns; i++) result(i, j) = letter == 'T' ? a(j, i) : conj(a(j, i));
  return result;
}

template <class T>
dense<T> column(const std::vector<T>& x) {
  return {i64(x.size()), 1, i64(x.size()), x};
}

template <class A, class B>
auto operator*(const dense<A>& a, const dense<B>& b) {
  dense<decltype(A() * B())> c{a.rows, b.columns};
  for (i64 j = 0; j < c.columns; j++)
    for (i64 l = 0; l < a.columns; l++)
      for (i64 i = 0; i < c.rows; i++) c(i, j) += a(i, l) * b(l, j);
  return c;
}
template <class A, class T>
std::vector<T> operator*(const dense<A>& a, const std::vector<T>& x) {
  return (a * column(x)).cells;
}

// alpha * A + beta * C with the gaps of C, which isn't read when beta is zero.
template <class T>
dense<T> sum(T alpha, const dense<T>& a, T beta, dense<T> c) {
  for (i64 j = 0; j < c.columns; j++)
    for (i64 i = 0; i < c.rows; i++)
      c(i, j) = alpha * a(i, j) + (beta == T(0) ? T(0) : beta * c(i, j));
  return c;
}

// alpha * A * x + beta * y, likewise.
template <class T, class A>
std::vector<T> product(T alpha, const dense<A>& a, const std::vector<T>& x, T beta,
                       const std::vector<T>& y) {
  return sum(alpha, a * column(x), beta, column(y)).cells;
}

// The old values of a result: NaN where beta is zero, since they aren't read then.
template <class T>
std::vector<T> old_values(T beta, i64 count) {
  return beta == T(0) ? std::vector<T>(std::size_t(count), nan_value<T>())
                      : random_values<T>(count, 6, true);
}
template <class T>
dense<T> old_matrix(T beta, i64 rows, i64 columns, i64 ld) {
  return with_gaps(dense<T>{rows, columns, rows, old_values(beta, rows * columns)}, ld);
}

// Compares all cells of an array. Where no number is expected, a cell must have kept its bits.
template <class T, class What = std::string>
void expect_equal(guarded<T>& found, const std::vector<T>& expected, const What& what = {}) {
  ASSERT_EQ(found.size(), i64(expected.size())) << what;
  for (i64 i = 0; i < found.size(); i++) {
    const T& value = expected[std::size_t(i)];
    if (found[i] == value || same_bits(found[i], value)) continue;
    FAIL() << what << ", cell " << i << " of " << found.size() << " is "
           << testing::PrintToString(found[i])
           << (value == value ? ", not " + testing::PrintToString(value)
                              : " and was to be left alone");
  }
}

}  // namespace qvx::test
