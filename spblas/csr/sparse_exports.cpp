// The exported products and sums of two sparse matrices.
#include "spblas/csr/sparse_sum.h"
#include "spblas/names.h"

namespace qvx::spblas::csr {

QVX_SPARSE_ROUTINES(csrmultd_ker, csrmultd_ker)
QVX_SPARSE_ROUTINES(csrmultd_ker_t, csrmultd_ker_t)
QVX_SPARSE_ROUTINES(mcsr_notr, mcsr_notr)
QVX_SPARSE_ROUTINES(multcsr_tr, multcsr_tr)
QVX_SPARSE_ROUTINES(multcsr_trom, multcsr_trom)
QVX_SPARSE_ROUTINES(mcsradd_notr, mcsradd_notr)
QVX_SPARSE_ROUTINES(mcsradd_tr, mcsradd_tr)

}  // namespace qvx::spblas::csr
