// Speeds as a share of what the processor or the memory can do. The machines are shared and drift,
// so the limit is sampled right beside the kernel.
#pragma once

#include <benchmark/benchmark.h>
#include <immintrin.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <random>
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

// Additions and multiplications of packs a second, from independent chains that stay in registers.
// Both precisions do as many. The loop is spelt out, for only a steady turn of the two reaches the
// peak.
inline double sample_pack_operations() {
  constexpr int steps = 50000;
  const double time = seconds([] {
    __m128d x[16] = {};
    for (int i = 0; i < steps; i++)
#pragma GCC unroll 2
      for (__m128d* v : {x, x + 8})
        asm volatile(
            "addpd %0, %0\n mulpd %1, %1\n addpd %2, %2\n mulpd %3, %3\n"
            "addpd %4, %4\n mulpd %5, %5\n addpd %6, %6\n mulpd %7, %7"
            : "+x"(v[0]), "+x"(v[1]), "+x"(v[2]), "+x"(v[3]), "+x"(v[4]), "+x"(v[5]), "+x"(v[6]),
              "+x"(v[7]));
  });
  return 16.0 * steps / time;
}

// The best of a few samples, as any of them can be disturbed.
template <class R>
double peak_flops() {
  double most = 0;
  for (int i = 0; i < 20; i++) most = std::max(most, sample_pack_operations());
  return most * (16 / sizeof(R));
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

// Shapes that nobody chose, the same in every run: what falls behind at shapes that no kernel was
// tried at shows here. The names of their benchmarks begin with "random/".
class random_shapes {
 public:
  // By order of magnitude, so many are thin or flat.
  i64 size(i64 least, i64 most) {
    const double times = double(most + 1) / double(least);
    return i64(double(least) * std::pow(times, double(random_()) / 4294967296.0));
  }

  template <class C>
  C one_of(std::initializer_list<C> choices) {
    return choices.begin()[random_() % choices.size()];
  }

  // The distance of columns: tight, odd, or padded to 512 or 4096 bytes.
  template <class T>
  i64 leading(i64 rows) {
    const i64 unit = one_of<i64>({1, 2, 512 / sizeof(T), 4096 / sizeof(T)});
    return unit == 2 ? rows | 1 : (rows + unit - 1) / unit * unit;
  }

 private:
  std::mt19937 random_{1};
};

// Room for an operand, kept from benchmark to benchmark, since new pages take longer than
// measuring.
class place {
 public:
  static constexpr i64 bytes = 64 << 20;

  place() { taken_++; }
  ~place() { taken_--; }
  place(const place&) = delete;

 protected:
  static constexpr std::byte small{0x3a};  // such bytes are small numbers in all types

  std::byte* start() const { return start_; }

 private:
  static constexpr i64 most = 6, apart = bytes + 1088;  // not whole pages
  static std::byte* all() {
    static std::vector<std::byte> memory(most * apart, small);
    return memory.data();
  }

  inline static i64 taken_ = 0;
  std::byte* start_ = all() + taken_ * apart;
};

// An operand in the cache, or from memory: then each call gets another copy, and the first has left
// every cache when its turn comes again. Lines between the copies keep them from being foreseen.
template <class T>
class operand : place {
 public:
  operand(i64 size, bool from_memory) : step_(size + 320 / i64(sizeof(T))) {
    if (from_memory) copies_ = std::max<i64>(1, bytes / i64(sizeof(T)) / step_);
    // Others may have left extreme numbers.
    std::fill_n(start(), (copies_ * step_) * i64(sizeof(T)), small);
  }

  T* next() {
    at_ = at_ + 1 < copies_ ? at_ + 1 : 0;
    return reinterpret_cast<T*>(start()) + at_ * step_;
  }

 private:
  i64 step_, copies_ = 1, at_ = 0;
};

}  // namespace qvx::bench
