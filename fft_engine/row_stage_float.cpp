#include "fft_engine/row_stage_code.h"

template qvx::fft::row_stage<float>* qvx::fft::row_stage_of(bool, int, bool);
