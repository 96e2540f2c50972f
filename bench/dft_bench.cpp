// Transforms through descriptors: 5 n log2(n) operations for n complex points, half of it for real
// ones.
#include <cmath>
#include <functional>
#include <numeric>

#include "core/dft.h"
#include "support.h"

namespace qvx::bench {
namespace {

// One benchmark's geometry, from which transform() derives strides and distances. The
// registrations below fill it by position, so a new field belongs at the end or those lists shift.
struct layout {
  std::string name;
  std::vector<i64> lengths;
  i64 count = 1;
  i64 stride = 1;  // of the first dimension
  // Side by side, element i of all transforms comes before element i + 1 of any: the stride
  // becomes `count`, the distance 1, and `stride` is ignored.
  bool interleaved = false;
  std::int32_t spectrum = dft::half_spectrum;  // of real data
  std::int32_t threads = 1;
  i64 row = 0;  // complex values from row to row, if not as many as there are
  bool from_memory = false;
};

template <class R>
void transform(benchmark::State& state, const layout& l, bool real, bool forward, bool in_place) {
  dft_descriptor* d;
  const auto rank = std::int32_t(l.lengths.size());
  core::create_transform(&d, sizeof(R) == 8 ? dft::double_precision : dft::single_precision,
                         real ? dft::real_domain : dft::complex_domain, rank, l.lengths.data());
  const auto& table = *d->method_table;
  // Each list starts with 0, goes on with one stride per dimension, and ends with the extent of a
  // whole transform, which serves as the distance to the next one. Reals are counted in real
  // values, complexes in complex ones.
  std::vector<i64> reals = {0, l.interleaved ? l.count : l.stride}, complexes = reals;
  for (int k = 0; k < rank; k++) {
    // In place, a row of n reals must leave room for its n / 2 + 1 complex results, hence the
    // padding to twice that number: 8 reals take 10 places, 105 take 106. A 16 x 16 plane gets
    // reals {0, 1, 18, 288} and complexes {0, 1, 9, 144}, so both sides cover the same memory.
    reals.push_back(reals.back() * (real && in_place && k == 0 ? l.lengths[0] / 2 * 2 + 2
                                                               : l.lengths[std::size_t(k)]));
    complexes.push_back(complexes.back() *
                        (real && k == 0 ? l.lengths[0] / 2 + 1 : l.lengths[std::size_t(k)]));
    // Replacing the last element right after the first dimension lets the later dimensions
    // multiply from the padded row. With a single dimension it changes the distance between
    // transforms instead.
    if (k == 0 && l.row) complexes.back() = l.row, reals.back() = 2 * l.row;
  }
  // Forward goes from reals to complexes and backward the other way; complex transforms use
  // `complexes` on both sides.
  const bool first_is_real = real && forward;
  const auto& in = first_is_real ? reals : complexes;
  const auto& out = real && !forward ? reals : complexes;
  d->placement = in_place ? dft::in_place : dft::out_of_place;
  d->conjugate_even_storage = l.spectrum;
  table.set_input_strides(d, in.data());
  table.set_output_strides(d, out.data());
  table.set_number_of_transforms(d, l.count);
  table.set_input_distance(d, l.interleaved ? 1 : in.back());
  table.set_output_distance(d, l.interleaved ? 1 : out.back());
  // The higher limit applies to the commit alone. It returns to 1 before the status is examined,
  // so a failure does not leave it raised for later benchmarks.
  core::threads().most = l.threads;
  const auto status = table.commit(d);
  core::threads().most = 1;
  if (status) throw std::runtime_error("not committed");

  // In place, the values soon overflow, which takes no time.
  const i64 size = std::max(2 * complexes.back(), reals.back()) * l.count;
  operand<R> x(size, l.from_memory), y(size, l.from_memory);
  // Starting from 1.0 keeps the product in floating point.
  const double points =
      std::accumulate(l.lengths.begin(), l.lengths.end(), 1.0, std::multiplies<>());
  const auto call = [&] {
    (forward ? d->compute_forward : d->compute_backward)(d, x.next(), y.next(), nullptr, nullptr);
  };
  call();  // the first one may wait for its work memory
  // 1024 complex points count as 5 * 1024 * 10 = 51,200 operations, and as many reals as 25,600.
  run_flops<R>(state, (real ? 2.5 : 5) * points * std::log2(points) * double(l.count), call);
  d->free(d);
}

// A commit, in units of the transform that it prepares.
template <class R>
void commit(benchmark::State& state, i64 n, bool real) {
  dft_descriptor* d;
  core::create_transform(&d, sizeof(R) == 8 ? dft::double_precision : dft::single_precision,
                         real ? dft::real_domain : dft::complex_domain, 1, &n);
  d->conjugate_even_storage = dft::half_spectrum;
  // Room for n complex values, which also covers the n / 2 + 1 of a half spectrum. They start as
  // zeros, whose transform is zero again, so repetition cannot make them grow.
  std::vector<R> x(std::size_t(2 * n + 2));
  // The shortest time of each kind is kept, so that an interrupted iteration does not distort the
  // ratio. The commit comes first in every iteration because the transform depends on it.
  double once = 1, transformed = 1;
  for (auto _ : state) {
    once = std::min(once, seconds([&] { d->method_table->commit(d); }));
    transformed = std::min(
        transformed, seconds([&] { d->compute_forward(d, x.data(), nullptr, nullptr, nullptr); }));
  }
  // A commit of 2 ms beside a transform of 0.5 ms gives 4.
  state.counters["transforms"] = once / transformed;
  d->free(d);
}

template <class R>
void add(const layout& l, bool real, bool forward, bool in_place) {
  const std::string name = l.name + (real ? "/real" : "/complex") + (in_place ? "/in" : "/out") +
                           (forward ? "" : "/back") + (sizeof(R) == 8 ? "/double" : "/single");
  benchmark::RegisterBenchmark(name.c_str(), transform<R>, l, real, forward, in_place);
}

// In place, strided reals and their half spectra would need other strides.
bool fits_in_place(const layout& l, bool real) {
  // transform() gives both sides the same first stride, but it counts reals on one side and
  // complex values on the other. Only with stride 1 do the two layouts coincide in memory.
  return !real || (!l.interleaved && l.stride == 1);
}

// Complex transforms do the same work in both directions. Only data from memory are measured in
// both.
void add(const layout& l) {
  for (const bool real : {false, true})
    for (const bool in_place : {true, false})
      for (const bool forward : {true, false}) {
        // An ordinary contiguous layout yields six variants per precision: two complex ones,
        // forward only, and four real ones. From memory there are eight, and a strided or
        // interleaved one loses the two real ones in place.
        if ((!forward && !real && !l.from_memory) || (in_place && !fits_in_place(l, real)))
          continue;
        add<double>(l, real, forward, in_place);
        add<float>(l, real, forward, in_place);
      }
}

// Lines, planes and boxes, in rows, strided or side by side.
template <class R>
void add_random(bool real) {
  constexpr i64 most = 20000;  // points
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    layout l;
    const int rank = random.one_of({1, 1, 2, 3});
    i64 points = 1;
    std::string shape;
    for (int k = 0; k < rank; k++) {
      // The limit is the root of `most`: 20000 for a line, 141 for the sides of a plane, 27 for
      // those of a box. The product thus stays within 20000, and most / points below is at least
      // 1.
      l.lengths.push_back(random.size(2, i64(std::pow(most, 1.0 / rank))));
      points *= l.lengths.back();
      shape += (k ? "x" : "") + std::to_string(l.lengths.back());
    }
    l.count = random.size(1, most / points);
    l.interleaved = random.one_of({false, false, false, true});
    if (!l.interleaved) l.stride = random.one_of<i64>({1, 1, 3});
    l.from_memory = random.one_of({false, true});

    const i64 n = l.lengths[0], step = l.interleaved ? l.count : l.stride;
    // `tight` is the row in complex values without padding: 100 reals with stride 3 need 3 * 51 =
    // 153.
    const i64 tight = step * (real ? n / 2 + 1 : n), row = random.leading<complex<R>>(tight);
    const i64 rows = points / n * (l.interleaved ? 1 : l.count);
    // Padding is taken only while all rows together stay below 2^20 complex values; otherwise
    // `row` remains 0, which means tight.
    if (row != tight && rows * row < 1 << 20) l.row = row;
    l.name = "random/" + shape + " x " + std::to_string(l.count) +
             (l.interleaved  ? " side by side"
              : l.stride > 1 ? " strided"
                             : "") +
             (l.row ? "/row " + std::to_string(l.row) : "") + (l.from_memory ? "/memory" : "");
    const bool forward = random.one_of({false, true}), in_place = random.one_of({false, true});
    // A layout that cannot work in place is measured out of place instead of being dropped.
    add<R>(l, real, forward, in_place && fits_in_place(l, real));
  }
}

const bool registered = [] {
  for (const i64 n : {8, 48, 64, 100, 105, 128, 240, 256, 1024})
    add({"line " + std::to_string(n), {n}});
  add({"1024 lines 512", {512}, 1024});
  // By position: one transform with a stride of 7.
  add({"strided 32", {32}, 1, 7});
  add({"strided 32 packed", {32}, 1, 7, false, dft::packed});
  add({"strided 1024", {1024}, 1, 7});
  add({"line 2^21", {1 << 21}});
  add({"line 2^21 on 4 threads", {1 << 21}, 1, 1, false, dft::half_spectrum, 4});
  add({"interleaved 16 x 256", {256}, 16, 1, true});
  add({"interleaved 32 x 75", {75}, 32, 1, true});
  add({"interleaved 256 x 16", {16}, 256, 1, true});
  add({"plane 16x16", {16, 16}});
  add({"plane 64x64", {64, 64}});
  add({"plane 512x512", {512, 512}});
  add({"plane 360x480", {360, 480}});
  add({"box 16x16x16", {16, 16, 16}});
  add({"box 64x64x64", {64, 64, 64}});
  // Named fields must follow the order of their declaration in `layout`.
  add({.name = "plane 1000x1000", .lengths = {1000, 1000}, .from_memory = true});
  add({.name = "plane 1920x1080", .lengths = {1920, 1080}, .from_memory = true});
  add({.name = "plane 2048x2048", .lengths = {2048, 2048}, .from_memory = true});
  add({.name = "box 128x128x128", .lengths = {128, 128, 128}, .from_memory = true});
  add({.name = "box 160x160x160", .lengths = {160, 160, 160}, .from_memory = true});
  for (const bool real : {false, true}) {
    add_random<double>(real);
    add_random<float>(real);
  }
  // 1009 is prime, so this length cannot be split into smaller factors.
  for (const i64 n : {64, 360, 1009, 4096, 1 << 16, 1 << 20})
    for (const bool real : {false, true}) {
      const std::string name = "commit " + std::to_string(n) + (real ? "/real" : "/complex");
      benchmark::RegisterBenchmark((name + "/double").c_str(), commit<double>, n, real);
      benchmark::RegisterBenchmark((name + "/single").c_str(), commit<float>, n, real);
    }
  return true;
}();

}  // namespace
}  // namespace qvx::bench
