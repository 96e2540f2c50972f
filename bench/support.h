// Speeds as a share of what the processor or the memory can do. The machines are shared and drift,
// so the limit is sampled right beside the kernel.
#pragma once

#include <benchmark/benchmark.h>
#include <immintrin.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <string>
#include <vector>

#include "core/core.h"
#include "qvx/complex.h"

namespace qvx::bench {

using core::entry;
using i64 = std::int64_t;

template <class Work>
double seconds(Work&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Additions and multiplications a second, from independent chains that stay in registers.
template <class R>
double peak_flops() {
  typedef R vector __attribute__((vector_size(16)));
  vector factor = vector{} + R(1), term = vector{} + R(1e-9);
  asm volatile("" : "+x"(factor), "+x"(term));
  vector a0 = factor, a1 = a0, a2 = a0, a3 = a0, a4 = a0, a5 = a0;
  vector m0 = factor, m1 = m0, m2 = m0, m3 = m0, m4 = m0, m5 = m0;
  constexpr int steps = 50000;
  const double time = seconds([&] {
    for (int i = 0; i < steps; i++) {
      a0 += term, m0 *= factor, a1 += term, m1 *= factor, a2 += term, m2 *= factor;
      a3 += term, m3 *= factor, a4 += term, m4 *= factor, a5 += term, m5 *= factor;
      asm volatile(""
                   : "+x"(a0), "+x"(a1), "+x"(a2), "+x"(a3), "+x"(a4), "+x"(a5), "+x"(m0), "+x"(m1),
                     "+x"(m2), "+x"(m3), "+x"(m4), "+x"(m5));
    }
  });
  return 12.0 * steps * (16 / sizeof(R)) / time;
}

// Bytes a second that one core reads from memory, in four streams.
inline double memory_bandwidth() {
  static const std::vector<double> data(std::size_t(16) << 20, 1.0);
  const std::size_t quarter = data.size() / 4;
  const double time = seconds([&] {
    __m128d sums[4] = {};
    for (std::size_t i = 0; i < quarter; i += 8)
      for (std::size_t s = 0; s < 4; s++)
        for (std::size_t k = 0; k < 8; k += 2) sums[s] += _mm_loadu_pd(&data[s * quarter + i + k]);
    benchmark::DoNotOptimize(sums);
  });
  return double(data.size() * sizeof(double)) / time;
}

// Runs the kernel and reports `amount` (of flops or bytes in one call) a second, also as a share
// of the limit.
template <class Kernel>
void run(benchmark::State& state, const char* unit, double amount, double (*limit)(),
         Kernel&& kernel) {
  double most = limit();
  const double time = seconds([&] {
    for (auto _ : state) kernel();
  });
  most = std::max(most, limit());
  const double speed = amount * double(state.iterations()) / time;
  state.counters[unit] = speed;
  state.counters["share"] = speed / most;
}

template <class T, class Kernel>
void run_flops(benchmark::State& state, double flops, Kernel&& kernel) {
  run(state, "flop/s", flops, &peak_flops<real_of<T>>, kernel);
}

template <class Kernel>
void run_bytes(benchmark::State& state, double bytes, Kernel&& kernel) {
  run(state, "byte/s", bytes, &memory_bandwidth, kernel);
}

}  // namespace qvx::bench
