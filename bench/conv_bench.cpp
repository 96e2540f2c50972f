// Filters over lines, planes and boxes: each product counts as two operations, a complex one as
// eight.
#include "qvx/conv.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
using i32 = std::int32_t;
using lengths = std::vector<i32>;

// Of the full result those elements are wanted that lie `step` apart from `first` on. If nothing
// else is said, they go up to its end.
struct dimension {
  // The full result has x + y - 1 elements, the last at x + y - 2. For x = 100, y = 3 and step 2,
  // z = 101 / 2 + 1 = 51, for the elements 0, 2, ..., 100. The default of z reads `step` and
  // `first`, so it must be declared after them.
  i32 x, y, step = 1, first = 0, z = (x + y - 2 - first) / step + 1;

  double products() const {
    double count = 0;
    for (i32 m = 0, k = first; m < z; m++, k += step)
      count += std::min(x - 1, k) - std::max(0, k - y + 1) + 1;
    return count;
  }
};

struct problem {
  i32 kind, mode;
  std::vector<dimension> dimensions;
  bool random = false, from_memory = false;
  // By default the rows of x, y and z lie without gaps. This reads `dimensions[0]`, so a problem
  // needs at least one dimension.
  lengths rows = {dimensions[0].x, dimensions[0].y, dimensions[0].z};  // how far apart they are

  // Collects one field from all dimensions, in the form of the arrays that the library takes.
  lengths all(i32 dimension::*length) const {
    lengths n;
    for (const dimension& d : dimensions) n.push_back(d.*length);
    return n;
  }

  // An element of the result in several dimensions sums over every combination of indices, so the
  // counts multiply.
  double products() const {
    double count = 1;
    for (const dimension& d : dimensions) count *= d.products();
    return count;
  }

  template <class T>
  std::string label() const {
    const auto text = [](const lengths& n, const char* mark = "x") {
      std::string s;
      for (const i32 length : n) s += (s.empty() ? "" : mark) + std::to_string(length);
      return s;
    };
    const lengths steps = all(&dimension::step);
    const std::string name = std::string(kind == conv::convolve ? "convolve" : "correlate") +
                             (mode == conv::direct   ? "/sums/"
                              : mode == conv::by_fft ? "/fft/"
                                                     : "/auto/") +
                             (is_complex<T> ? "complex_" : "") +
                             (sizeof(real_of<T>) == 4 ? "float/" : "double/") +
                             text(all(&dimension::x)) + "/" + text(all(&dimension::y));
    // The fixed problems differ at most in the step of their first dimension, so the label names
    // just that one. Random ones need everything that was drawn to tell them apart.
    if (!random) return name + (steps[0] > 1 ? "/step:" + std::to_string(steps[0]) : "");
    return "random/" + name + "/results:" + text(all(&dimension::z)) + "/step:" + text(steps) +
           "/rows:" + text(rows, ",") + (from_memory ? "/memory" : "");
  }
};

// Elements of the first dimension are adjacent, `row` is the distance in the second, and later
// dimensions follow without further gaps. Lengths 50, 40, 30 with a row of 64 give strides 1, 64,
// 2560.
lengths strides(const lengths& length, i32 row) {
  lengths stride = {1};
  for (std::size_t d = 1; d < length.size(); d++)
    stride.push_back(d == 1 ? row : stride[d - 1] * length[d - 1]);
  return stride;
}

template <class T>
void measure(const problem& p) {
  benchmark::RegisterBenchmark(p.label<T>().c_str(), [=](benchmark::State& state) {
    const lengths x = p.all(&dimension::x), y = p.all(&dimension::y), z = p.all(&dimension::z);
    const lengths x_stride = strides(x, p.rows[0]), y_stride = strides(y, p.rows[1]),
                  z_stride = strides(z, p.rows[2]);
    conv_task* task = nullptr;
    entry<signature::newtask>("qvx_conv_tq9_newtask")(
        &task, p.kind, 0, p.mode, is_complex<T> ? conv::complex_data : conv::real_data,
        sizeof(real_of<T>) == 4 ? conv::single : conv::double_, i32(x.size()), x.data(), y.data(),
        z.data());
    const auto edit = entry<signature::edittask>("qvx_conv_tq9_edittask");
    lengths start = p.all(&dimension::first);
    // `first` counts from the start of the full result. A correlation's results are numbered from
    // -(x - 1), so with x = 16 the first one is at -15. A convolution's begin at 0.
    for (std::size_t d = 0; d < x.size(); d++) start[d] -= p.kind == conv::correlate ? x[d] - 1 : 0;
    // Start and step must be set between the creation of the task and its first use, since the
    // lengths in z alone do not say which results are wanted.
    edit(task, conv::start_setting, start.data());
    edit(task, conv::decimation_setting, p.all(&dimension::step).data());
    const auto exec = entry<signature::exec>("qvx_conv_tq9_exec");
    // The last stride times the last length covers the whole box: 2560 * 30 = 76,800 elements in
    // the example of `strides`. In one dimension it is simply the length.
    operand<T> a(i64(x_stride.back()) * x.back(), p.from_memory);
    operand<T> b(i64(y_stride.back()) * y.back(), p.from_memory);
    operand<T> c(i64(z_stride.back()) * z.back(), p.from_memory);
    run_flops<T>(state, (is_complex<T> ? 8 : 2) * p.products(), [&] {
      exec(task, a.next(), x_stride.data(), b.next(), y_stride.data(), c.next(), z_stride.data());
    });
    entry<signature::deletetask>("qvx_conv_tq9_deletetask")(&task);
  });
}

