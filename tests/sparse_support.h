// What the tests of all sparse formats share: the grammar of the kernels' names, random matrices in
// which all that must not count is NaN, and the dense matrices that the names describe.
#pragma once

#include <algorithm>

#include "dense.h"
#include "qvx/spblas.h"

namespace qvx::test {

// An element type with an integer width.
template <class Element, class Integer>
struct kernels_of {
  using T = Element;
  using I = Integer;
  static std::string family() {
    return std::string("qvx_spblas_") + (sizeof(I) == 4 ? "lp64_" : "") + "tq9_";
  }
  static std::string prefix() { return family() + letter<T>; }
};

using all_kernels =
    testing::Types<kernels_of<float, std::int64_t>, kernels_of<float, std::int32_t>,
                   kernels_of<double, std::int64_t>, kernels_of<double, std::int32_t>,
                   kernels_of<cfloat, std::int64_t>, kernels_of<cfloat, std::int32_t>,
                   kernels_of<cdouble, std::int64_t>, kernels_of<cdouble, std::int32_t>>;
// Six letters: base, operation, kind, triangle, diagonal, layout.
struct word : std::string {
  char operation() const { return (*this)[1]; }
  char kind() const { return (*this)[2]; }
  bool lower() const { return (*this)[3] == 'l'; }
  bool unit() const { return (*this)[4] == 'u'; }
  int base() const { return (*this)[0] - '0'; }
  bool by_rows() const { return (*this)[5] == 'c'; }  // the dense operands
  bool mirrors() const { return is(kind(), "sha"); }
  bool transposes() const { return !mirrors() && is(operation(), "tc"); }
  bool conjugates() const { return mirrors() ? operation() != 'n' : is(operation(), "cs"); }

  static bool is(char letter, const char* one_of) { return std::strchr(one_of, letter); }

  // Whether a stored entry has a meaning.
  bool counts(int row, int column) const {
    if (kind() == 'g') return true;
    if (row == column) return (*this)[4] == 'n';
    return kind() != 'd' && (column < row) == lower();
  }
};

// Calls body(word, name) for every kernel of a format and an operation that the library has; gives
// their number.
template <class Kernels, class Body>
int for_each_kernel(const std::string& format, const std::string& operation, Body body) {
  int found = 0;
  for (const char* layout : {"0c", "1f", "0f", "1c"})
    for (char op : std::string("ntcs"))
      for (char kind : std::string("gtshad"))
        for (char triangle : std::string("lu_"))
          for (char diagonal : std::string("nu_")) {
            const word w{{layout[0], op, kind, triangle, diagonal, layout[1]}};
            const std::string name = Kernels::prefix() + format + w + "__" + operation;
            if (!core::find_entry(name.c_str())) continue;
            found++;
            SCOPED_TRACE(name);
            body(w, name);
          }
  return found;
}

template <class T>
struct stored_entry {
  int row, column;
  T value;
};

// Four arrays. Positions start at 7, and between the rows lies what must not be read: a column
// outside of any vector.
template <class T, class I>
struct csr_arrays {
  std::vector<T> values;
  std::vector<I> columns, begin, end;

  csr_arrays(int rows, const std::vector<stored_entry<T>>& entries, int column_offset) {
    for (int r = 0; r < rows; r++) {
      begin.push_back(I(7 + values.size()));
      for (const auto& e : entries)
        if (e.row == r) values.push_back(e.value), columns.push_back(I(e.column + column_offset));
      end.push_back(I(7 + values.size()));
      if (r % 5 == 4 && r + 1 < rows)
        values.push_back(nan_value<T>()), columns.push_back(I(1) << 30);
    }
  }
};

// Rows of 0 to 15 entries in any order; some columns occur twice. What doesn't count is NaN.
template <class T>
std::vector<stored_entry<T>> random_entries(const word& w, int rows, int columns) {
  std::mt19937 random(3);
  std::vector<stored_entry<T>> entries;
  for (int r = 0; r < rows; r++)
    for (unsigned k = random() % 16; k > 0; k--) {
      const int c = int(random() % unsigned(columns));
      entries.push_back({r, c, w.counts(r, c) ? random_value<T>(random, true) : nan_value<T>()});
    }
  return entries;
}

// The matrix op(A) that a name makes of stored entries.
template <class T>
dense<T> meaning_of(const word& w, i64 rows, i64 columns,
                    const std::vector<stored_entry<T>>& entries) {
  if (w.transposes()) std::swap(rows, columns);
  dense<T> a{rows, columns};
  for (const auto& [row, column, value] : entries) {
    if (!w.counts(row, column)) continue;
    const T v = w.conjugates() ? conj(value) : value;
    (w.transposes() ? a(column, row) : a(row, column)) += v;
    if (w.mirrors() && row != column)
      a(column, row) += w.kind() == 'h' ? conj(v) : w.kind() == 'a' ? -v : v;
  }
  for (i64 i = 0; w.unit() && i < std::min(rows, columns); i++) a(i, i) += 1;
  return a;
}

// A dense operand as a kernel gets it, by rows or by columns.
template <class T>
dense<T> laid_out(const word& w, const dense<T>& a) {
  const auto lines = op(w.by_rows() ? 'T' : 'N', a);
  return with_gaps(lines, lines.rows + 3);
}

// A with the columns first..last, counted from 1, of another matrix.
template <class T>
dense<T> with_columns(dense<T> a, i64 first, i64 last, const dense<T>& other) {
  for (i64 j = first - 1; j < last; j++)
    for (i64 i = 0; i < a.rows; i++) a(i, j) = other(i, j);
  return a;
}

template <class T>
T some_scalar() {
  if constexpr (is_complex<T>)
    return {2, -1};
  else
    return -2;
}

// The quotients of small whole numbers by these are exact.
template <class T>
T exact_divisor(std::mt19937& random) {
  std::vector<T> divisors = {T(1), T(-1), T(2), T(-2)};
  if constexpr (is_complex<T>) divisors = {T(1), {0, 1}, {1, 1}, {0, -2}, {1, -1}};
  return divisors[random() % divisors.size()];
}

// Rows as a solve wants them: what lies left of the diagonal, the diagonal, what lies right of it.
template <class T>
std::vector<stored_entry<T>> triangular_entries(const word& w, int n) {
  std::mt19937 random(4);
  std::vector<stored_entry<T>> entries;
  for (int r = 0; r < n; r++) {
    std::vector<int> columns;
    for (int c = 0; c < n; c++)
      if (c == r ? !w.unit() || random() % 2 : random() % 3 == 0) columns.push_back(c);
    const auto right = std::lower_bound(columns.begin(), columns.end(), r);
    std::shuffle(columns.begin(), right, random);
    std::reverse(std::upper_bound(right, columns.end(), r), columns.end());
    for (int c : columns)
      entries.push_back({r, c,
                         !w.counts(r, c) ? nan_value<T>()
                         : c == r        ? exact_divisor<T>(random)
                                         : random_value<T>(random, true)});
  }
  return entries;
}

}  // namespace qvx::test
