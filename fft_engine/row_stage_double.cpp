#include "fft_engine/row_stage_code.h"

template qvx::row_stage<double>* qvx::row_stage_of(bool, int, bool);
