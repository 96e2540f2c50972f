#include "fft_engine/row_stage_code.h"

template qvx::fft::row_stage<double>* qvx::fft::row_stage_of(bool, int, bool);
