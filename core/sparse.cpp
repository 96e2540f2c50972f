// Products of sparse matrices on the core's threads. Each takes a share of the rows and calls the
// library's kernels for them.
#include <algorithm>
#include <atomic>
#include <limits>

#include "common/export.h"
#include "common/memory.h"
#include "core/core.h"
#include "qvx/sparse_core.h"

namespace qvx::core {
namespace {

using sparse::status;

template <class I>
const std::string width = sizeof(I) == 4 ? "_i4_tq9" : "_i8_tq9";

template <template <class, class> class Signature, class T, class I>
Signature<T, I>* kernel(const std::string& name) {
  const char letter = "dszc"[sparse::type_of<T>];
  return entry<Signature<T, I>>(std::string("qvx_sparse_") + letter + "_" + name + width<I>);
}

// A matrix by rows. Its entries are square blocks, of one value for CSR.
template <class T, class I>
struct operand {
  I rows, cols, base;
  const T* values;
  const I *indices, *start, *end;
  I size = 1, layout = 0;

  I length(I row) const { return end[row] - start[row]; }
  const I* indices_of(I row) const { return indices + (start[row] - base); }
  const T* entry(std::int64_t k) const { return values + k * size * size; }
  const T* entries_of(I row) const { return entry(start[row] - base); }

