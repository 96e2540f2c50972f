#pragma once

#include "dft/kernels/codelets.h"
#include "fft_engine/digits.h"
#include "fft_engine/fft.h"
#include "fft_engine/row.h"

namespace qvx {

template <class R>
struct fft_dft_spec {
  fft_kind kind;
  std::int64_t length;  // of the data
  std::int64_t served;  // of the complex transform behind them
  fft_columns<R> columns;
  // A single transform is done by a codelet or, above 64 values, in stages. A length that has no
  // stages becomes a convolution with a chirp.
  dft_codelet<R>* codelet;
  fft_row<R> row;
  fft_dft_spec* chirp_spec;
  fft_table<complex<R>> chirp, chirp_transformed;
  digit_order digits;                   // of spectra that aren't in natural order
  fft_table<complex<R>> real_twiddles;  // -i exp(-2 pi i k / length), for even lengths

  // Lines that don't lie as the stages want them pass through a block of so many.
  std::int64_t block_lines() const { return columns ? fft_columns<R>::most_vectors * width<R> : 1; }

  ~fft_dft_spec() { fft_dft_spec_free(chirp_spec); }
};

}  // namespace qvx
