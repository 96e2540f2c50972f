// The names of CSR kernels with one dense operand: its layout goes with the index base.
#pragma once

#include "spblas/names.h"

#define CSR(word, operation) QVX_TWO_LAYOUTS(QVX_SPARSE_ALL, csr, word, operation)
#define CSR_COMPLEX(word, operation) QVX_TWO_LAYOUTS(QVX_SPARSE_COMPLEX, csr, word, operation)
