// Transforms as the core runs them, and what they should give: direct sums in wider precision over
// the same settings.
#pragma once

#include <numbers>

#include "core/dft.h"
#include "support.h"

namespace qvx::test {

using integers = std::vector<i64>;

// The settings of a transform. Dimensions are listed fastest first; stride lists begin with the
// offset, and an empty one leaves the descriptor's own.
struct transform_settings {
  integers lengths;
  integers in = {}, out = {};
  i64 count = 1, in_distance = 0, out_distance = 0;
  std::int32_t placement = dft::out_of_place;
  std::int32_t complex_storage = dft::interleaved;
  std::int32_t spectrum = dft::half_spectrum;  // of real data
  std::int32_t format = dft::ccs;
  double forward_scale = 1, backward_scale = 1;
};

inline std::ostream& operator<<(std::ostream& to, const transform_settings& s) {
  for (const auto& [name, list] :
       {std::pair("lengths", &s.lengths), {" in", &s.in}, {" out", &s.out}}) {
    to << name;
    for (const auto value : *list) to << ' ' << value;
  }
  return to << " count " << s.count << " distances " << s.in_distance << ' ' << s.out_distance
            << " placement " << s.placement << " storage " << s.complex_storage << ' ' << s.spectrum
            << " format " << s.format;
}

// A descriptor with these settings, released at the end of its scope.
class transform {
 public:
  transform(std::int32_t precision, std::int32_t domain, const transform_settings& s) {
    EXPECT_EQ(core::create_transform(&d_, precision, domain, std::int32_t(s.lengths.size()),
                                     s.lengths.data()),
              0);
    change(s);
  }
  transform(const transform&) = delete;
  ~transform() { d_->free(d_); }

  void change(const transform_settings& s) {
    const auto& table = *d_->method_table;
    if (!s.in.empty()) table.set_input_strides(d_, s.in.data());
    if (!s.out.empty()) table.set_output_strides(d_, s.out.data());
    table.set_number_of_transforms(d_, s.count);
    table.set_input_distance(d_, s.in_distance);
    table.set_output_distance(d_, s.out_distance);
    table.set_scale(d_, s.forward_scale, dft::forward_scale);
    table.set_scale(d_, s.backward_scale, dft::backward_scale);
    d_->placement = s.placement;
    d_->complex_storage = s.complex_storage;
    d_->conjugate_even_storage = s.spectrum;
    d_->packed_format = s.format;
  }

  std::int32_t commit() { return d_->method_table->commit(d_); }
  std::int32_t compute(bool forward, void* a1, void* a2 = nullptr, void* a3 = nullptr,
                       void* a4 = nullptr) {
    return (forward ? d_->compute_forward : d_->compute_backward)(d_, a1, a2, a3, a4);
  }
  dft_descriptor* operator->() const { return d_; }
  dft_descriptor* get() const { return d_; }

 private:
  dft_descriptor* d_ = nullptr;
};

template <class R>
constexpr std::int32_t precision_of = sizeof(R) == 8 ? dft::double_precision
                                                     : dft::single_precision;

// Where each point of an array lies: strides begin with the offset.
struct places {
  integers lengths, strides;
  i64 distance = 0;

  places(const integers& n, const integers& given, i64 step)
      : lengths(n), strides(given), distance(step) {
    if (!strides.empty()) return;
    strides = {0, 1};
    for (std::size_t k = 1; k < n.size(); k++) strides.push_back(strides[k] * n[k - 1]);
  }

  i64 points() const {
    i64 product = 1;
    for (const auto n : lengths) product *= n;
    return product;
  }
  // Point i of transform t, the first dimension fastest.
  i64 operator()(i64 t, i64 i) const {
    i64 place = strides[0] + t * distance;
    for (std::size_t k = 0; k < lengths.size(); i /= lengths[k++])
      place += i % lengths[k] * strides[k + 1];
    return place;
  }
  i64 size(i64 count) const {
    i64 last = 0;
    for (i64 t = 0; t < count; t++)
      for (i64 i = 0; i < points(); i++) last = std::max(last, (*this)(t, i));
    return last + 1;
  }
};

using wide_complex = std::complex<long double>;

// The transform of a dense array, by sums along each dimension.
inline void transform_directly(std::vector<wide_complex>& x, const integers& lengths, bool forward,
                               long double scale) {
  i64 step = 1;
  for (const auto n : lengths) {
    std::vector<wide_complex> root(static_cast<std::size_t>(n)), line = root;
    const long double turn =
        (forward ? -2 : 2) * std::numbers::pi_v<long double> / (long double)(n);
    for (i64 k = 0; k < n; k++) root[std::size_t(k)] = std::polar(1.0L, turn * (long double)(k));
    for (i64 first = 0; first < i64(x.size()); first++) {
      if (first / step % n) continue;
      for (i64 k = 0; k < n; k++) {
        wide_complex sum = 0;
        for (i64 j = 0; j < n; j++)
          sum += x[std::size_t(first + j * step)] * root[std::size_t(j * k % n)];
        line[std::size_t(k)] = sum;
      }
      for (i64 k = 0; k < n; k++) x[std::size_t(first + k * step)] = line[std::size_t(k)];
    }
    step *= n;
  }
  for (auto& value : x) value *= scale;
}

// Every element must be close to what is expected, on the scale of the whole array.
template <class R>
void expect_close(guarded<R>& array, const std::vector<R>& expected, double length) {
  long double error = 0, norm = 0;
  i64 worst = -1;
  for (i64 i = 0; i < array.size(); i++) {
    const long double wanted = expected[std::size_t(i)], off = std::fabs(array[i] - wanted);
    norm = std::max(norm, std::fabs(wanted));
    if (error < off || std::isnan(off)) error = off, worst = i;
  }
  EXPECT_LE(error, norm * std::numeric_limits<R>::epsilon() * (2 + std::log2(length)))
      << "element " << worst << " is " << array[std::max<i64>(worst, 0)] << ", not "
      << expected[std::size_t(std::max<i64>(worst, 0))];
}

}  // namespace qvx::test
