// New handles for op(A). They keep the index base of A; hints and the core's records stay behind.
#pragma once

#include "common/integers.h"
#include "qvx/sparse_handle.h"

namespace qvx::sparse {

template <class I>
status convert_csr(const sparse_matrix_handle<I>* a, std::uint32_t operation,
                   sparse_matrix_handle<I>** result);
template <class I>
status convert_bsr(const sparse_matrix_handle<I>* a, I block_size, std::uint32_t block_layout,
                   std::uint32_t operation, sparse_matrix_handle<I>** result);

#define QVX_CONVERSIONS(keyword, I)                                                     \
  keyword template status convert_csr(const sparse_matrix_handle<I>*, std::uint32_t,    \
                                      sparse_matrix_handle<I>**);                       \
  keyword template status convert_bsr(const sparse_matrix_handle<I>*, I, std::uint32_t, \
                                      std::uint32_t, sparse_matrix_handle<I>**);
QVX_CONVERSIONS(extern, std::int32_t)
QVX_CONVERSIONS(extern, i64)

}  // namespace qvx::sparse
