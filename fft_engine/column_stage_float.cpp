#include "fft_engine/column_stage_code.h"

template qvx::column_stage<float>* qvx::column_stage_of(form, form, int);
