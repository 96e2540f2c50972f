// The names of DIA kernels: all count from 1 and have columns contiguous.
#pragma once

#include "spblas/names.h"

#define DIA(word, operation) QVX_SPARSE_ALL(dia, 1##word##f, operation)
#define DIA_COMPLEX(word, operation) QVX_SPARSE_COMPLEX(dia, 1##word##f, operation)
