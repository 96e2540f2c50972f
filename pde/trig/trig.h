// The stages of a trigonometric transform's life. Each leaves its status in the transform and
// returns it.
#pragma once

#include "qvx/trig.h"

namespace qvx::trig {

template <class R>
void init(std::int64_t n, std::int64_t type, trig_transform&, R* numbers);

template <class R>
std::int64_t commit(const R* f, dft_descriptor** handle, trig_transform&, R* numbers);

template <class R>
std::int64_t run(bool forward, R* f, dft_descriptor** handle, trig_transform&, const R* numbers);

std::int64_t free(dft_descriptor** handle, trig_transform&);

}  // namespace qvx::trig
