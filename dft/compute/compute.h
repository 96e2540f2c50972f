// What a commit puts into compute_forward and compute_backward.
#pragma once

#include "qvx/dft_descriptor.h"

namespace qvx::dft {

template <class R, bool Forward>
std::int32_t compute_complex(dft_descriptor* d, void* a1, void* a2, void* a3, void* a4);
template <class R, bool Forward>
std::int32_t compute_real(dft_descriptor* d, void* a1, void* a2, void*, void*);

// The same for one line of neighbouring values on one thread: straight to the node's routine.
template <class R, bool Forward>
std::int32_t compute_complex_line(dft_descriptor* d, void* a1, void* a2, void*, void*);
template <class R, bool Forward>
std::int32_t compute_real_line(dft_descriptor* d, void* a1, void* a2, void*, void*);

}  // namespace qvx::dft
