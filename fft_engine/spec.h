#pragma once

#include "fft_engine/chirp.h"
#include "fft_engine/digits.h"
#include "fft_engine/fft.h"

namespace qvx {

// Neighbouring columns that are transformed together.
template <class R>
inline constexpr std::int64_t most_columns = fft_columns<R>::most_vectors* width<R>;

template <class R>
struct fft_dft_spec {
  fft_kind kind;
  std::int64_t length;  // of the data
  std::int64_t served;  // of the complex transform behind them
  fft_columns<R> columns;
  // A single transform that is too long for a codelet is done in stages or, if its length has none,
  // as a convolution.
  fft_row<R> row;
  fft_chirp<R> chirp;
  digit_order digits;                   // of spectra that aren't in natural order
  fft_table<complex<R>> real_twiddles;  // -i exp(-2 pi i k / length), for even lengths
};

}  // namespace qvx
