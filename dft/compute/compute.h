// How a committed transform runs is settled at its commit.
#pragma once

#include "dft/descriptor/descriptor.h"

namespace qvx::dft {

// Fills compute_forward and compute_backward.
template <class R>
void choose_complex_routines(dft_descriptor* root);
template <class R>
void choose_real_routines(dft_descriptor* root);

// One line of neighbouring values on one thread, in one or two arrays.
inline bool is_line(const dft_descriptor* root) {
  return root->flags & direct && root->committed_howmany.count == 1 &&
         root->complex_storage != split;
}

}  // namespace qvx::dft
