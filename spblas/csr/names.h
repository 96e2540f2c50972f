// The names of CSR kernels. The layout of a dense operand goes with the index base.
#pragma once

#include "spblas/names.h"

#define CSR(word, operation) QVX_TWO_LAYOUTS(QVX_SPARSE_ALL, csr, word, operation)
#define CSR_COMPLEX(word, operation) QVX_TWO_LAYOUTS(QVX_SPARSE_COMPLEX, csr, word, operation)
// Names without the six letters.
#define CSR_ROUTINES(stem) QVX_SPARSE_ROUTINES(stem, csr::stem, qvx::spblas::csr::stem)
