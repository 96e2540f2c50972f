#include "dft/compute/short_lines_code.h"

template struct qvx::dft::short_dft<float>;
