// Bluestein's algorithm: with n k = (n^2 + k^2 - (k - n)^2) / 2 a transform is a convolution
// between two products with the chirp w^(k^2 / 2), as in the engine, whose tables and work memory
// end at 2 GB. Here a descriptor does the transforms of the convolution, which may be of any
// length.
#include <algorithm>
#include <bit>
#include <new>

#include "common/memory.h"
#include "common/roots.h"
#include "dft/compute/node.h"
#include "dft/compute/shares.h"
#include "dft/methods/methods.h"
#include "fft_engine/convolution.h"

namespace qvx::dft {
namespace {

template <class R>
struct chirp_data {
  i64 length = 0;
  i64 size = 0;                          // of the convolution, a power of two
  dft_descriptor* transforms = nullptr;  // of this size, in place
  lasting<complex<R>> chirp, spectrum;

  ~chirp_data() {
    if (transforms) transforms->free(transforms);
  }

  std::int32_t init(const dft_descriptor* d) {
    length = d->length;
    chirp = lasting<complex<R>>(length);
    if (!chirp) return no_memory;
    size = i64(std::bit_ceil(std::uint64_t(2 * length)));
    if (const auto status = create_1d(&transforms, precision_of<R>, complex_domain, size))
      return status;
    if (const auto status = commit_within(d, transforms)) return status;
    spectrum = lasting<complex<R>>(size);
    if (!spectrum) return no_memory;
    std::fill_n(spectrum.get(), size, complex<R>(0));
    const roots_of_unity root(2 * length);
    for (i64 k = 0, square = 0; k < length; k++) {  // k^2 modulo 2 n
      chirp[k] = complex<R>(root(square));
      spectrum[k] = spectrum[k ? size - k : 0] = conj(chirp[k]) * (1 / R(size));
      square += 2 * k + 1;
      if (square >= 2 * length) square -= 2 * length;
    }
    return transforms->compute_forward(transforms, spectrum.get(), nullptr, nullptr, nullptr);
  }
};

template <class R, bool Forward>
std::int32_t chirp_line_routine(void* source, void* destination, dft_descriptor* d, void*) {
  const auto& data = *static_cast<const chirp_data<R>*>(d->method_data);
  const auto* const x = static_cast<const complex<R>*>(source);
  auto* const y = static_cast<complex<R>*>(destination);
  const buffer<complex<R>> work(data.size);
  if (!work) return no_memory;
  complex<R>* const z = work.get();
  const auto transform = [&](dft_compute_routine* run) {
    return run(data.transforms, z, nullptr, nullptr, nullptr);
  };

  // Backward transforms are the conjugates of forward transforms of conjugates.
  auto status = in_shares(d, data.length, [&](i64 first, i64 count) {
    fft::multiply(x + first, &data.chirp[first], z + first, count, !Forward);
    return std::int32_t(success);
  });
  std::fill(z + data.length, z + data.size, complex<R>(0));
  if (!status) status = transform(data.transforms->compute_forward);
  if (!status)
    status = in_shares(d, data.size, [&](i64 first, i64 count) {
      fft::multiply(z + first, &data.spectrum[first], z + first, count);
      return std::int32_t(success);
    });
  if (!status) status = transform(data.transforms->compute_backward);
  if (status) return status;
  const R scale = d->*fields<R>::scale[Forward];
  return in_shares(d, data.length, [&](i64 first, i64 count) {
    fft::multiply(z + first, &data.chirp[first], y + first, count, false, !Forward);
    if (scale != 1)
      for (i64 i = first; i < first + count; i++) y[i] *= scale;
    return std::int32_t(success);
  });
}

template <class R, bool Forward>
std::int32_t compute(dft_descriptor* d, void* a1, void* a2, void*, void*) {
  auto* const x = static_cast<complex<R>*>(a1) + d->input_offset;
  auto* const y = is_in_place(d) ? x : static_cast<complex<R>*>(a2) + d->output_offset;
  return chirp_line_routine<R, Forward>(x, y, d, nullptr);
}

}  // namespace

template <class R>
std::int32_t commit_chirp_line(const dft_method* method, dft_descriptor* d) {
  if (!is_single_line(d) || is_split(d) || d->ordering != ordered ||
      std::has_single_bit(std::uint64_t(d->length)))
    return not_applicable;
  void* const memory = qvx_serv_malloc(sizeof(chirp_data<R>), 64);
  if (!memory) return no_memory;
  auto* const data = new (memory) chirp_data<R>;
  take_charge(method, d, data, &compute<R, true>, &compute<R, false>);
  // The line may be a side of a longer one.
  d->*fields<R>::complex_line[1] = &chirp_line_routine<R, true>;
  d->*fields<R>::complex_line[0] = &chirp_line_routine<R, false>;
  return data->init(d);
}

template <class R>
std::int32_t release_chirp_line(const dft_method* method, dft_descriptor* d) {
  if (d->method != method) return other_method;
  if (auto* const data = static_cast<chirp_data<R>*>(d->method_data)) {
    data->~chirp_data();
    qvx_serv_free(data);
  }
  release_compute(d);
  return success;
}

#define INSTANTIATE(R)                                                            \
  template std::int32_t commit_chirp_line<R>(const dft_method*, dft_descriptor*); \
  template std::int32_t release_chirp_line<R>(const dft_method*, dft_descriptor*);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace qvx::dft
