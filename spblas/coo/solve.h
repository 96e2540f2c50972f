// Systems with a triangle or the diagonal of a matrix of loose entries. The solutions replace the
// right-hand sides.
#pragma once

#include "common/pivot.h"
#include "spblas/conversion/compressed.h"
#include "spblas/csr/triangle.h"
#include "spblas/entries.h"

namespace qvx::spblas::coo {

// Sets the pointers of rows whose entries follow each other. Gives false unless these also ascend
// in each row, without repeats, and the diagonal is complete if it counts.
template <class T, class I>
bool find_rows(kernel_name name, coordinates<const T, const I> a, i64 count, I n, I* pointers) {
  i64 e = 0, diagonals = 0;
  for (i64 i = 0; i < n; i++) {
    const i64 row = a.base + i, first = e;
    pointers[i] = I(first);
    for (; e < count && a.rows[e] == row; e++) {
      if (e > first && a.columns[e] <= a.columns[e - 1]) return false;
      diagonals += a.columns[e] == row;
    }
    if (e < count && a.rows[e] < row) return false;
  }
  pointers[n] = I(e);
  return e == count && (name.unit() || diagonals == n);
}

// The triangle as sorted rows. Every row has a place for its diagonal, behind the others in a lower
// triangle and before them in an upper one. It holds the last entry there, or zero.
template <class T, class I>
struct triangle_by_rows {
  triangle_by_rows(kernel_name name, coordinates<const T, const I> a, i64 count, I n, I* pointers)
      : columns(count + n), values(count + n) {
    if (!*this) return;
    const compressed<T, I> rows{values.get(), columns.get(), pointers, a.base};
    const auto each_entry = [&](auto&& visit) {
      const auto diagonal = [&] {
        for (I i = 0; i < n && !name.unit(); i++) visit(i, i, 0);
      };
      const diagonals beside = diagonals::triangle(name.lower(), false);
      if (!name.lower()) diagonal();
      for (i64 e = 0; e < count; e++)
        if (beside.has(i64(a.columns[e]) - a.rows[e]))
          visit(I(a.rows[e] - a.base), I(a.columns[e] - a.base), e);
      if (name.lower()) diagonal();
    };
    conversion::count_lines(rows, n, each_entry);
    const T none = 0;
    conversion::place_entries(rows, n, count > 0 ? a.values : &none, each_entry);
    if (name.unit()) return;

    const auto diagonal = [&](I i) -> T& {
      return values[name.lower() ? rows.begin(i + 1) - 1 : rows.begin(i)];
    };
    for (I i = 0; i < n; i++) diagonal(i) = T(0);
    for (i64 e = 0; e < count; e++)
      if (a.rows[e] == a.columns[e]) diagonal(a.rows[e] - a.base) = a.values[e];
  }

  explicit operator bool() const { return columns && values; }

  buffer<I> columns;
  buffer<T> values;
};

// The same without memory: each row looks for its entries among all.
template <class T, class I, class B>
void solve_in_place(kernel_name name, coordinates<const T, const I> a, i64 count, i64 n, i64 first,
                    i64 end, const B& b) {
  const diagonals beside = diagonals::triangle(name.lower(), false);
  const auto value = [&](i64 e) { return name.conjugates() ? conj(a.values[e]) : a.values[e]; };
  for (i64 step = 0; step < n; step++) {
    const i64 i = a.base + (name.lower() ? step : n - 1 - step);
    T d = 0;
    for (i64 k = 0; k < count; k++) {
      // The order in which sorted rows are solved.
      const i64 e = name.lower() ? k : count - 1 - k;
      if (a.rows[e] != i || !beside.has(a.columns[e] - i)) continue;
      const factor<T> f(value(e));
      for (i64 j = first; j < end; j++)
        b.template store<1>(i, j,
                            b.template load<1>(i, j) - f * b.template load<1>(a.columns[e], j));
    }
    if (name.unit()) continue;
    for (i64 e = 0; e < count; e++)
      if (a.rows[e] == i && a.columns[e] == i) d = value(e);
    const pivot<T> by_d(d);
    for (i64 j = first; j < end; j++)
      b.template store<1>(i, j, by_d.divide(b.template load<1>(i, j), 1));
  }
}

// op(A)*X = B for the columns from `first` on, `end` excluded.
template <bool RowsContiguous, class T, class I>
void solve_triangle(kernel_name name, coordinates<const T, const I> a, i64 count, I n, i64 first,
                    i64 end, dense_matrix<T, RowsContiguous> b) {
  if (n < 1) return;
  const buffer<I> pointers(n + i64(1));
  const auto solve = [&](const T* values, const I* columns) {
    const csr_rows<T, I> rows(values, columns, pointers.get(), pointers.get() + 1, a.base);
    csr::solve_triangle(rows, n, name.lower(), name.unit(), name.conjugates(), first, end, b);
  };
  if (!pointers) return solve_in_place(name, a, count, n, first, end, b);
  if (find_rows(name, a, count, n, pointers.get())) return solve(a.values, a.columns);
  const triangle_by_rows<T, I> sorted(name, a, count, n, pointers.get());
  if (!sorted) return solve_in_place(name, a, count, n, first, end, b);
  solve(sorted.values.get(), sorted.columns.get());
}

// Each stored diagonal entry divides its row, one after the other.
template <int Columns, bool RowsContiguous, class T, class I>
void solve_diagonal(kernel_name name, coordinates<const T, const I> a, i64 count, i64 first,
                    i64 end, dense_matrix<T, RowsContiguous> b) {
  for (i64 e = 0; e < count; e++) {
    if (a.rows[e] != a.columns[e]) continue;
    const i64 row = a.rows[e];
    const pivot<T> by_value(name.conjugates() ? conj(a.values[e]) : a.values[e]);
    in_blocks<Columns>(
        end,
        [&]<int Count>(constant<Count>, i64 j) {
          b.template store<Count>(row, j, by_value.divide(b.template load<Count>(row, j), Count));
        },
        first);
  }
}

}  // namespace qvx::spblas::coo
