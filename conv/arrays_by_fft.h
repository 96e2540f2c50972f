// Convolutions of two and more dimensions by way of the core's transforms.
#pragma once

#include "common/clear.h"
#include "common/memory.h"
#include "conv/convolution.h"
#include "fft_engine/convolution.h"
#include "qvx/conv_core.h"
#include "qvx/dfti.h"

namespace qvx::conv {

// Calls body(begin, end) for shares of 0 ... count - 1 on the core's threads.
template <class Body>
void in_shares(i64 count, const Body& body) {
  struct record {
    i64 count;
    const Body& body;
  } all = {count, body};
  qvx_conv_do_parallel(
      [](i32 share, i32 shares, void* r) {
        const auto& [count, body] = *static_cast<record*>(r);
        const i64 begin = share * count / shares, end = (share + 1) * count / shares;
        if (begin < end) body(begin, end);
      },
      &all);
}

// Transforms of dense arrays. Real data have their spectrum in an array of their own, of as many
// complex values; where it lies there is the core's affair.
template <class W>
class array_transform {
 public:
  using value = complex<real_of<W>>;

  explicit array_transform(const shape& s) {
    i64 slowest_first[most_dimensions];
    std::reverse_copy(s.length, s.length + s.rank, slowest_first);
    constexpr auto create = sizeof(real_of<W>) == 8 ? &qvx_dft_dfticreatedescriptor_d_md
                                                    : &qvx_dft_dfticreatedescriptor_s_md;
    fine_ = is_fine(create(&descriptor_, is_complex<W> ? dft::complex_domain : dft::real_domain,
                           s.rank, slowest_first));
    if (!is_complex<W>) {
      set(dft::placement, dft::out_of_place);
      set(dft::packed_format, dft::ccs_alias);
      set(dft::conjugate_even_storage, dft::half_spectrum);
    }
    set(dft::backward_scale, 1 / double(size(s.rank, s.length)));
    fine_ = fine_ && is_fine(qvx_dft_dfticommitdescriptor(descriptor_));
  }
  array_transform(const array_transform&) = delete;
  ~array_transform() { release(); }

  void forward(W* x, value* spectrum) {
    fine_ = fine_ && is_fine(qvx_dft_dfticomputeforward(descriptor_, x, other(x, spectrum)));
  }
  // Also divides by the number of points.
  void backward(value* spectrum, W* x) {
    fine_ =
        fine_ && is_fine(qvx_dft_dfticomputebackward(descriptor_, spectrum, other(spectrum, x)));
  }

  // Whether all went well, up to the end.
  bool release() {
    if (descriptor_) fine_ &= is_fine(qvx_dft_dftifreedescriptor(&descriptor_));
    descriptor_ = nullptr;
    return fine_;
  }

 private:
  static bool is_fine(i64 status) { return qvx_dft_dftierrorclass(status, dft::success) != 0; }

  // Complex data are transformed in place.
  static void* other(void* input, void* output) { return input == output ? nullptr : output; }

  template <class V>
  void set(dft::parameter parameter, V v) {
    fine_ = fine_ && is_fine(qvx_dft_dftisetvalue(descriptor_, parameter, v));
  }

  dft_descriptor* descriptor_ = nullptr;
  bool fine_;
};

// Copies x to the corner of a cleared array.
template <class T, class W>
void load_corner(const array<const T>& x, const array<W>& to) {
  const int last = x.rank - 1;
  in_shares(to.length[last], [&](i64 begin, i64 end) {
    const array<W> share = to.part(begin, end);
    clear(share.first, share.size());
    if (begin < x.length[last]) copy(x.part(begin, std::min(end, x.length[last])), share);
  });
}

template <class T, class W>
i32 arrays_by_fft(const convolution<T>& c) {
  using value = typename array_transform<W>::value;
  shape cycle = c.x;
  for (int d = 0; d < cycle.rank; d++) cycle.length[d] = fft::fast_length(c.cycle(d), 1);
  cycle = dense(cycle);
  const i64 points = size(cycle.rank, cycle.length);

  const lasting<value> x(points), y(points);
  lasting<W> reals;
  if constexpr (!is_complex<W>) reals = lasting<W>(points);
  if (!x || !y || !(is_complex<W> || reals)) return no_memory;
  const auto values_of = [&](const lasting<value>& spectrum) {
    if constexpr (is_complex<W>)
      return array<W>(cycle, spectrum.get());
    else
      return array<W>(cycle, reals.get());
  };

  array_transform<W> transform(cycle);
  const auto load_and_transform = [&](const array<const T>& from, const lasting<value>& spectrum) {
    if constexpr (!is_complex<W>)
      in_shares(points, [&](i64 begin, i64 end) { clear(spectrum.get() + begin, end - begin); });
    load_corner(from, values_of(spectrum));
    transform.forward(values_of(spectrum).first, spectrum.get());
  };
  load_and_transform(c.x, x);
  load_and_transform(c.y, y);
  in_shares(points, [&](i64 begin, i64 end) {
    fft::multiply(x.get() + begin, y.get() + begin, y.get() + begin, end - begin);
  });
  const array<W> result = values_of(y);
  transform.backward(y.get(), result.first);
  if (!transform.release()) return transform_failed;

  array<W> window = result;
  for (int d = 0; d < cycle.rank; d++) {
    window.first += c.start[d] * cycle.stride[d];
    window.length[d] = c.z.length[d];
    window.stride[d] = c.step[d] * cycle.stride[d];
  }
  in_shares(c.z.length[cycle.rank - 1],
            [&](i64 begin, i64 end) { copy(window.part(begin, end), c.z.part(begin, end)); });
  return success;
}

}  // namespace qvx::conv
