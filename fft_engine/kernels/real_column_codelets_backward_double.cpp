#include "fft_engine/kernels/real_column_codelets_code.h"

template struct qvx::fft::real_column_codelets<double, false>;
