#pragma once

#include "fft_engine/chirp.h"
#include "fft_engine/digits.h"
#include "fft_engine/fft.h"
#include "fft_engine/kernels/codelets.h"

namespace qvx {

namespace fft {

// Neighbouring columns that are transformed together.
template <class R>
inline constexpr i64 most_columns = column_transform<R>::most_vectors* width<R>;

}  // namespace fft

template <class R>
struct fft_dft_spec {
  fft_kind kind;
  i64 length;              // of the data
  fft_places places;       // of its lines
  i64 served;              // of the complex transforms behind them
  i64 work_values;         // of all of these together, for one line
  bool rows_side_by_side;  // when there are several rows of reals
  bool block_backward;     // columns of reals, though there is a codelet
  fft::codelet<R>* codelet;
  fft::column_transform<R> columns;
  // A single transform that is too long for a codelet is done in stages or, if its length has none,
  // as a convolution.
  fft::row_transform<R> row;
  fft::chirp_transform<R> chirp;
  fft::digit_order digits;  // of spectra that aren't in natural order
  // -i exp(-2 pi i k / length) for even lengths. For odd ones exp(-2 pi i j k / length), with all j
  // below `served` for k = 1, then for k = 2, ...
  fft::table<complex<R>> real_twiddles;
  i64 line_size;  // bytes of work memory for a line of neighbouring values

  // Whether the next row comes in while one is done: from memory, unless it would fill the cache.
  bool fetches_rows() const {
    return places.in_memory && served * i64(sizeof(complex<R>)) <= 1 << 15;
  }
};

}  // namespace qvx