  // visit(column, entry)
  template <class Visit>
  void each_in_row(I row, const Visit& visit) const {
    for (std::int64_t k = start[row] - base; k < end[row] - base; k++)
      visit(I(indices[k] - base), entry(k));
  }
};

// body(first, end) for each thread's share of the rows.
template <class I, class Body>
void in_shares(I rows, const Body& body) {
  const std::int64_t count = std::clamp<std::int64_t>(rows, 1, threads().most);
  const auto begin = [&](int t) { return I(std::int64_t(rows) * t / count); };
  parallel_for(int(count), [&](int t) { body(begin(t), begin(t + 1)); });
}

// body(row, map) for each row. A thread's map has an element for each column, zero at first.
template <class I, class Body>
status each_row_with_map(I rows, I columns, const Body& body) {
  std::atomic<bool> refused = false;
  in_shares(rows, [&](I first, I end) {
    const buffer<I> map(columns);
    if (!map) {
      refused = true;
      return;
    }
    std::fill_n(map.get(), columns, I(0));
    for (I row = first; row < end; row++) body(row, map.get());
  });
  return refused ? sparse::no_memory : sparse::success;
}

// The arrays of a sparse result.
template <class T, class I>
struct result {
  T** values;
  I** col_indx;
  I** row_ptr;
};

// A*B row by row: counts the columns of each row, then has fill(row, map, values, indices,
// pointers) write them.
template <class T, class I, class Fill>
status multiply_by_rows(const operand<T, I>& a, const operand<T, I>& b, result<T, I> c,
                        const Fill& fill) {
  lasting<I> pointers(std::int64_t(a.rows) + 1);
  if (!pointers) return sparse::no_memory;
  status answer = each_row_with_map(a.rows, b.cols, [&](I row, I* latest_row) {
    I count = 0;
    a.each_in_row(row, [&](I k, const T*) {
      b.each_in_row(k, [&](I column, const T*) {
        count += latest_row[column] != row + 1;
        latest_row[column] = row + 1;
      });
    });
    pointers[row + 1] = count;
  });
  if (answer != sparse::success) return answer;

  std::int64_t entries = 0;
  pointers[0] = 0;
  for (I row = 0; row < a.rows; row++) {
    entries += pointers[row + 1];
    if (entries > std::numeric_limits<I>::max()) return sparse::no_memory;
    pointers[row + 1] = I(entries);
  }
  lasting<I> indices(entries);
  lasting<T> values(elements(entries, a.size, a.size));
  if (!indices || !values) return sparse::no_memory;
  answer = each_row_with_map(a.rows, b.cols, [&](I row, I* map) {
    fill(row, map, values.get(), indices.get(), pointers.get());
  });
  if (answer != sparse::success) return answer;
  *c.values = values.release();
  *c.col_indx = indices.release();
  *c.row_ptr = pointers.release();
  return sparse::success;
}

// body(op(A))
template <class T, class I, class Body>
status with_operation(std::uint32_t operation, const operand<T, I>& a, const Body& body) {
  if (operation == sparse::plain) return body(a);
  sparse_bsr_block<I> block{a.size,
                            a.layout,
                            const_cast<I*>(a.start),
                            const_cast<I*>(a.end),
                            const_cast<I*>(a.indices),
                            const_cast<T*>(a.values)};
  const sparse_matrix_handle<I> source{.value_type = sparse::type_of<T>,
                                       .format = a.size == 1 ? sparse::csr : sparse::bsr,
                                       .index_base = std::uint32_t(a.base),
                                       .rows = a.rows,
                                       .cols = a.cols,
                                       .arrays = &block};
  sparse_matrix_handle<I>* turned = nullptr;
  status answer =
      a.size == 1 ? entry<signature::sparse::convert_csr<I>>("qvx_sparse_convert_csr" + width<I>)(
                        &source, operation, &turned)
                  : entry<signature::sparse::convert_bsr<I>>("qvx_sparse_convert_bsr" + width<I>)(
                        &source, a.size, a.base == 0 ? sparse::by_rows : sparse::by_columns,
                        operation, &turned);
  if (answer != sparse::success) return answer;
  const auto& t = *static_cast<const sparse_bsr_block<I>*>(turned->arrays);
  answer = body(operand<T, I>{turned->rows, turned->cols, a.base, static_cast<T*>(t.values),
                              t.col_indx, t.rows_start, t.rows_end, a.size, t.block_layout});
  entry<signature::sparse::destroy<I>>("qvx_sparse_destroy" + width<I>)(turned);
  return answer;
}

template <class T, class I>
status csrmultcsr(std::uint32_t operation, I a_rows, I a_cols, I b_cols, std::uint32_t a_base,
                  const T* a_values, const I* a_col_indx, const I* a_rows_start,
                  const I* a_rows_end, std::uint32_t b_base, const T* b_values, const I* b_col_indx,
                  const I* b_rows_start, const I* b_rows_end, std::uint32_t, T** c_values,
                  I** c_col_indx, I** c_row_ptr) {
  const operand<T, I> b{0, b_cols, I(b_base), b_values, b_col_indx, b_rows_start, b_rows_end};
  const auto row_kernel =
      kernel<signature::sparse::csrmultcsr_notr_row, T, I>("csrmultcsr_notr_row");
  return with_operation<T, I>(
      operation, {a_rows, a_cols, I(a_base), a_values, a_col_indx, a_rows_start, a_rows_end},
      [&](const operand<T, I>& a) {
        return multiply_by_rows<T, I>(
            a, b, {c_values, c_col_indx, c_row_ptr},
            [&](I row, I* map, T* values, I* indices, const I* pointers) {
              row_kernel(map, row, nullptr, nullptr, a.base, a.values, a.indices, a.start, a.end,
                         b.base, b.values, b.indices, b.start, b.end, 0, values, indices, pointers);
            });
      });
}

template <class T, class I>
status bsrmultbsr(std::uint32_t operation, I a_rows, I a_cols, I b_cols, I block_size,
                  std::uint32_t a_base, I a_layout, const T* a_values, const I* a_col_indx,
                  const I* a_rows_start, const I* a_rows_end, std::uint32_t b_base, I b_layout,
                  const T* b_values, const I* b_col_indx, const I* b_rows_start,
                  const I* b_rows_end, std::uint32_t, T** c_values, I** c_col_indx, I** c_row_ptr) {
  const operand<T, I> b{0,          b_cols,     I(b_base), b_values, b_col_indx, b_rows_start,
                        b_rows_end, block_size, b_layout};
  const auto set = kernel<signature::sparse::block_mult, T, I>("block_mult_set");
  const auto add = kernel<signature::sparse::block_mult, T, I>("block_mult_add");
  return with_operation<T, I>(
      operation,
      {a_rows, a_cols, I(a_base), a_values, a_col_indx, a_rows_start, a_rows_end, block_size,
       a_layout},
      [&](const operand<T, I>& a) {
        return multiply_by_rows<T, I>(
            a, b, {c_values, c_col_indx, c_row_ptr},
            [&](I row, I* map, T* values, I* indices, const I* pointers) {
              I next = pointers[row];
              a.each_in_row(row, [&](I k, const T* left) {
                b.each_in_row(k, [&](I column, const T* right) {
                  const bool first = map[column] == 0;
                  if (first) {
                    indices[next] = column;
                    map[column] = ++next;
                  }
                  T* const to = values + std::int64_t(map[column] - 1) * block_size * block_size;
                  (first ? set : add)(block_size, a.layout, left, b.layout, right, to);
                });
              });
              for (I k = pointers[row]; k < next; k++) map[indices[k]] = 0;
            });
      });
}

template <class T, class I>
status csr_spmmd(I a_rows, I a_base, const T* a_values, const I* a_col_indx, const I* a_rows_start,
                 const I* a_rows_end, I b_cols, I b_base, const T* b_values, const I* b_col_indx,
                 const I* b_rows_start, const I* b_rows_end, T* c, std::uint32_t layout, I ldc) {
  const operand<T, I> a{a_rows, 0, a_base, a_values, a_col_indx, a_rows_start, a_rows_end};
  const auto row_kernel = kernel<signature::sparse::csr_spmmd_ker, T, I>("csr_spmmd_ker");
  in_shares(a_rows, [&](I first, I end) {
    for (I row = first; row < end; row++)
      row_kernel(nullptr, a.length(row), row, a_base, a.indices_of(row), a.entries_of(row), b_cols,
                 b_base, b_values, b_rows_start, b_rows_end, b_col_indx, c, layout, ldc);
  });
  return sparse::success;
}

template <class T, class I>
status bsr_spmmd(I a_rows, I a_base, I block_size, I a_layout, const T* a_values,
                 const I* a_col_indx, const I* a_rows_start, const I* a_rows_end, I b_cols,
                 I b_base, I b_layout, const T* b_values, const I* b_col_indx,
                 const I* b_rows_start, const I* b_rows_end, T* c, std::uint32_t layout, I ldc) {
  const operand<T, I> a{a_rows,       0,          a_base,     a_values, a_col_indx,
                        a_rows_start, a_rows_end, block_size, a_layout};
  const auto row_kernel = kernel<signature::sparse::bsr_spmmd_ker, T, I>(
      layout == sparse::by_columns ? "bsr_spmmd_column_major_ker" : "bsr_spmmd_row_major_ker");
  in_shares(a_rows, [&](I first, I end) {
    for (I row = first; row < end; row++)
      row_kernel(nullptr, a.length(row), row, a_base, block_size, a_layout, a.indices_of(row),
                 a.entries_of(row), b_cols, b_base, b_layout, b_values, b_rows_start, b_rows_end,
                 b_col_indx, c, ldc);
  });
  return sparse::success;
}

#define EXPORT(precision, T, width, I)      \
  NAMED(precision, T, width, I, csrmultcsr) \
  NAMED(precision, T, width, I, bsrmultbsr) \
  NAMED(precision, T, width, I, csr_spmmd) NAMED(precision, T, width, I, bsr_spmmd)
#define NAMED(precision, T, width, I, routine)                                               \
  QVX_EXPORT(qvx_sparse_##precision##_##routine##_##width, signature::sparse::routine<T, I>, \
             routine)

}  // namespace

QVX_SPARSE_MEMBERS(EXPORT)

}  // namespace qvx::core
