// Names without work: the core binds them for every type, but conjugation means nothing to real
// matrices.
#include "sparse/names.h"

namespace qvx::sparse {
namespace {

template <class Result, class... A>
Result nothing(A...) {
  return Result();
}

}  // namespace

#define EMPTY(stem, type)                                                                          \
  QVX_EXPORT(qvx_sparse_s_##stem##_i4_tq9, signature::sparse::type<float, std::int32_t>, nothing)  \
  QVX_EXPORT(qvx_sparse_s_##stem##_i8_tq9, signature::sparse::type<float, i64>, nothing)           \
  QVX_EXPORT(qvx_sparse_d_##stem##_i4_tq9, signature::sparse::type<double, std::int32_t>, nothing) \
  QVX_EXPORT(qvx_sparse_d_##stem##_i8_tq9, signature::sparse::type<double, i64>, nothing)
EMPTY(triangular_block_conj_trans_mv_a_rowmajor, described_block_mv)
EMPTY(triangular_block_conj_trans_mv_a_colmajor, described_block_mv)
EMPTY(csr_ctd_sv_ker, csr_diagonal_sv_ker)

}  // namespace qvx::sparse
