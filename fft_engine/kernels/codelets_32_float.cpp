#include "fft_engine/kernels/codelets_code.h"

template struct qvx::codelets<float, 1, 32>;
