// The exported products and sums of two sparse matrices.
#include "spblas/csr/names.h"
#include "spblas/csr/sparse_sum.h"

CSR_ROUTINES(csrmultd_ker)
CSR_ROUTINES(csrmultd_ker_t)
CSR_ROUTINES(mcsr_notr)
CSR_ROUTINES(multcsr_tr)
CSR_ROUTINES(multcsr_trom)
CSR_ROUTINES(mcsradd_notr)
CSR_ROUTINES(mcsradd_tr)
