#include "fft_engine/fft.h"

#include <algorithm>
#include <new>

#include "dft/kernels/roots.h"
#include "fft_engine/spec.h"

namespace qvx {

namespace {

template <class R>
complex<R> get(const planar<R>& z, int lane) {
  return {z.re[lane], z.im[lane]};
}

template <class R>
planar<R> broadcast(complex<R> z) {
  return {vector<R>{} + z.re, vector<R>{} + z.im};
}

template <class R>
fft_status init_chirp(fft_dft_spec<R>& spec) {
  const std::int64_t n = spec.served;
  std::int64_t m = 1;
  while (m < 2 * n - 1) m *= 2;
  spec.chirp = fft_table<complex<R>>(n);
  spec.chirp_transformed = fft_table<complex<R>>(m);
  fft_table<planar<R>> work(2 * m);
  if (!spec.chirp || !spec.chirp_transformed || !work || !spec.columns.init(m))
    return fft_status::no_memory;
  // exp(-pi i k^2 / n)
  for (std::int64_t k = 0, square = 0; k < n; square = (square + 2 * k + 1) % (2 * n), k++)
    spec.chirp[k] = complex<R>(root(square, 2 * n));
  std::fill_n(work.get(), m, planar<R>{});
  for (std::int64_t k = 0; k < n; k++)
    work[k] = work[k ? m - k : 0] = broadcast(conj(spec.chirp[k]) * (1 / R(m)));
  const planar<R>* transformed = spec.columns.run(work.get(), work.get() + m, 1);
  for (std::int64_t k = 0; k < m; k++) spec.chirp_transformed[k] = get(transformed[k], 0);
  return fft_status::done;
}

template <class R>
fft_status init(fft_dft_spec<R>& spec) {
  const bool halved = spec.kind == fft_kind::real && spec.length % 2 == 0;
  spec.served = halved ? spec.length / 2 : spec.length;
  if (halved) {
    spec.real_twiddles = fft_table<complex<R>>(spec.served / 2 + 1);
    if (!spec.real_twiddles) return fft_status::no_memory;
    for (std::int64_t k = 0; k <= spec.served / 2; k++)
      spec.real_twiddles[k] = complex<R>(root(k, spec.length));
  }
  if (!fft_columns<R>::serves(spec.served)) return init_chirp(spec);
  return spec.columns.init(spec.served) ? fft_status::done : fft_status::no_memory;
}

template <class R>
planar<R>* transform(const fft_dft_spec<R>& spec, planar<R>* data, planar<R>* spare) {
  if (!spec.chirp) return spec.columns.run(data, spare, 1);
  const std::int64_t n = spec.served, m = spec.columns.length();
  for (std::int64_t k = 0; k < n; k++) data[k] = data[k] * broadcast(spec.chirp[k]);
  std::fill(data + n, data + m, planar<R>{});
  planar<R>* product = spec.columns.run(data, spare, 1);
  for (std::int64_t k = 0; k < m; k++) {
    const planar<R> z = product[k] * broadcast(spec.chirp_transformed[k]);
    product[k] = {z.im, z.re};  // exchanged parts turn the direction around
  }
  planar<R>* result = spec.columns.run(product, product == data ? spare : data, 1);
  for (std::int64_t k = 0; k < n; k++)
    result[k] = planar<R>{result[k].im, result[k].re} * broadcast(spec.chirp[k]);
  return result;
}

template <class R>
planar<R>* aligned(void* work) {
  return reinterpret_cast<planar<R>*>((reinterpret_cast<std::uintptr_t>(work) + 63) / 64 * 64);
}

}  // namespace

template <class R>
fft_status fft_dft_spec_init(fft_dft_spec<R>** spec, fft_kind kind, std::int64_t length) {
  if (length < 1 || length > std::int64_t(1) << (sizeof(R) == 8 ? 26 : 27))
    return fft_status::unsupported;
  void* memory = qvx_dft_wvrMalloc(sizeof(fft_dft_spec<R>));
  if (!memory) return fft_status::no_memory;
  auto* made = new (memory) fft_dft_spec<R>{};
  made->kind = kind;
  made->length = length;
  const fft_status status = init(*made);
  if (status == fft_status::done)
    *spec = made;
  else
    fft_dft_spec_free(made);
  return status;
}

template <class R>
void fft_dft_spec_free(fft_dft_spec<R>* spec) {
  if (!spec) return;
  spec->~fft_dft_spec();
  qvx_dft_wvrFree(spec);
}

template <class R>
std::int64_t fft_dft_spec_buffer_size(const fft_dft_spec<R>& spec) {
  const std::int64_t odd_real = spec.kind == fft_kind::real && spec.length % 2 ? spec.length : 0;
  return 2 * spec.columns.length() * std::int64_t(sizeof(planar<R>)) + 64 +
         2 * odd_real * std::int64_t(sizeof(R));
}

template <class R>
void fft_dft_fwd(const fft_dft_spec<R>& spec, fft_lines<const std::type_identity_t<R>> source,
                 fft_lines<std::type_identity_t<R>> destination, std::int64_t count,
                 std::type_identity_t<R> scale, void* work) {
  planar<R>* data = aligned<R>(work);
  for (std::int64_t t = 0; t < count; t += lanes<R>) {
    const int columns = int(std::min<std::int64_t>(lanes<R>, count - t));
    for (std::int64_t n = 0; n < spec.served; n++) {
      data[n] = planar<R>{};
      for (int c = 0; c < columns; c++) {
        const std::int64_t at = n * source.stride + (t + c) * source.distance;
        data[n].re[c] = source.re[at];
        data[n].im[c] = source.im[at];
      }
    }
    const planar<R>* result = transform(spec, data, data + spec.columns.length());
    for (std::int64_t n = 0; n < spec.served; n++)
      for (int c = 0; c < columns; c++) {
        const std::int64_t at = n * destination.stride + (t + c) * destination.distance;
        destination.re[at] = result[n].re[c] * scale;
        destination.im[at] = result[n].im[c] * scale;
      }
  }
}

template <class R>
void fft_dft_bwd(const fft_dft_spec<R>& spec, fft_lines<const std::type_identity_t<R>> source,
                 fft_lines<std::type_identity_t<R>> destination, std::int64_t count,
                 std::type_identity_t<R> scale, void* work) {
  // Exchanged real and imaginary parts turn the direction around.
  std::swap(source.re, source.im);
  std::swap(destination.re, destination.im);
  fft_dft_fwd(spec, source, destination, count, scale, work);
}

#define INSTANTIATE(R)                                                                \
  template fft_status fft_dft_spec_init(fft_dft_spec<R>**, fft_kind, std::int64_t);   \
  template void fft_dft_spec_free(fft_dft_spec<R>*);                                  \
  template std::int64_t fft_dft_spec_buffer_size(const fft_dft_spec<R>&);             \
  template void fft_dft_fwd(const fft_dft_spec<R>&, fft_lines<const R>, fft_lines<R>, \
                            std::int64_t, R, void*);                                  \
  template void fft_dft_bwd(const fft_dft_spec<R>&, fft_lines<const R>, fft_lines<R>, \
                            std::int64_t, R, void*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx
