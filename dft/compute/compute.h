// How a committed transform runs is settled at its commit.
#pragma once

#include "dft/descriptor/descriptor.h"

namespace qvx::dft {

// Fills compute_forward and compute_backward.
template <class R>
void choose_complex_routines(dft_descriptor* root);
template <class R>
void choose_real_routines(dft_descriptor* root);

// Whether it is of the kind that a flag names, its data interleaved and its batch a simple one.
inline bool is_plain(const dft_descriptor* root, flag kind) {
  return root->flags & kind && root->committed_howmany.count == 1 && root->complex_storage != split;
}

// Of the core's drivers for several threads, the one for this precision and direction.
template <class R, bool Forward, class Driver>
Driver* core_driver(Driver* forward_double, Driver* forward_single, Driver* backward_double,
                    Driver* backward_single) {
  constexpr bool wide = sizeof(R) == 8;
  return Forward ? wide ? forward_double : forward_single
         : wide  ? backward_double
                 : backward_single;
}

}  // namespace qvx::dft
