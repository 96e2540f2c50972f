#include "fft_engine/kernels/codelets_code.h"

template struct qvx::fft::codelets<double, 33, 48>;
