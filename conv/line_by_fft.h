// Convolutions of two long lines by way of transforms.
#pragma once

#include "common/memory.h"
#include "conv/convolution.h"
#include "conv/line_plans.h"
#include "fft_engine/convolution.h"

namespace qvx::conv {

// Transforms of one length, and the product of their spectra.
template <class W>
class line_transform {
 public:
  line_transform(i64 length, line_plans& plans)
      : length_(length),
        spec_(plans.of<real_of<W>>().get(is_complex<W> ? fft_kind::complex : fft_kind::real,
                                         length)) {
    if (spec_) work_ = lasting<char>(fft_dft_spec_line_size(*spec_));
  }

  explicit operator bool() const { return bool(work_); }

  void forward(W* x) const { run(x, true, 1); }
  // Also divides by the length.
  void backward(W* x) const { run(x, false, 1 / real_of<W>(length_)); }

  // The length is even, so a real spectrum begins with two reals.
  void multiply(const W* x, W* y) const {
    if constexpr (is_complex<W>) {
      fft::multiply(x, y, y, length_);
    } else {
      y[0] *= x[0], y[1] *= x[1];
      auto* const pairs = reinterpret_cast<complex<W>*>(y + 2);
      fft::multiply(reinterpret_cast<const complex<W>*>(x + 2), pairs, pairs, length_ / 2 - 1);
    }
  }

 private:
  void run(W* x, bool forward, real_of<W> scale) const {
    if constexpr (is_complex<W>) {
      fft_dft_row(*spec_, x, x, forward, scale, work_.get());
    } else {
      const fft_reals<W> row = {x, 1, 0};
      (forward ? fft_dft_fwd_r<W> : fft_dft_bwd_r<W>)(*spec_, row, row, 1, fft_layout::perm, scale,
                                                      work_.get());
    }
  }

  i64 length_;
  const fft_dft_spec<real_of<W>>* spec_;
  lasting<char> work_;
};

// to[i] = x(first + i), with zeros where x has no element.
template <class T, class W>
void load_part(const array<const T>& x, i64 first, i64 count, W* to) {
  const i64 begin = std::clamp<i64>(-first, 0, count);
  const i64 end = std::clamp<i64>(x.length[0] - first, begin, count);
  std::fill(to, to + begin, W(0));
  copy_line(end - begin, x.first + (first + begin) * x.stride[0], x.stride[0], to + begin, 1);
  std::fill(to + end, to + count, W(0));
}

// Where the longer operand is much longer, its parts overlap by all but one elements of the shorter
// one: so many results of each are spoilt by the cycle.
template <class T, class W>
i32 line_by_fft(const convolution<T>& c, line_plans& plans) {
  const bool swapped = c.x.length[0] > c.y.length[0];
  const array<const T>&x = swapped ? c.y : c.x, &y = swapped ? c.x : c.y;
  const i64 start = c.start[0], step = c.step[0], last = c.last(0), overlap = x.length[0] - 1;
  const i64 wanted = last - start + 1, parts = wanted / (6 * x.length[0]);
  const bool whole = parts < 2;
  const i64 length = fft::fast_length(whole ? c.cycle(0) : (wanted + parts - 1) / parts + overlap);

  // Once there is memory nothing can fail, and z may be written.
  const lasting<W> filter(length), part(length);
  if (!filter || !part) return no_memory;
  const line_transform<W> transform(length, plans);
  if (!transform) return transform_failed;
  load_part(x, 0, length, filter.get());
  transform.forward(filter.get());
  for (i64 m = 0, results; m < c.z.length[0]; m += results) {
    const i64 k = start + m * step, first = whole ? 0 : k - overlap;
    load_part(y, first, length, part.get());
    transform.forward(part.get());
    transform.multiply(filter.get(), part.get());
    transform.backward(part.get());
    results = std::min(c.z.length[0] - m, (first + length - 1 - k) / step + 1);
    copy_line(results, part.get() + k - first, step, c.z.first + m * c.z.stride[0], c.z.stride[0]);
  }
  return success;
}

}  // namespace qvx::conv
