// 30 and 500 elements lie in the first cache, where `share` is the part of what its loads and
// stores allow; sums also wait for their additions. 8,000,000 elements lie in memory. Random
// vectors also have strides and begin at odd places.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

// Vectors of 16 bytes a second when each needs so many loads and stores.
template <int Loads, int Stores>
double cached_vectors() {
  // Times the loads and stores alone, in assembly that the compiler must keep, to give the rate
  // that short vectors are compared with. Both arrays together take 13 KB, and each round passes
  // 400 vectors.
  constexpr int count = 400, rounds = 100;
  static double a[2 * count], b[2 * count + 64];
  const double time = seconds([&] {
    for (int round = 0; round < rounds; round++)
#pragma GCC unroll 4
      for (int i = 0; i < 2 * count; i += 2) {
        asm volatile("movups %0, %%xmm0" ::"m"(a[i]) : "xmm0");
        if (Loads > 1) asm volatile("movups %0, %%xmm1" ::"m"(b[i]) : "xmm1");
        if (Stores > 0) asm volatile("movups %%xmm2, %0" : "=m"(b[i]));
        if (Stores > 1) asm volatile("movups %%xmm2, %0" : "=m"(a[i]));
      }
  });
  return count * rounds / time;
}

struct shape {
  i64 n, incx = 1, incy = 1, first = 0;
  bool random = false, from_memory = false;

  std::string label(const std::string& name) const {
    const std::string plain = name + '/' + std::to_string(n);
    if (!random) return plain;
    return "random/" + plain + "/inc:" + std::to_string(incx) + ',' + std::to_string(incy) +
           "/first:" + std::to_string(first) + (from_memory ? "/memory" : "");
  }
};

// Vectors that reach over a third of a million elements at most.
shape random_shape() {
  static random_shapes random;
  const i64 incx = random.one_of({1, 1, 1, -1, 3, 64});
  // The length shrinks as the stride of x grows: a distance of 64 leaves at most 4687 elements.
  // Where x has no gaps, y gets none either.
  return {.n = random.size(1, 300000 / std::abs(incx)),
          .incx = incx,
          .incy = incx == 1 ? 1 : random.one_of({1, -1, 5}),
          .first = random.one_of({0, 0, 1, 3}),
          .random = true,
          .from_memory = random.one_of({false, true})};
}

// call(routine, n, x, incx, y, incy)
template <class Routine, class T, int Loads, int Stores, class Call>
void measure(const std::string& name, Call call) {
  const auto add_benchmark = [=](const shape& s) {
    // Capturing by value copies the shape that s refers to. The caller's is a temporary, gone
    // before the benchmark runs.
    benchmark::RegisterBenchmark(s.label(name).c_str(), [=](benchmark::State& state) {
      auto* const routine = entry<Routine>("qvx_blas_tq9_" + name);
      // Room for the strides and for the elements skipped in front. A negative stride needs no
      // other pointer, since BLAS itself then begins at the far end.
      operand<T> x(s.first + s.n * std::abs(s.incx), s.from_memory);
      operand<T> y(s.first + s.n * std::abs(s.incy), s.from_memory);
      const auto kernel = [&] {
        call(routine, &s.n, x.next() + s.first, &s.incx, y.next() + s.first, &s.incy);
      };
      const double vectors = double(s.n) * sizeof(T) / 16;
      // In bytes, a vector counts once for each load and store: axpy on 8,000,000 doubles moves
      // 4,000,000 * 16 * 3 bytes, 192 MB a call. Short regular vectors are set against
      // cached_vectors instead.
      if (s.random || s.n > 500)
        run_bytes(state, vectors * 16 * (Loads + Stores), kernel);
      else
        run(state, "vector/s", vectors, &cached_vectors<Loads, Stores>, kernel);
    });
  };
  if (sizeof(T) == 8)
    for (const i64 n : {30, 500, 8000000}) add_benchmark({n});
  for (int i = 0; i < 3; i++) add_benchmark(random_shape());
}

template <class T>
void measure_all(const std::string& p, const std::string& result, const std::string& real_factor) {
  using R = real_of<T>;
  // Repeated calls must keep the numbers in range: -1 changes only signs, 1e-9 adds hardly
  // anything to y, and 0.6 and 0.8 are a cosine and a sine, as their squares sum to 1.
  static const T minus = T(-1), small = T(R(1e-9));
  static const R cosine = R(0.6), sine = R(0.8);
  // measure passes two vectors to every call, and the trailing pack swallows y and incy, which
  // these routines lack. DoNotOptimize keeps the result in use.
  const auto with_one = [](auto* routine, const i64* n, T* x, const i64* incx, auto...) {
    benchmark::DoNotOptimize(routine(n, x, incx));
  };
  const auto with_two = [](auto* routine, auto... vectors) { routine(vectors...); };
  measure<blas::axpy<T>, T, 2, 1>("x" + p + "axpy", [](auto* axpy, const i64* n, auto... vectors) {
    axpy(n, &small, vectors...);
  });
  measure<blas::copy<T>, T, 1, 1>("x" + p + "copy", with_two);
  measure<blas::swap<T>, T, 2, 2>("x" + p + "swap", with_two);
  measure<blas::scal<T>, T, 1, 1>(p + "scal", [](auto* scal, const i64* n, T* x, const i64* incx,
                                                 auto...) { scal(n, &minus, x, incx); });
  measure<blas::rot<T, R>, T, 2, 2>("x" + real_factor + "rot", [](auto* rot, auto... vectors) {
    rot(vectors..., &cosine, &sine);
  });
  measure<blas::amax<T>, T, 1, 0>("i" + p + "amax", with_one);
  measure<blas::asum<T>, T, 1, 0>(result + "asum", with_one);
  measure<blas::asum<T>, T, 1, 0>("x" + result + "nrm2", with_one);
  // A complex product comes back through the first argument, a real one as the function's value,
  // so only the latter can use with_two.
  if constexpr (is_complex<T>)
    measure<blas::complex_dot<T>, T, 2, 0>(p + "dotu", [](auto* dotu, auto... vectors) {
      T product;
      dotu(&product, vectors...);
    });
  else
    measure<blas::dot<T>, T, 2, 0>("x" + p + "dot", with_two);
}

const bool registered = [] {
  measure_all<float>("s", "s", "s");
  measure_all<double>("d", "d", "d");
  measure_all<cfloat>("c", "sc", "cs");
  measure_all<cdouble>("z", "dz", "zd");
  return true;
}();

}  // namespace
