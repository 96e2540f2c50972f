// One stage of a single transform: takes one factor out of its length. Registers hold complex
// numbers as they lie in memory.
#pragma once

#include "common/integers.h"
#include "common/pack.h"

namespace qvx::fft {

// With `done` the product of the factors taken out before and `rest` the length that is left, value
// k of transform (i, j) lies at (i + k * rest) * done + j and its result k at
// (i * factor + k) * done + j. Results are turned by factor - 1 twiddles for each i or, in the
// first stage, for each pack of neighbouring i.
template <class R>
using row_stage = void(const complex<R>* from, complex<R>* to, i64 done, i64 rest,
                       const factor<complex<R>>* twiddles);

// The first stage or a later one.
template <class R>
row_stage<R>* row_stage_of(bool first, int factor, bool forward);

}  // namespace qvx::fft
