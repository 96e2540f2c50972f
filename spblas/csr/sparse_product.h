// Products of two sparse matrices. Both count from 1, as does the result.
#pragma once

#include <algorithm>
#include <limits>

#include "common/memory.h"
#include "spblas/conversion/csc.h"
#include "spblas/conversion/sort.h"
#include "spblas/conversion/values.h"
#include "spblas/formats.h"
#include "spblas/pack.h"

namespace qvx::spblas::csr {

using conversion::size;

template <class T, class I>
using operand = compressed<const T, const I>;

// What a call does: all at once, as far as the room goes; only count; fill the room that a count
// has asked for.
enum class stage { all, count, fill };

// Only what is formed at once has a limit.
template <class I>
I capacity(stage what, const I* room) {
  return what != stage::all ? std::numeric_limits<I>::max() : room ? *room : 0;
}

// The transpose of a matrix, conjugated or not, in memory of its own. Entries beyond its last row
// are left out. The status is 0, -1 without memory for the structure, -3 without any for the
// values.
template <class T, class I>
struct transposed_copy {
  transposed_copy(operand<T, I> from, I from_rows, I rows, bool with_values, bool conjugate)
      : pointers(rows + i64(1)) {
    i64 count = 0;
    for (i64 i = 0; i < from_rows; i++)
      count += std::max<i64>(from.begin(i + 1) - from.begin(i), 0);
    indices = buffer<I>(count);
    if (with_values) values = buffer<T>(count);
    status = !pointers || !indices ? -1 : with_values && !values ? -3 : 0;
    if (status) return;
    conversion::transpose(from, from_rows, matrix(), rows, with_values);
    if (with_values && conjugate)
      for (i64 k = 0; k < matrix().begin(rows); k++) values[k] = conj(values[k]);
  }

  compressed<T, I> matrix() const { return {values.get(), indices.get(), pointers.get(), 1}; }

  buffer<I> pointers, indices;
  buffer<T> values;
  I status;
};

// The rows of A*B, each a sum of multiples of rows of B (Gustavson's algorithm). Their entries come
// in the order in which their columns are met.
template <class T, class I>
class product_rows {
 public:
  product_rows(operand<T, I> a, operand<T, I> b, I columns) : a_(a), b_(b), places_(columns) {
    if (places_) std::fill_n(places_.get(), columns, I(0));
  }
  explicit operator bool() const { return bool(places_); }

  I count(I row) {
    I found = 0;
    each_product(row, [&](i64, I column, i64) {
      I& latest_row = places_[column];
      found += latest_row != row + 1;
      latest_row = row + 1;
      return true;
    });
    return found;
  }

  // Writes a row from the position `begin` on, which must increase from row to row, and gives the
  // one behind it, or -1 if that is beyond `capacity`.
  i64 write(I row, compressed<T, I> c, i64 begin, i64 capacity) {
    i64 end = begin;
    const bool fits = each_product(row, [&](i64 k, I column, i64 q) {
      const T product = a_.values[k] * b_.values[q];
      I& place = places_[column];  // counts from 1; earlier rows have smaller ones
      if (place > begin) {
        c.values[place - 1] += product;
        return true;
      }
      if (end >= capacity) return false;
      c.put(end, column, product);
      place = I(++end);
      return true;
    });
    return fits ? end : -1;
  }

  // After this a row may begin anywhere again.
  void forget(const I* columns, i64 count) {
    for (i64 k = 0; k < count; k++) places_[columns[k] - 1] = 0;
  }

 private:
  // visit(position in A, column, position in B) for each product in a row, until it gives false.
  template <class Visit>
  QVX_INLINE bool each_product(I row, Visit&& visit) const {
    for (i64 k = a_.begin(row), k_end = a_.begin(row + 1); k < k_end; k++) {
      const I inner = a_.indices[k] - 1;
      for (i64 q = b_.begin(inner), q_end = b_.begin(inner + 1); q < q_end; q++)
        if (!visit(k, I(b_.indices[q] - 1), q)) return false;
    }
    return true;
  }

