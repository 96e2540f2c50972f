// One long complex line on several threads.
#pragma once

#include "qvx/dft_descriptor.h"

namespace qvx::core {

// Before a commit: sets the routines for several threads where they are worth it.
void offer_threads(dft_descriptor* d);
// After it: builds what they need.
void prepare_threads(dft_descriptor* d);

}  // namespace qvx::core
