#include "dft/kernels/real_codelets_code.h"

template struct qvx::real_codelets<float>;
