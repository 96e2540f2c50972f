#include "fft_engine/stage_kernels.h"

template qvx::stage_routine<float>* qvx::stage_kernel(form, form, int);
