// How a committed transform runs is settled at its commit.
#pragma once

#include "dft/descriptor/descriptor.h"

namespace qvx::dft {

// Fills compute_forward and compute_backward.
template <class R>
void choose_complex_routines(dft_descriptor* root);
template <class R>
void choose_real_routines(dft_descriptor* root);

// Fill the fields through which a core may run one plane itself.
template <class R>
void set_complex_driver(dft_descriptor* root);
template <class R>
void set_real_drivers(dft_descriptor* root);

// Whether it is interleaved data, done in one loop on one thread.
inline bool is_plain(const dft_descriptor* root) {
  return root->committed_howmany.count == 1 && root->threads == 1 && !is_split(root);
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
