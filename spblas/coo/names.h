// The names of COO kernels: the layout of dense operands goes with the index base.
#pragma once

#include "spblas/names.h"

#define COO(word, operation) QVX_TWO_LAYOUTS(QVX_SPARSE_ALL, coo, word, operation)
#define COO_COMPLEX(word, operation) QVX_TWO_LAYOUTS(QVX_SPARSE_COMPLEX, coo, word, operation)
