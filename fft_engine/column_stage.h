// One stage of many transforms side by side: takes one factor out of their length.
#pragma once

#include "common/integers.h"
#include "fft_engine/kernels/planar.h"

namespace qvx::fft {

// How values lie in memory, a vector of neighbouring transforms at a time.
enum class form {
  planar,       // planar<R>, 16-byte aligned
  interleaved,  // complex numbers as callers have them
};

// Value k of transform (i, j) lies at data + i * outer + j * inner + k * leg, in bytes. Interleaved
// values are conjugated by `re` and `im` on their way in (sign bits) and scaled on their way out.
// Those in memory are fetched one i ahead.
template <class R>
struct places {
  char* data;
  i64 outer, inner, leg;
  bool in_memory = false;
  pack<R> re = {}, im = {};
};

// Planar results are turned by factor - 1 twiddles for each i.
template <class R>
using column_stage = void(const places<R>& from, const places<R>& to, i64 outer, i64 inner,
                          const planar<R>* twiddles);

template <class R>
column_stage<R>* column_stage_of(form from, form to, int factor);

}  // namespace qvx::fft
