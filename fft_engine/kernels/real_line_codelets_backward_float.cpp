#include "fft_engine/kernels/real_line_codelets_code.h"

template struct qvx::fft::real_line_codelets<float, false>;
