#include "fft_engine/convolution.h"

#include "fft_engine/kernels/planar.h"

namespace qvx::fft {

template <class R>
void multiply(const complex<R>* a, const complex<R>* b, complex<R>* to, i64 count, bool conjugate_a,
              bool conjugate_result) {
  const R in = conjugate_a ? -1 : 1, out = conjugate_result ? -1 : 1;
  i64 i = 0;
  for (; i + width<R> <= count; i += width<R>) {
    planar<R> z = load_interleaved<R>(a + i);
    z.im *= in;
    z = z * load_interleaved<R>(b + i);
    z.im *= out;
    store_interleaved(to + i, z);
  }
  for (; i < count; i++) {
    const complex<R> z = complex<R>(a[i].re, in * a[i].im) * b[i];
    to[i] = {z.re, out * z.im};
  }
}

template void multiply(const cfloat*, const cfloat*, cfloat*, i64, bool, bool);
template void multiply(const cdouble*, const cdouble*, cdouble*, i64, bool, bool);

}  // namespace qvx::fft
