// The conversions' exported names.
#include "qvx/core.h"
#include "spblas/conversion/bsr.h"
#include "spblas/conversion/coo.h"
#include "spblas/conversion/csc.h"
#include "spblas/conversion/dense.h"
#include "spblas/conversion/dia.h"
#include "spblas/conversion/diagonals.h"
#include "spblas/conversion/names.h"
#include "spblas/conversion/skyline.h"
#include "spblas/conversion/sort.h"
#include "spblas/conversion/values.h"

namespace qvx::sparse {
namespace {

// The number of bytes has 64 bits under both names.
void* allocate(const std::uint64_t* bytes) {
  return *bytes ? qvx_serv_malloc(*bytes, 128) : nullptr;
}

void release(void* const* block) {
  qvx_serv_free(*block);
}

}  // namespace

QVX_EXPORT(qvx_spblas_tq9_spmalloc, &allocate)
QVX_EXPORT(qvx_spblas_lp64_tq9_spmalloc, &allocate)
QVX_EXPORT(qvx_spblas_tq9_spfree, &release)
QVX_EXPORT(qvx_spblas_lp64_tq9_spfree, &release)

EXPORT_ALL_TYPES(, ones, one)
EXPORT_ALL_TYPES(, neones, negate)
EXPORT_ALL_TYPES(, zerocheck, check_zero)
EXPORT_ALL_TYPES(, zeros, zeros)
EXPORT_ALL_TYPES(, matcopy, update)
EXPORT_ALL_TYPES(, sortrow, sort_rows)

#define EXPORT_SEARCH(name, upper, unit)                                                      \
  QVX_EXPORT(qvx_spblas_tq9_find_diag_par_##name, &find_diagonals<std::int64_t, upper, unit>) \
  QVX_EXPORT(qvx_spblas_lp64_tq9_find_diag_par_##name, &find_diagonals<std::int32_t, upper, unit>)
EXPORT_SEARCH(ln, false, false)
EXPORT_SEARCH(lu, false, true)
EXPORT_SEARCH(un, true, false)
EXPORT_SEARCH(uu, true, true)

EXPORT_ALL_TYPES(qvx_, csrcoo, csr_coo)
EXPORT_ALL_TYPES(qvx_, csrcsc, csr_csc)
EXPORT_ALL_TYPES(qvx_, csrdia, csr_dia)
EXPORT_ALL_TYPES(qvx_, csrbsr, csr_bsr)
EXPORT_ALL_TYPES(qvx_, csrsky, csr_sky)
EXPORT_ALL_TYPES(qvx_, dnscsr, dense_csr)

}  // namespace qvx::sparse
