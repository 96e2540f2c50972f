#pragma once

#include "fft_engine/columns.h"
#include "fft_engine/fft.h"

namespace qvx {

template <class R>
struct fft_dft_spec {
  fft_kind kind;
  std::int64_t length;     // of the data
  std::int64_t served;     // of the complex transform behind them
  fft_columns<R> columns;  // of the served length, or of the convolution behind it
  fft_table<complex<R>> chirp, chirp_transformed;
  fft_table<complex<R>> real_twiddles;  // exp(-2 pi i k / length), for even lengths
};

}  // namespace qvx
