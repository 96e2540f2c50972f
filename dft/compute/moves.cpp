// Strided copies and scalings that others use by name.
#include "dft/compute/lines.h"
#include "dft/export.h"

namespace qvx::dft {
namespace {

// A block of rows goes to strided vectors.
template <class R>
void scatter_block(i64 n, i64 count, const complex<R>* rows, i64 pitch, complex<R>* to, i64 stride,
                   i64 distance) {
  scatter(&rows->re, 2 * pitch, n, count, fft_values(to, stride, distance));
}

// Negative increments walk down from the given address; an increment of 0 copies nothing.
template <class T>
void copy(const i64* n, const T* x, const i64* incx, T* y, const i64* incy) {
  if (*incx == 0 || *incy == 0) return;
  for (i64 i = 0; i < *n; i++) y[i * *incy] = x[i * *incx];
}

template <class R>
void scale(const i64* n, const R* factor, complex<R>* x, const i64* incx) {
  if (*n < 1) return;
  const R by = *factor;  // which may be one of the values
  for (i64 i = 0; i < *n; i++) x[i * *incx] *= by;
}

}  // namespace
}  // namespace qvx::dft

using namespace qvx;

DFT(scatter_z_z, scatter<cdouble>, dft::scatter_block)
DFT(scatter_c_c, scatter<cfloat>, dft::scatter_block)

DFT(dft_zcopy, copy<cdouble>, dft::copy)
DFT(dft_ccopy, copy<cfloat>, dft::copy)
DFT(dft_dcopy, copy<double>, dft::copy)
DFT(dft_scopy, copy<float>, dft::copy)

DFT(dft_zdscal, scale<double>, dft::scale)
DFT(dft_csscal, scale<float>, dft::scale)
