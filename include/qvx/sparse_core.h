// The products of sparse matrices that the core shares out among its threads: C := op(A)*B. All
// scalars come by value.
#pragma once

#include "qvx/core.h"
#include "qvx/sparse.h"

namespace qvx::signature::sparse {

// The result is sparse, counts from 0 and has one array of pointers. Its arrays are new and go back
// through qvx_serv_free; there are none when the status isn't zero.
template <class T, class I>
using csrmultcsr = status(std::uint32_t operation, I a_rows, I a_cols, I b_cols,
                          std::uint32_t a_base, const T* a_values, const I* a_col_indx,
                          const I* a_rows_start, const I* a_rows_end, std::uint32_t b_base,
                          const T* b_values, const I* b_col_indx, const I* b_rows_start,
                          const I* b_rows_end, std::uint32_t, T** c_values, I** c_col_indx,
                          I** c_row_ptr);
// Sizes in blocks. Layout 0: the values of a block lie by rows, as those of the result do.
template <class T, class I>
using bsrmultbsr = status(std::uint32_t operation, I a_rows, I a_cols, I b_cols, I block_size,
                          std::uint32_t a_base, I a_layout, const T* a_values, const I* a_col_indx,
                          const I* a_rows_start, const I* a_rows_end, std::uint32_t b_base,
                          I b_layout, const T* b_values, const I* b_col_indx, const I* b_rows_start,
                          const I* b_rows_end, std::uint32_t, T** c_values, I** c_col_indx,
                          I** c_row_ptr);

// The result is dense, and A is taken as it is.
template <class T, class I>
using csr_spmmd = status(I a_rows, I a_base, const T* a_values, const I* a_col_indx,
                         const I* a_rows_start, const I* a_rows_end, I b_cols, I b_base,
                         const T* b_values, const I* b_col_indx, const I* b_rows_start,
                         const I* b_rows_end, T* c, std::uint32_t layout, I ldc);
template <class T, class I>
using bsr_spmmd = status(I a_rows, I a_base, I block_size, I a_layout, const T* a_values,
                         const I* a_col_indx, const I* a_rows_start, const I* a_rows_end, I b_cols,
                         I b_base, I b_layout, const T* b_values, const I* b_col_indx,
                         const I* b_rows_start, const I* b_rows_end, T* c, std::uint32_t layout,
                         I ldc);

}  // namespace qvx::signature::sparse

// member(precision, T, width, I) for each element type and integer width.
#define QVX_SPARSE_MEMBERS(member)                                                \
  member(s, float, i4, std::int32_t) member(s, float, i8, std::int64_t)           \
      member(d, double, i4, std::int32_t) member(d, double, i8, std::int64_t)     \
          member(c, cfloat, i4, std::int32_t) member(c, cfloat, i8, std::int64_t) \
              member(z, cdouble, i4, std::int32_t) member(z, cdouble, i8, std::int64_t)

#ifndef QVX_BUILDS_CORE  // the core's own files export them as the kernels are exported
namespace qvx {

#define QVX_DECLARE(precision, T, width, I)                   \
  extern "C" QVX_CORE_API signature::sparse::csrmultcsr<T, I> \
      qvx_sparse_##precision##_csrmultcsr_##width;            \
  extern "C" QVX_CORE_API signature::sparse::bsrmultbsr<T, I> \
      qvx_sparse_##precision##_bsrmultbsr_##width;            \
  extern "C" QVX_CORE_API signature::sparse::csr_spmmd<T, I>  \
      qvx_sparse_##precision##_csr_spmmd_##width;             \
  extern "C" QVX_CORE_API signature::sparse::bsr_spmmd<T, I>  \
      qvx_sparse_##precision##_bsr_spmmd_##width;
QVX_SPARSE_MEMBERS(QVX_DECLARE)
#undef QVX_DECLARE

}  // namespace qvx
#endif
