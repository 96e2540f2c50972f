// Single rows of products and sums of sparse matrices.
#include <algorithm>

#include "common/clear.h"
#include "common/each_pack.h"
#include "sparse/names.h"
#include "spblas/pack.h"

namespace qvx::sparse {
namespace {

// A row of C := A*B with a dense C.
template <class T, class I>
status csr_spmmd_ker(const void*, I row_nnz, I row, I a_base, const I* a_cols, const T* a_values,
                     I n_cols, I b_base, const T* b_values, const I* b_rows_start,
                     const I* b_rows_end, const I* b_cols, T* c, std::uint32_t layout, I ldc) {
  const i64 down = layout == by_columns ? 1 : ldc, right = layout == by_columns ? ldc : 1;
  c += row * down;
  if (right == 1)
    clear_short(c, n_cols);
  else
    for (i64 j = 0; j < n_cols; j++) c[j * right] = T(0);
  for (i64 q = 0; q < row_nnz; q++) {
    const I k = a_cols[q] - a_base;
    const factor<T> a(a_values[q]);
    for (i64 p = b_rows_start[k] - b_base; p < b_rows_end[k] - b_base; p++)
      spblas::add_multiple(a, b_values[p], c[(b_cols[p] - b_base) * right]);
  }
  return success;
}

// A row of C := A*B with a sparse C. Its columns come in the order in which they are reached. The
// map says where a column's entry is, counted from 1.
template <class T, class I>
void csrmultcsr_notr_row(I* position_map, I row_index, const void*, const void*, I a_base,
                         const T* a_values, const I* a_cols, const I* a_rows_start,
                         const I* a_rows_end, I b_base, const T* b_values, const I* b_cols,
                         const I* b_rows_start, const I* b_rows_end, I c_base, T* c_values,
                         I* c_cols, const I* c_rows_start) {
  const I begin = c_rows_start[row_index] - c_base;
  I end = begin;
  for (i64 q = a_rows_start[row_index] - a_base; q < a_rows_end[row_index] - a_base; q++) {
    const I k = a_cols[q] - a_base;
    const factor<T> a(a_values[q]);
    const i64 b_end = b_rows_end[k] - b_base;  // read once, whatever is written
    for (i64 p = b_rows_start[k] - b_base; p < b_end; p++) {
      const I column = b_cols[p] - b_base;
      I& position = position_map[column];
      if (position == 0) {
        c_cols[end] = column + c_base;
        store<1>(c_values + end, a * load<1>(b_values + p));
        position = ++end;
      } else {
        spblas::add_multiple(a, b_values[p], c_values[position - 1]);
      }
    }
  }
  for (I q = begin; q < end; q++) position_map[c_cols[q] - c_base] = 0;
}

// What becomes of an entry of A or B in alpha*A + B.
template <class T, class Size>
struct entry_sum {
  factor<T> alpha;
  Size size;

  void set_scaled(const T* a, T* c) const {
    each_pack<T>(size, [=, this](auto count, i64 t)
                           QVX_INLINE { store<count>(c + t, alpha * load<count>(a + t)); });
  }
  void set(const T* b, T* c) const {
    each_pack<T>(size,
                 [=](auto count, i64 t) QVX_INLINE { store<count>(c + t, load<count>(b + t)); });
  }
  void add(const T* b, T* c) const {
    each_pack<T>(size, [=](auto count, i64 t) QVX_INLINE {
      store<count>(c + t, load<count>(c + t) + load<count>(b + t));
    });
  }
};

// Calls body(sum). The compiler knows the size of single values, which are the entries of CSR.
template <class T, class Body>
QVX_INLINE inline void with_entry_sum(T alpha, i64 size, Body body) {
  if (size == 1)
    body(entry_sum<T, constant<1>>{factor<T>(alpha), {}});
  else
    body(entry_sum<T, i64>{factor<T>(alpha), size});
}

// A row of alpha*A + B where the rows of both are sorted; that of C is, too.
template <class T, class I>
void add_ker1(I entry_size, I, I a_base, I b_base, const I* a_row_ptr, const I* a_cols,
              const T* a_values, const I* b_row_ptr, const I* b_cols, const T* b_values,
              const void*, I* c_cols, T* c_values, T alpha) {
  with_entry_sum(alpha, entry_size, [=](auto sum) mutable {
    const I* const a_end = a_cols + (a_row_ptr[1] - a_row_ptr[0]);
    const I* const b_end = b_cols + (b_row_ptr[1] - b_row_ptr[0]);
    for (; a_cols < a_end && b_cols < b_end; c_values += sum.size) {
      const I of_a = *a_cols - a_base, of_b = *b_cols - b_base;
      *c_cols++ = std::min(of_a, of_b);
      if (of_a > of_b)
        sum.set(b_values, c_values);
      else
        sum.set_scaled(a_values, c_values);
      if (of_a == of_b) sum.add(b_values, c_values);
      if (of_a <= of_b) a_cols++, a_values += sum.size;
      if (of_b <= of_a) b_cols++, b_values += sum.size;
    }
    for (; a_cols < a_end; a_values += sum.size, c_values += sum.size) {
      *c_cols++ = *a_cols++ - a_base;
      sum.set_scaled(a_values, c_values);
    }
    for (; b_cols < b_end; b_values += sum.size, c_values += sum.size) {
      *c_cols++ = *b_cols++ - b_base;
      sum.set(b_values, c_values);
    }
  });
}

// The same for rows in any order: first the entries of A, then those of B in other columns. The map
// is that of csrmultcsr_notr_row.
template <class T, class I>
void add_ker2(I entry_size, const void*, I a_base, I b_base, I* position_map, const I* a_row_ptr,
              const I* a_cols, const T* a_values, const I* b_row_ptr, const I* b_cols,
              const T* b_values, const I* c_row_start, I* c_cols, T* c_values, T alpha) {
  with_entry_sum(alpha, entry_size, [=](auto sum) mutable {
    const i64 size = sum.size;
    I position = *c_row_start;
    for (i64 k = a_row_ptr[0] - a_base; k < a_row_ptr[1] - a_base; k++) {
      const I column = a_cols[k] - a_base;
      *c_cols++ = column;
      sum.set_scaled(a_values + k * size, c_values + position * size);
      position_map[column] = ++position;
    }
    for (i64 k = b_row_ptr[0] - b_base; k < b_row_ptr[1] - b_base; k++) {
      const I column = b_cols[k] - b_base;
      if (const I found = position_map[column]) {
        sum.add(b_values + k * size, c_values + (found - 1) * size);
      } else {
        *c_cols++ = column;
        sum.set(b_values + k * size, c_values + position++ * size);
      }
    }
    for (i64 k = a_row_ptr[0] - a_base; k < a_row_ptr[1] - a_base; k++)
      position_map[a_cols[k] - a_base] = 0;
  });
}

}  // namespace

QVX_HANDLE_TYPES(csr_spmmd_ker)
QVX_HANDLE_TYPES(csrmultcsr_notr_row)
QVX_HANDLE_TYPES(add_ker1)
QVX_HANDLE_TYPES(add_ker2)

}  // namespace qvx::sparse
