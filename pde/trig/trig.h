// The stages of a trigonometric transform's life. Each leaves its status in the transform and
// returns it.
#pragma once

#include "common/integers.h"
#include "qvx/trig.h"

namespace qvx::trig {

template <class R>
void init(i64 n, i64 type, trig_transform&, R* numbers);

template <class R>
i64 commit(const R* f, dft_descriptor** handle, trig_transform&, R* numbers);

template <class R>
i64 run(bool forward, R* f, dft_descriptor** handle, trig_transform&, const R* numbers);

i64 free(dft_descriptor** handle, trig_transform&);

}  // namespace qvx::trig
