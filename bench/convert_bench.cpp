// Conversions of a matrix with 27 diagonals, as a grid of points with their neighbours gives it,
// and of dense matrices with one value in twenty. Bytes are those that must be read and written
// once.
#include <array>
#include <random>

#include "support.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
using i64 = std::int64_t;
using indices = std::vector<i64>;
using job = std::array<i64, 6>;

template <class... Arguments>
void call(const std::string& name, const Arguments&... arguments) {
  const auto address = [](auto& x) {
    if constexpr (requires { x.data(); })
      return static_cast<const void*>(x.data());
    else
      return static_cast<const void*>(&x);
  };
  static auto* const routine =
      entry<void(decltype(address(arguments))...)>("qvx_spblas_tq9_" + name);
  routine(address(arguments)...);
}

constexpr i64 side = 56, n = side * side * side;

struct {
  indices columns, pointers{0};
  std::vector<double> values;
} grid;

const bool built = [] {
  for (i64 i = 0; i < n; i++) {
    for (i64 z = -1; z <= 1; z++)
      for (i64 y = -1; y <= 1; y++)
        for (i64 x = -1; x <= 1; x++) {
          const i64 j = i + x + side * (y + side * z);
          if (j < 0 || j >= n) continue;
          grid.columns.push_back(j);
          grid.values.push_back(double(j + 1));
        }
    grid.pointers.push_back(i64(grid.columns.size()));
  }
  return true;
}();
const i64 entries = i64(grid.columns.size());
const double csr_bytes = double(entries) * 16 + double(n) * 8;

std::vector<double> values(std::size_t(32) << 20);
indices to_rows(grid.columns.size()), to_columns(grid.columns.size()), pointers(std::size_t(n) + 1);
i64 found, info;

void to_coo(benchmark::State& state) {
  run_bytes(state, csr_bytes + double(entries) * 24, [] {
    call("qvx_dcsrcoo", job{0, 0, 0, 0, entries, 3}, n, grid.values, grid.columns, grid.pointers,
         found, values, to_rows, to_columns, info);
  });
}
BENCHMARK(to_coo);

void from_coo(benchmark::State& state) {
  call("qvx_dcsrcoo", job{0, 0, 0, 0, entries, 3}, n, grid.values, grid.columns, grid.pointers,
       found, values, to_rows, to_columns, info);
  std::vector<double> to_values(grid.values.size());
  run_bytes(state, csr_bytes + double(entries) * 24, [&] {
    call("qvx_dcsrcoo", job{2, 0, 0, 0, entries, 0}, n, to_values, grid.columns, pointers, found,
         values, to_rows, to_columns, info);
  });
}
BENCHMARK(from_coo);

void to_csc(benchmark::State& state) {
  run_bytes(state, 2 * csr_bytes, [] {
    call("qvx_dcsrcsc", job{0, 0, 0, 0, 0, 1}, n, grid.values, grid.columns, grid.pointers, values,
         to_rows, pointers, info);
  });
}
BENCHMARK(to_csc);

void to_csc_random(benchmark::State& state) {
  std::mt19937 random(1);
  indices columns(grid.columns.size());
  for (i64& column : columns) column = random() % n;
  run_bytes(state, 2 * csr_bytes, [&] {
    call("qvx_dcsrcsc", job{0, 0, 0, 0, 0, 1}, n, grid.values, columns, grid.pointers, values,
         to_rows, pointers, info);
  });
}
BENCHMARK(to_csc_random);

constexpr i64 m = 4000;

void from_dense(benchmark::State& state) {
  std::mt19937 random(1);
  for (i64 k = 0; k < m * m; k++) values[std::size_t(k)] = random() % 20 ? 0 : 1;
  run_bytes(state, m * m * 8, [&] {
    call("qvx_ddnscsr", job{0, state.range(0), 0, 2, entries, 1}, m, m, values, m, grid.values,
         to_columns, pointers, info);
  });
}
BENCHMARK(from_dense)->ArgName("by columns")->Arg(0)->Arg(1);

void to_dense(benchmark::State& state) {
  std::mt19937 random(1);
  for (i64& column : to_columns) column = random() % m;
  for (i64 i = 0; i <= m; i++) pointers[std::size_t(i)] = i * m / 20;
  run_bytes(state, m * m * 8, [&] {
    call("qvx_ddnscsr", job{1, state.range(0), 0, 2, 0, 0}, m, m, values, m, grid.values,
         to_columns, pointers, info);
  });
}
BENCHMARK(to_dense)->ArgName("by columns")->Arg(0)->Arg(1);

void clear(benchmark::State& state) {
  run_bytes(state, 8 * m * m, [] { call("dzeros", values, m * m); });
}
BENCHMARK(clear);

void update(benchmark::State& state) {
  run_bytes(state, 3 * 8 * m * m / 2,
            [] { call("dmatcopy", m, m / 2, values, m, *(&values[m * m / 2]), m, 0.5); });
}
BENCHMARK(update);

}  // namespace
