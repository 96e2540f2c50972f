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
                          I* a_columns, I* a_rows, const T* beta, T* b, I* b_columns, I* b_rows,
                          T* c, I* c_columns, I* c_rows, const I* capacity, I* info);
template <class T, class I>
using mcsradd_tr = void(const I* conjugate, const I* m, const I* n, const I* request, const I* sort,
                        T* a, I* a_columns, I* a_rows, const T* beta, T* b, I* b_columns, I* b_rows,
                        T* c, I* c_columns, I* c_rows, const I* capacity, const I* window_rows,
                        I* info);

// Adds the outputs of a product's slices to y: split_par whole vectors, for a slice of them;
// split_syml_par and split_symu_par block by block.
template <class T, class I>
using split_par = void(const I* first, const I* last, const I* outputs, const I* stride,
                       const T* work, T* y);
template <class T, class I>
using split_syml_par = void(const I* slices, const I* n, const I* block, const void*,
                            const T* const* outputs, T* y);
template <class T, class I>
using split_symu_par = void(const I* n, const I* block, const I* before, const void*,
                            const T* const* outputs, T* y);

// y += A*x for a symmetric matrix.
template <class T, class I>
using csrsymmvs = void(const void*, const I* n, const T* values, const I* columns,
                       const I* row_pointers, const T* x, T* y, const void*, const I* base);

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

// y := alpha*A*x + y for a slice of rows of a symmetric matrix; y := A*x for a general one, where
// alpha isn't read.
template <class T, class I>
using mvout_par = void(const I* first, const I* last, const void*, const I* lb, const T* alpha,
                       const T* values, const I* columns, const I* row_begin, const I* row_end,
                       const T* x, T* y);
template <class T, class I>
using gemvout_par = mvout_par<T, I>;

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

// One triangle in skyline storage.
namespace skyline {

template <class T, class I>
using skymmgk = void(const I* transposed, const void*, const I* m, const I* n, const I* upper,
                     const I* diagonal, const T* alpha, const T* values, const I* pointers,
                     const T* b, const I* ldb, T* c, const I* ldc);
template <class T, class I>
using skymmkk = void(const I* transposed, const void*, const I* m, const I* n, const I* upper,
                     const T* alpha, const T* values, const I* pointers, const T* b, const I* ldb,
                     T* c, const I* ldc);
template <class T, class I>
using skymmsk = void(const void*, const I* m, const I* n, const I* diagonal, const T* alpha,
                     const T* values, const I* pointers, const T* b, const I* ldb, T* c,
                     const I* ldc);
template <class T, class I>
using skysvk = void(const I* transposed, const void*, const I* upper, const I* diagonal, const I* m,
                    const T* values, const I* pointers, T* x);

}  // namespace skyline

// Conversions go both ways, as their job says: qvx_ + precision + csrcoo, csrcsc, csrdia, csrbsr,
// csrsky, dnscsr. The others are small services: precision + ones, neones, zeros, zerocheck,
// matcopy, sortrow.
namespace conversion {

template <class T, class I>
using csrcoo = void(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
                    I* count, T* coo_values, I* coo_rows, I* coo_columns, I* info);
template <class T, class I>
using csrcsc = void(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
                    T* csc_values, I* csc_rows, I* csc_pointers, I* info);
template <class T, class I>
using csrdia = void(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
                    T* dia_values, const I* dia_ld, I* offsets, I* count, T* rest_values,
                    I* rest_columns, I* rest_pointers, I* info);
template <class T, class I>
using csrbsr = void(const I* job, const I* m, const I* block_size, const I* block_ld, T* csr_values,
                    I* csr_columns, I* csr_pointers, T* bsr_values, I* bsr_columns, I* bsr_pointers,
                    I* info);
template <class T, class I>
using csrsky = void(const I* job, const I* n, T* csr_values, I* csr_columns, I* csr_pointers,
                    T* sky_values, I* sky_pointers, I* info);
template <class T, class I>
using dnscsr = void(const I* job, const I* m, const I* n, T* values, const I* ld, T* csr_values,
                    I* csr_columns, I* csr_pointers, I* info);

template <class T, class I>
using ones = void(T* x);  // neones too
template <class T, class I>
using zeros = void(T* x, const I* count);
template <class T, class I>
using zerocheck = void(const T* x, I* flag);
template <class T, class I>
using matcopy = void(const I* rows, const I* columns, T* y, const I* ldy, const T* x, const I* ldx,
                     const T* beta);
template <class T, class I>
using sortrow = void(const I* first, const I* last, const I* row_pointers, I* columns, T* values);

// Without a precision: find_diag_par_ + ln, lu, un, uu; spmalloc; spfree.
template <class I>
using find_diag_par = void(const I* distances, const I* count, I* first_beside, I* last_beside,
                           I* first, I* last, I* status);
using spmalloc = void*(const std::uint64_t* bytes);
using spfree = void(void* const* block);

}  // namespace conversion

}  // namespace qvx::signature
