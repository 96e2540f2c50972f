#include "fft_engine/column_stage_code.h"

template qvx::fft::column_stage<float>* qvx::fft::column_stage_of(form, form, int);
