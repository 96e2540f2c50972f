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

template <class T, class I>
using svout_seq = void(const I* m, const void*, const void*, const T* values, const I* rows,
                       const I* columns, const I* count, const void*, T* x);
template <class T, class I>
using smout_par = void(const I* first, const I* last, const I* m, const void*, const void*,
                       const T* values, const I* rows, const I* columns, const I* count, T* x,
                       const I* ldx);

}  // namespace coo

}  // namespace qvx::signature
