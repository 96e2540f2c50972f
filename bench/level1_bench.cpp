// 30 and 500 elements lie in the first cache, where `share` is the part of what its loads and
// stores allow; sums also wait for their additions. 8,000,000 elements lie in memory.
#include "qvx/blas.h"
#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
namespace blas = signature::blas;

// Vectors of 16 bytes a second when each needs so many loads and stores.
template <int Loads, int Stores>
double cached_vectors() {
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

// What follows a space in the name isn't the routine's.
template <class Routine, class T, int Loads, int Stores, class... Arguments>
void measure(const std::string& name, Arguments*... arguments) {
  const auto routine = entry<Routine>("qvx_blas_tq9_" + name.substr(0, name.find(' ')));
  for (const i64 n : {30, 500, 8000000}) {
    const auto kernel = [=] {
      if constexpr (std::is_invocable_v<Routine, const i64*, Arguments*...>) {
        routine(&n, arguments...);
      } else {
        T result;  // a complex one goes by its address
        routine(&result, &n, arguments...);
      }
    };
    const double vectors = double(n) * sizeof(T) / 16;
    benchmark::RegisterBenchmark(
        (name + "/" + std::to_string(n)).c_str(), [=](benchmark::State& state) {
          if (n > 500)
            run_bytes(state, vectors * 16 * (Loads + Stores), kernel);
          else
            run(state, "vector/s", vectors, &cached_vectors<Loads, Stores>, kernel);
        });
  }
}

template <class T>
void measure_all(const std::string& p, const std::string& result, const std::string& real_factor) {
  using R = real_of<T>;
  // y is longer: some distances between two arrays keep them from sharing the first cache.
  static std::vector<T> x(8000001, T(R(0.5))), y(8100000, T(R(0.5)));
  static const T minus = T(-1), small = T(R(1e-9));
  static const R cosine = R(0.6), sine = R(0.8);
  static const i64 one = 1;
  T *const u = x.data(), *const v = y.data();
  measure<blas::axpy<T>, T, 2, 1>("x" + p + "axpy", &small, u, &one, v, &one);
  measure<blas::axpy<T>, T, 2, 1>("x" + p + "axpy misaligned", &small, u + 1, &one, v + 1, &one);
  measure<blas::copy<T>, T, 1, 1>("x" + p + "copy", u, &one, v, &one);
  measure<blas::swap<T>, T, 2, 2>("x" + p + "swap", u, &one, v, &one);
  measure<blas::scal<T>, T, 1, 1>(p + "scal", &minus, u, &one);
  measure<blas::rot<T, R>, T, 2, 2>("x" + real_factor + "rot", u, &one, v, &one, &cosine, &sine);
  measure<blas::amax<T>, T, 1, 0>("i" + p + "amax", u, &one);
  measure<blas::asum<T>, T, 1, 0>(result + "asum", u, &one);
  measure<blas::asum<T>, T, 1, 0>(result + "asum misaligned", u + 1, &one);
  measure<blas::asum<T>, T, 1, 0>("x" + result + "nrm2", u, &one);
  if constexpr (is_complex<T>)
    measure<blas::complex_dot<T>, T, 2, 0>("x" + p + "dotc", u, &one, v, &one);
  else
    measure<blas::dot<T>, T, 2, 0>("x" + p + "dot", u, &one, v, &one);
}

const bool registered = [] {
  measure_all<double>("d", "d", "d");
  measure_all<cfloat>("c", "sc", "cs");
  return true;
}();

}  // namespace
