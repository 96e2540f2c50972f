// The types of the exported sparse kernels. Their names are
//
//   qvx_spblas_ [lp64_] tq9_ + precision + format + six letters + __ + operation
//
// where lp64 means that I has 32 bits. Every scalar goes by address; a void* is never read. Slices
// (`first` to `last`) count from 1. X, B and C are dense, with a leading dimension.
#pragma once

#include <cstdint>

namespace qvx::signature {

namespace csr {

// y := alpha*op(A)*x + beta*y, for a slice of rows or on the whole.
template <class T, class I>
using mvout_par = void(const I* first, const I* last, const void*, const I* n, const T* alpha,
                       const T* values, const I* columns, const I* row_begin, const I* row_end,
                       const T* x, T* y, const T* beta);
template <class T, class I>
using mvout_seq = void(const I* m, const I* n, const T* alpha, const T* values, const I* columns,
                       const I* row_begin, const I* row_end, const T* x, T* y, const T* beta);
template <class T, class I>
using gemvout_par = void(const I* first, const I* last, const void*, const void*, const void*,
                         const T* values, const I* columns, const I* row_pointers, const void*,
                         const T* x, T* y);

// C := alpha*op(A)*B + beta*C. A slice is one of rows of C, or of columns of B and C.
template <class T, class I>
using mmout_par = void(const I* first, const I* last, const I* m, const I* n, const I* k,
                       const T* alpha, const T* values, const I* columns, const I* row_begin,
                       const I* row_end, const T* b, const I* ldb, T* c, const I* ldc,
                       const T* beta);
template <class T, class I>
using mmout_seq = void(const I* m, const I* n, const I* k, const T* alpha, const T* values,
                       const I* columns, const I* row_begin, const I* row_end, const T* b,
                       const I* ldb, T* c, const I* ldc, const T* beta);

// op(A)*X = B, in place. Only diagonal matrices read alpha.
template <class T, class I>
using svout_seq = void(const I* n, const T* alpha, const T* values, const I* columns,
                       const I* row_begin, const I* row_end, T* x);
template <class T, class I>
using smout_par = void(const I* first, const I* last, const I* n, const void*, const T* alpha,
                       const T* values, const I* columns, const I* row_begin, const I* row_end,
                       T* x, const I* ldx, const I* shift);

// Two sparse matrices, both counting from 1, with one array of row pointers each. Their names are
// qvx_spblas_ [lp64_] tq9_ + precision + one of
//   csrmultd_ker csrmultd_ker_t mcsr_notr multcsr_tr multcsr_trom mcsradd_notr mcsradd_tr
// `request` 0 forms C at once, as far as `capacity` entries go, 1 counts its entries, 2 fills it.

// A dense C := A*B for a slice of rows, and C := op(A)*B.
template <class T, class I>
using csrmultd_ker = void(const I* conjugate, const I* first, const I* last, const I* n, const T* a,
                          const I* a_columns, const I* a_rows, const T* b, const I* b_columns,
                          const I* b_rows, T* c, const I* ldc);
template <class T, class I>
using csrmultd_ker_t = void(const I* conjugate, const I* m, const I* k, const I* n, const T* a,
                            const I* a_columns, const I* a_rows, const T* b, const I* b_columns,
                            const I* b_rows, T* c, const I* ldc);

// C := A*B for a slice of rows, and C := op(A)*B in two ways.
template <class T, class I>
using mcsr_notr = void(const I* first, const I* last, const I* n, const I* request, const void*,
                       const T* a, const I* a_columns, const I* a_rows, const T* b,
                       const I* b_columns, const I* b_rows, T* c, I* c_columns, I* c_rows,
                       const I* capacity, const I* entries_before, const void*, I* info);
template <class T, class I>
using multcsr_tr = void(const I* conjugate, const I* m, const I* k, const I* n, const I* request,
                        const I* window_rows, const T* a, const I* a_columns, const I* a_rows,
                        const T* b, const I* b_columns, const I* b_rows, T* c, I* c_columns,
                        I* c_rows, const I* capacity, I* info);
template <class T, class I>
using multcsr_trom = void(const I* conjugate, const I* m, const I* k, const I* n, const I* request,
                          const I* sort, const I* window_rows, const T* a, const I* a_columns,
                          const I* a_rows, const T* b, const I* b_columns, const I* b_rows, T* c,
                          I* c_columns, I* c_rows, const I* capacity, I* split_hint, I* info);

// C := A + beta*B for a slice of rows, and C := A + beta*op(B). Sorting reorders the operands.
template <class T, class I>
using mcsradd_notr = void(const I* first, const I* last, const I* request, const I* sort, T* a,
                          I* a_columns, const I* a_rows, const T* beta, T* b, I* b_columns,
                          const I* b_rows, T* c, I* c_columns, I* c_rows, const I* capacity,
                          I* info);
template <class T, class I>
using mcsradd_tr = void(const I* conjugate, const I* m, const I* n, const I* request, const I* sort,
                        T* a, I* a_columns, const I* a_rows, const T* beta, T* b, I* b_columns,
                        const I* b_rows, T* c, I* c_columns, I* c_rows, const I* capacity,
                        const I* window_rows, I* info);

}  // namespace csr

namespace coo {

// y += alpha*op(A)*x, for a slice of entries or the diagonal.
template <class T, class I>
using mvout_par = void(const I* first, const I* last, const I* m, const void*, const T* alpha,
                       const T* values, const I* rows, const I* columns, const I* count, const T* x,
                       T* y);
template <class T, class I>
using mvout_seq = void(const I* m, const void*, const T* alpha, const T* values, const I* rows,
                       const I* columns, const I* count, const T* x, T* y);

// C := alpha*op(A)*B + beta*C for a slice of columns.
template <class T, class I>
using mmout_par = void(const I* first, const I* last, const I* m, const I* k, const T* alpha,
                       const T* values, const I* rows, const I* columns, const I* count, const T* b,
                       const I* ldb, T* c, const I* ldc, const T* beta);

// Of coo1ng__c alone: adds alpha*A*B to the slice's columns of `sums` (rows contiguous, `last`
// long) and copies all its columns to `result` (columns contiguous), max(m, k) rows each.
template <class T, class I>
using general_by_rows = void(const I* first, const I* last, const I* m, const I* k, const T* alpha,
                             const T* values, const I* rows, const I* columns, const I* count,
                             const T* b, const I* ldb, const void*, const void*, T* result,
                             T* sums);

// op(A)*X = B, in place.
template <class T, class I>
using svout_seq = void(const I* m, const void*, const void*, const T* values, const I* rows,
                       const I* columns, const I* count, const void*, T* x);
template <class T, class I>
using smout_par = void(const I* first, const I* last, const I* m, const void*, const void*,
                       const T* values, const I* rows, const I* columns, const I* count, T* x,
                       const I* ldx);

}  // namespace coo

// Diagonals, as conversions store them: a column for each, counted from its row's place.
namespace dia {

// y += alpha*op(A)*x, and the same for a slice of columns. op(A) has m rows and k columns.
template <class T, class I>
using mvout_par = void(const void*, const void*, const I* m, const I* k, const T* alpha,
                       const T* values, const I* ld, const I* distances, const I* count, const T* x,
                       T* y);
template <class T, class I>
using mmout_par = void(const I* first, const I* last, const I* m, const I* k, const T* alpha,
                       const T* values, const I* ld, const I* distances, const I* count, const T* b,
                       const I* ldb, const void*, T* c, const I* ldc);

// op(A)*X = B for a triangle, in place. The last four arguments are positions in the list of
// distances, as the routines find_diag_par_* give them.
template <class T, class I>
using svout_seq = void(const I* m, const T* values, const I* ld, const I* distances, T* x,
                       const I* first_beside, const I* last_beside, const I* first, const I* last);
template <class T, class I>
using smout_par = void(const I* first_side, const I* last_side, const I* m, const T* values,
                       const I* ld, const I* distances, const void*, T* x, const I* ldx,
                       const I* first_beside, const I* last_beside, const I* first, const I* last);

// The same for a diagonal (d) matrix.
template <class T, class I>
using diagonal_svout_seq = void(const I* m, const T* values, const I* ld, const I* distances,
                                const I* count, T* x);
template <class T, class I>
using smout_seq = void(const I* m, const I* n, const T* values, const I* ld, const I* distances,
                       const I* count, T* x, const I* ldx);

}  // namespace dia

// Square blocks of order lb. With one column or right-hand side B, C and X are plain vectors, and
// no leading dimension is read. `shift` moves the stored columns.
namespace bsr {

// y := A*x (gemvout_par, general) or y := alpha*A*x + y (mvout_par, symmetric) for a slice of rows.
template <class T, class I>
using mvout_par = void(const I* first, const I* last, const void*, const I* lb, const T* alpha,
                       const T* values, const I* columns, const I* row_begin, const I* row_end,
                       const T* x, T* y);

// C := alpha*op(A)*B + C. Names: [cspblas_] + precision + bsrmm + kind; those with cspblas_ count
// from 0.
// gen, skew, diag; the code says which operation, whether the lower triangle counts, or whether the
// diagonal is stored.
template <class T, class I>
using mm = void(const I* code, const I* mb, const I* n, const I* lb, const T* alpha,
                const T* values, const I* columns, const I* row_begin, const I* row_end, const T* b,
                const I* ldb, T* c, const I* ldc, const I* shift);
// tr, sym, her
template <class T, class I>
using triangle_mm = void(const I* operation, const I* lower, const I* diagonal, const I* mb,
                         const I* n, const I* lb, const T* alpha, const T* values, const I* columns,
                         const I* row_begin, const I* row_end, const T* b, const I* ldb, T* c,
                         const I* ldc, const I* shift);

// T*X = B for a triangle T, in place. Names: precision + bsr_ or bsc_ + [cspblas_] + gauss. Of a
// matrix stored by columns (bsc) `columns` are the rows.
template <class T, class I>
using gauss = void(const I* lower, const I* stored_diagonal, const I* mb, const I* nrhs,
                   const I* lb, const T* values, const I* columns, const I* row_begin,
                   const I* row_end, T* x, const I* ldx, const I* shift);
// D*X = B for the diagonal D: precision + bsr_ + [cspblas_] + invdiag.
template <class T, class I>
using invdiag = void(const I* mb, const I* nrhs, const I* lb, const T* values, const I* columns,
                     const I* row_begin, const I* row_end, T* x, const I* ldx, const I* shift);

}  // namespace bsr

}  // namespace qvx::signature
