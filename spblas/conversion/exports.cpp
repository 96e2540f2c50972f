// The conversions' exported names.
#include "qvx/core.h"
#include "spblas/conversion/bsr.h"
#include "spblas/conversion/coo.h"
#include "spblas/conversion/csc.h"
#include "spblas/conversion/dense.h"
#include "spblas/conversion/dia.h"
#include "spblas/conversion/diagonals.h"
#include "spblas/conversion/skyline.h"
#include "spblas/conversion/sort.h"
#include "spblas/conversion/values.h"
#include "spblas/names.h"

namespace qvx::spblas::conversion {
namespace {

// The number of bytes has 64 bits under both names.
void* allocate(const std::uint64_t* bytes) {
  return *bytes ? qvx_serv_malloc(*bytes, 128) : nullptr;
}

void release(void* const* block) {
  qvx_serv_free(*block);
}

}  // namespace

QVX_EXPORT(qvx_spblas_tq9_spmalloc, signature::conversion::spmalloc, allocate)
QVX_EXPORT(qvx_spblas_lp64_tq9_spmalloc, signature::conversion::spmalloc, allocate)
QVX_EXPORT(qvx_spblas_tq9_spfree, signature::conversion::spfree, release)
QVX_EXPORT(qvx_spblas_lp64_tq9_spfree, signature::conversion::spfree, release)

QVX_SPARSE_ROUTINES(ones, conversion::ones, one)
QVX_SPARSE_ROUTINES(neones, conversion::ones, negate)
QVX_SPARSE_ROUTINES(zerocheck, conversion::zerocheck, check_zero)
QVX_SPARSE_ROUTINES(zeros, conversion::zeros, zeros)
QVX_SPARSE_ROUTINES(matcopy, conversion::matcopy, update)
QVX_SPARSE_ROUTINES(sortrow, conversion::sortrow, sort_rows)

#define EXPORT_SEARCH(name, upper, unit)                                                     \
  QVX_EXPORT(qvx_spblas_tq9_find_diag_par_##name, signature::conversion::find_diag_par<i64>, \
             find_diagonals<upper, unit>)                                                    \
  QVX_EXPORT(qvx_spblas_lp64_tq9_find_diag_par_##name,                                       \
             signature::conversion::find_diag_par<std::int32_t>, find_diagonals<upper, unit>)
EXPORT_SEARCH(ln, false, false)
EXPORT_SEARCH(lu, false, true)
EXPORT_SEARCH(un, true, false)
EXPORT_SEARCH(uu, true, true)

// Their names have the type's letter inside.
#define EXPORT_CONVERSION(stem, function)                                  \
  QVX_SPARSE_ROUTINE(qvx_s, float, stem, conversion::stem, function)       \
  QVX_SPARSE_ROUTINE(qvx_d, double, stem, conversion::stem, function)      \
  QVX_SPARSE_ROUTINE(qvx_c, qvx::cfloat, stem, conversion::stem, function) \
  QVX_SPARSE_ROUTINE(qvx_z, qvx::cdouble, stem, conversion::stem, function)
EXPORT_CONVERSION(csrcoo, csr_coo)
EXPORT_CONVERSION(csrcsc, csr_csc)
EXPORT_CONVERSION(csrdia, csr_dia)
EXPORT_CONVERSION(csrbsr, csr_bsr)
EXPORT_CONVERSION(csrsky, csr_sky)
EXPORT_CONVERSION(dnscsr, dense_csr)

}  // namespace qvx::spblas::conversion
