// Products of a sparse matrix with dense ones: C := alpha*op(A)*B + beta*C.
#pragma once

#include "spblas/blocks/blocks.h"
#include "spblas/blocks/row_copies.h"
#include "spblas/vectors.h"

namespace qvx::spblas::csr {

// A kernel's arguments. The slice, from `first` on, `end` excluded, is one of columns, or of rows
// where A is general and the rows of B and C are contiguous.
template <class T, class I>
struct dense_arguments {
  i64 first, end;
  const I *m, *n, *k;
  const T* alpha;
  const T* values;
  const I *columns, *row_begin, *row_end;
  const T* b;
  const I* ldb;
  T* c;
  const I* ldc;
  const T* beta;
};

template <class T, class I>
[[gnu::noinline]] void multiply_dense(const kernel_name& name, const dense_arguments<T, I>& given) {
  if (given.end <= given.first) return;
  const entry_roles roles(name);
  const T alpha = *given.alpha, beta = *given.beta;
  const bool scatters = roles.mirrored != role::nothing;
  const bool transposed = scatters && roles.own == role::nothing;
  const bool by_rows = name.layout == 'c';

  dense_operands<T> to{given.b, *given.ldb, given.c, *given.ldc, given.end - given.first};
  i64 first = 0, rows;  // of A
  if (by_rows && name.kind == 'g' && !transposed) {
    first = given.first, rows = given.end, to.columns = *given.n;
  } else {
    rows = *given.m;
    to.b += given.first * (by_rows ? 1 : to.ldb);
    to.c += given.first * (by_rows ? 1 : to.ldc);
  }
  const i64 c_rows = transposed ? i64(*given.k) : rows;
  if (c_rows < 1 || to.columns < 1) return;

  // An identity has no arrays, and neither has a matrix without rows.
  const bool stored = rows > 0 && (scatters || roles.own != role::nothing);
  block_rows<T, I> a{given.values,
                     given.columns,
                     given.row_begin,
                     given.row_end,
                     stored ? given.row_begin[0] : 0,
                     name.first_index(),
                     true,
                     1};
  const i64 row_size = to.columns * i64(sizeof(T));
  const row_batches batches =
      stored && !scatters ? row_batches(a, first, rows, row_size) : row_batches();
  if (batches) a.batches = &batches;
  const auto scale_rows = [&](i64 from, i64 end, const dense_operands<T>& to) {
    if (beta == T(1)) return;
    if (to.ldc == to.columns) return scale((end - from) * to.ldc, beta, to.c + from * to.ldc);
    for (i64 i = from; i < end; i++) scale(to.columns, beta, to.c + i * to.ldc);
  };
  const auto add_rows = [&](i64 from, i64 end, const dense_operands<T>& to) {
    add_products(a, from, end, roles, alpha, to);
    for (i64 i = from; name.unit() && i < end; i++)
      add_multiple(alpha, to.b + i * to.ldb, to.columns, to.c + i * to.ldc);
  };
  // For the rows of C from `from` on, `end` excluded: all of them where a row of A adds to others
  // than its own.
  const auto work = [&](i64 from, i64 end, const dense_operands<T>& to) {
    if (scatters) scale_rows(from, end, to);
    a.in_pieces(scatters ? 0 : from, scatters ? rows : end, [&](i64 i, i64 j) {
      if (!scatters) scale_rows(i, j, to);
      add_rows(i, j, to);
    });
  };

  const bool crowded = by_rows && scatters && are_crowded<T>(c_rows, to.ldc);
  if (by_rows && !crowded) return work(first, c_rows, to);
  // A few columns are read faster than copied, unless the rows that are needed lie anywhere, and so
  // are all for a diagonal.
  touched_rows touched{.c = {0, c_rows}, .reads_c = beta != T(0), .by_rows = by_rows};
  const int few = batches.are_scattered() ? 1 : scatters || sizeof(T) == 4 ? 3 : 4;
  if (crowded || (to.columns > few && name.kind != 'd')) {
    if (!scatters) touched.b = a.find_columns(rows);
    if (scatters || name.unit()) touched.b = touched.b.with({0, rows});
    touched.steps = a.count_steps(rows);
  }
  if (scatters || to.columns == 1 || touched.are_worth_copies())
    return with_row_copies(to, touched, scatters ? c_rows : 128, work);
  a.in_pieces(0, rows, [&](i64 from, i64 end) {
    for (i64 j = 0; j < to.columns; j++) scale(end - from, beta, to.c + from + j * to.ldc);
    add_to_columns(a, from, end, roles.which, roles.own, alpha, to);
    for (i64 j = 0; name.unit() && j < to.columns; j++)
      add_multiple(alpha, to.b + from + j * to.ldb, end - from, to.c + from + j * to.ldc);
  });
}

}  // namespace qvx::spblas::csr