  operand<T, I> a_, b_;
  buffer<I> places_;
};

// C := A*B for the rows from `first` on, `end` excluded. Counts go where the ends of the rows will
// stand. Gives 0, -1 without memory, or the row, counted from 1, that the capacity can't take.
template <class T, class I>
I multiply_sparse(operand<T, I> a, operand<T, I> b, I columns, I first, I end, stage what,
                  compressed<T, I> c, I capacity, I entries_before) {
  product_rows<T, I> rows(a, b, columns);
  if (!rows) return -1;
  if (what == stage::all) c.pointers[first] = entries_before + 1;
  for (I i = first; i < end; i++) {
    if (what == stage::count) {
      c.pointers[i + 1] = rows.count(i);
      continue;
    }
    const i64 row_end = rows.write(i, c, c.begin(i), capacity);
    if (row_end < 0) return i + 1;
    if (what == stage::all) c.pointers[i + 1] = I(row_end + 1);
  }
  return 0;
}

// Makes row pointers of counts.
template <class I>
void add_up(I* pointers, I rows) {
  pointers[0] = 1;
  for (I i = 0; i < rows; i++) pointers[i + 1] += pointers[i];
}

// Row i of a dense C, which lies by columns, grows by a multiple of row `from` of B.
template <class T, class I>
void add_to_dense(T a, operand<T, I> b, i64 from, T* c, i64 ldc, I i) {
  const factor<T> by_a(a);
  for (i64 q = b.begin(from), end = b.begin(from + 1); q < end; q++)
    add_multiple(by_a, b.values[q], c[i + (b.indices[q] - i64(1)) * ldc]);
}

// A dense C := A*B for the rows of a slice.
template <class T, class I>
void csrmultd_ker(const I* conjugate, const I* first_row, const I* last_row, const I* n, const T* a,
                  const I* ja, const I* ia, const T* b, const I* jb, const I* ib, T* c,
                  const I* ldc) {
  const operand<T, I> left{a, ja, ia, 1}, right{b, jb, ib, 1};
  const I first = *first_row - 1, end = *last_row;
  if (end <= first) return;
  for (I j = 0; j < *n; j++) std::fill_n(c + first + j * i64(*ldc), end - first, T(0));
  for (I i = first; i < end; i++)
    for (i64 k = left.begin(i); k < left.begin(i + 1); k++)
      add_to_dense<T, I>(*conjugate ? conj(a[k]) : a[k], right, ja[k] - 1, c, *ldc, i);
}

// A dense C := transpose(A)*B.
template <class T, class I>
void csrmultd_ker_t(const I* conjugate, const I* m, const I* k, const I* n, const T* a, const I* ja,
                    const I* ia, const T* b, const I* jb, const I* ib, T* c, const I* ldc) {
  const operand<T, I> left{a, ja, ia, 1}, right{b, jb, ib, 1};
  for (I j = 0; j < *n; j++) std::fill_n(c + j * i64(*ldc), size(k), T(0));
  left.each_entry(*m, [&](I i, I column, i64 p) {
    add_to_dense<T, I>(*conjugate ? conj(a[p]) : a[p], right, i, c, *ldc, column);
  });
}

// C := A*B for the rows of a slice.
template <class T, class I>
void mcsr_notr(const I* first_row, const I* last_row, const I* n, const I* request, const void*,
               const T* a, const I* ja, const I* ia, const T* b, const I* jb, const I* ib, T* c,
               I* jc, I* ic, const I* nzmax, const I* nz_offset, const void*, I* info) {
  const stage what = *request == 0 ? stage::all : *request == 1 ? stage::count : stage::fill;
  *info = multiply_sparse<T, I>({a, ja, ia, 1}, {b, jb, ib, 1}, size(n), *first_row - 1, *last_row,
                                what, {c, jc, ic, 1}, capacity(what, nzmax),
                                what == stage::all ? *nz_offset : 0);
}

// C := transpose(A)*B with ascending columns and without zeros; but a count includes them.
template <class T, class I>
void multcsr_tr(const I* conjugate, const I* m, const I* k, const I* n, const I* request, const I*,
                const T* a, const I* ja, const I* ia, const T* b, const I* jb, const I* ib, T* c,
                I* jc, I* ic, const I* nzmax, I* info) {
  const stage what = *request == 0 ? stage::all : *request == 2 ? stage::fill : stage::count;
  const bool counting = what == stage::count;
  const I rows = size(k), columns = size(n);
  *info = -1;
  const transposed_copy<T, I> transposed({a, ja, ia, 1}, size(m), rows, !counting, *conjugate != 0);
  if (transposed.status) return;
  product_rows<T, I> products(transposed.matrix(), {b, jb, ib, 1}, columns);
  // A row is summed here first, since entries that vanish need no room in C.
  const buffer<I> row_columns(counting ? 0 : columns);
  const buffer<T> row_values(counting ? 0 : columns);
  if (!products || !row_columns || !row_values) return;

  *info = 0;
  if (counting) {
    for (I i = 0; i < rows; i++) ic[i + 1] = products.count(i);
    return add_up(ic, rows);
  }
  const compressed<T, I> to{c, jc, ic, 1};
  const i64 room = capacity(what, nzmax);
  i64 end = 0;
  ic[0] = 1;
  for (I i = 0; i < rows; i++) {
    const i64 count =
        products.write(i, {row_values.get(), row_columns.get(), nullptr, 1}, 0, columns);
    products.forget(row_columns.get(), count);
    conversion::sort_row(row_columns.get(), row_values.get(), count);
    for (i64 q = 0; q < count; q++) {
      if (conversion::is_zero(row_values[q])) continue;
      if (end >= room) {
        *info = i + 2;
        return;
      }
      to.put(end++, row_columns[q] - 1, row_values[q]);
    }
    ic[i + 1] = I(end + 1);
  }
}

// C := transpose(A)*B. The rows of C form windows, the last one with what is left over. They show
// only in the numbers that are reported.
template <class T, class I>
void multcsr_trom(const I* conjugate, const I* m, const I* k, const I* n, const I* request,
                  const I* sort, const I* window_rows, const T* a, const I* ja, const I* ia,
                  const T* b, const I* jb, const I* ib, T* c, I* jc, I* ic, const I* nzmax,
                  I* split_hint, I* info) {
  const stage what = *request == 0 ? stage::all : *request == 1 ? stage::count : stage::fill;
  const I rows = size(k), windows = std::max(rows / *window_rows, I(rows > 0));
  const transposed_copy<T, I> transposed({a, ja, ia, 1}, size(m), rows, what != stage::count,
                                         *conjugate == 1);
  *info = transposed.status;
  if (*info) return;
  *split_hint = std::min(*split_hint, windows);
  ic[0] = 1;
  const I status = multiply_sparse<T, I>(transposed.matrix(), {b, jb, ib, 1}, size(n), 0, rows,
                                         what, {c, jc, ic, 1}, capacity(what, nzmax), 0);
  // The rows before the window that a row without room lies in, if there is one.
  const I done =
      status > 0 ? *window_rows * std::min((status - 1) / *window_rows, windows - 1) : rows;
  *info = status > 0 ? status - done : status;
  if (status < 0) return;
  if (what == stage::count) return add_up(ic, rows);
  if (*sort < 0 || *sort > 3 || *request > 2 || *request < 0) return;
  for (I i = 0; i < done; i++) conversion::sort_line<T, I>({c, jc, ic, 1}, i);
}

}  // namespace qvx::spblas::csr
