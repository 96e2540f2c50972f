// Names without work: the core binds them for every type, but conjugation means nothing to real
// matrices.
#include <cstdint>

#include "common/export.h"

namespace {
void noop_routine() {}
std::uint32_t zero_routine() {
  return 0;
}
}  // namespace

#define EMPTY(precision, stem, routine)                          \
  QVX_EXPORT(qvx_sparse_##precision##_##stem##_i4_tq9, &routine) \
  QVX_EXPORT(qvx_sparse_##precision##_##stem##_i8_tq9, &routine)

EMPTY(s, triangular_block_conj_trans_mv_a_rowmajor, noop_routine)
EMPTY(s, triangular_block_conj_trans_mv_a_colmajor, noop_routine)
EMPTY(d, triangular_block_conj_trans_mv_a_rowmajor, noop_routine)
EMPTY(d, triangular_block_conj_trans_mv_a_colmajor, noop_routine)
EMPTY(s, csr_ctd_sv_ker, zero_routine)
EMPTY(d, csr_ctd_sv_ker, zero_routine)