// All results or a window in their middle, with up to some hundred thousand products.
std::vector<dimension> random_dimensions(random_shapes& random, int rank) {
  const auto size = [&](i32 most) { return i32(random.size(1, most)); };
  // Draws again until the number of products is within the limits, so tiny and slow problems are
  // thrown away whole.
  for (;;) {
    const bool window = random.one_of({false, true});
    std::vector<dimension> dimensions;
    double products = 1;
    while (int(dimensions.size()) < rank) {
      const i32 longest = rank == 1 ? 20000 : rank == 2 ? 500 : 50;
      dimension d{size(longest), size(longest), size(3)};
      // z must be shortened first, as `first` depends on it. With x + y - 2 = 119, step 2 and z =
      // 11 the window spans 20, so it begins at 99 / 2 = 49 and ends at 69.
      if (window) d.z = size(d.z), d.first = (d.x + d.y - 2 - (d.z - 1) * d.step) / 2;
      products *= d.products();
      dimensions.push_back(d);
    }
    if (products > 1000 && products < 500'000) return dimensions;
  }
}

template <class T>
void measure_random() {
  random_shapes random;
  for (int i = 0; i < 30; i++) {
    const i32 kind = random.one_of({conv::convolve, conv::correlate});
    const i32 mode = random.one_of({conv::automatic, conv::direct});
    // The rank goes round through 1, 2 and 3, so each has ten of the thirty problems.
    problem p{kind, mode, random_dimensions(random, i % 3 + 1), true, random.one_of({false, true})};
    // In one dimension the distance between rows has no meaning, so it is left as it is.
    if (i % 3 > 0)
      for (i32& row : p.rows) row = i32(random.leading<T>(row));
    measure<T>(p);
  }
}

template <class T>
void measure_all() {
  for (const i32 kind : {conv::convolve, conv::correlate}) {
    // Here the short operand comes first; the correlations further below have the long one first.
    // A kernel may treat the two orders differently.
    for (const i32 taps : {3, 7, 16, 64}) measure<T>({kind, conv::direct, {{taps, 10000}}});
    for (const i32 n : {3, 7, 15}) measure<T>({kind, conv::direct, {{n, 512}, {n, 512}}});
  }
  for (const i32 step : {2, 4}) {
    measure<T>({conv::convolve, conv::direct, {{16, 10000, step}}});
    measure<T>({conv::convolve, conv::direct, {{7, 512, step}, {7, 512}}});
  }
  for (const i32 n : {3, 7}) {
    measure<T>({conv::correlate, conv::direct, {{10000, n}}});
    measure<T>({conv::correlate, conv::direct, {{512, n}, {512, n}}});
  }
  // The filter has length 1 in the third dimension, so this is a plane filter applied to three
  // planes.
  measure<T>({conv::correlate, conv::direct, {{256, 3}, {256, 3}, {3, 1}}});
  measure<T>({conv::convolve, conv::direct, {{100, 100}}});
  measure<T>({conv::convolve, conv::by_fft, {{1000, 1000}}});
  measure<T>({conv::convolve, conv::by_fft, {{100000, 1000}}});
  measure<T>({conv::convolve, conv::by_fft, {{300, 100}, {300, 100}}});
  measure_random<T>();
}

const bool registered = [] {
  measure_all<double>();
  measure_all<float>();
  measure_all<cdouble>();
  measure_all<cfloat>();
  return true;
}();

}  // namespace
