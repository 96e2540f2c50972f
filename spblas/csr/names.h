// The names of CSR kernels with one dense operand: its layout goes with the index base.
#pragma once

#include "spblas/names.h"

#define QVX_CSR(word, operation)             \
  QVX_SPARSE_ALL(csr, 0##word##c, operation) \
  QVX_SPARSE_ALL(csr, 1##word##f, operation)
#define QVX_CSR_COMPLEX(word, operation)         \
  QVX_SPARSE_COMPLEX(csr, 0##word##c, operation) \
  QVX_SPARSE_COMPLEX(csr, 1##word##f, operation)
