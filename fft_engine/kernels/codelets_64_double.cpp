#include "fft_engine/kernels/codelets_code.h"

template struct qvx::codelets<double, 49, 64>;
