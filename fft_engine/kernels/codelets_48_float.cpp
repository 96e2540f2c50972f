#include "fft_engine/kernels/codelets_code.h"

template struct qvx::fft::codelets<float, 33, 48>;
