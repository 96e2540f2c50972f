#include "fft_engine/kernels/real_codelets_code.h"

template struct qvx::fft::real_codelets<float, 65, 256>;
