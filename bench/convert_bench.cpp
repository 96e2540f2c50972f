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

constexpr i64 side = 55, n = side * side * side;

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

void to_diagonals(benchmark::State& state) {
  indices offsets(27);
  run_bytes(state, csr_bytes + double(n) * 27 * 8, [&] {
    call("qvx_dcsrdia", job{0, 0, 0, 0, 0, 10}, n, grid.values, grid.columns, grid.pointers, values,
         n, offsets, found, info, info, info, info);
  });
}
BENCHMARK(to_diagonals);

void from_diagonals(benchmark::State& state) {
  indices offsets(27);
  call("qvx_dcsrdia", job{0, 0, 0, 0, 0, 10}, n, grid.values, grid.columns, grid.pointers, values,
       n, offsets, found, info, info, info, info);
  std::vector<double> to_values(grid.values.size());
  run_bytes(state, csr_bytes + double(n) * 27 * 8, [&] {
    call("qvx_dcsrdia", job{1, 0, 0, 0, 0, 0}, n, to_values, to_columns, pointers, values, n,
         offsets, found, info, info, info, info);
  });
}
BENCHMARK(from_diagonals);

// The same structure with 4 by 4 blocks for its entries, as a problem with four unknowns gives it.
struct block_grid {
  i64 rows = 4 * (n / 8), size = 4, ld = 16;
  indices columns, pointers{0};
  std::vector<double> values;

  block_grid() {
    for (i64 i = 0; i < rows; i++) {
      const i64 point = i / 4;
      for (i64 k = grid.pointers[std::size_t(point)]; k < grid.pointers[std::size_t(point) + 1];
           k++)
        for (i64 q = 0; q < 4 && grid.columns[std::size_t(k)] < n / 8; q++)
          columns.push_back(4 * grid.columns[std::size_t(k)] + q);
      pointers.push_back(i64(columns.size()));
    }
    values.assign(columns.size(), 1);
  }
};

void to_blocks(benchmark::State& state) {
  const block_grid a;
  run_bytes(state, double(a.columns.size()) * (16 + 8), [&] {
    call("qvx_dcsrbsr", job{0, 0, state.range(0), 0, 0, 1}, a.rows, a.size, a.ld, a.values,
         a.columns, a.pointers, values, to_columns, pointers, info);
  });
}
BENCHMARK(to_blocks)->ArgName("base")->Arg(0)->Arg(1);

void from_blocks(benchmark::State& state) {
  block_grid a;
  call("qvx_dcsrbsr", job{0, 0, state.range(0), 0, 0, 1}, a.rows, a.size, a.ld, a.values, a.columns,
       a.pointers, values, to_columns, pointers, info);
  run_bytes(state, double(a.columns.size()) * (16 + 8), [&] {
    call("qvx_dcsrbsr", job{1, 0, state.range(0), 1, 0, 1}, a.rows / 4, a.size, a.ld, a.values,
         a.columns, a.pointers, values, to_columns, pointers, info);
  });
}
BENCHMARK(from_blocks)->ArgName("base")->Arg(0)->Arg(1);

// A triangle whose lines have 1 to 800 places, with 27 entries among them.
constexpr i64 lines = 20000;

struct profile {
  indices columns, pointers{0}, sky_pointers;
  std::vector<double> values, sky_values;

  explicit profile(i64 upper) : sky_pointers(std::size_t(lines) + 1) {
    std::mt19937 random(1);
    for (i64 i = 0; i < lines; i++) {
      const i64 width = 1 + random() % 800;
      for (i64 k = 26; k >= 0; k--) {
        const i64 distance = upper ? -width * (26 - k) / 26 : width * k / 26;
        if (i - distance >= 0 && i - distance < lines) columns.push_back(i - distance);
      }
      pointers.push_back(i64(columns.size()));
    }
    values.assign(columns.size(), 1);
    call("qvx_dcsrsky", job{0, 0, 0, upper, 0, 1}, lines, values, columns, pointers, values,
         sky_pointers, info);
    sky_values.resize(std::size_t(sky_pointers.back()));
    call("qvx_dcsrsky", job{0, 0, 0, upper, sky_pointers.back(), 0}, lines, values, columns,
         pointers, sky_values, sky_pointers, info);
  }
  double bytes() const { return 8 * double(sky_values.size()); }
};

void to_skyline(benchmark::State& state) {
  const profile a(state.range(0));
  run_bytes(state, a.bytes() + 16 * double(a.columns.size()), [&] {
    call("qvx_dcsrsky", job{0, 0, 0, state.range(0), a.sky_pointers.back(), 0}, lines, a.values,
         a.columns, a.pointers, a.sky_values, a.sky_pointers, info);
  });
}
BENCHMARK(to_skyline)->ArgName("upper")->Arg(0)->Arg(1);

void from_skyline(benchmark::State& state) {
  const profile a(state.range(0));
  run_bytes(state, a.bytes() + 16 * double(a.columns.size()), [&] {
    call("qvx_dcsrsky", job{1, 0, 0, state.range(0), 0, 0}, lines, a.values, a.columns, a.pointers,
         a.sky_values, a.sky_pointers, info);
  });
}
BENCHMARK(from_skyline)->ArgName("upper")->Arg(0)->Arg(1);

template <class T>
void multiply_skyline(benchmark::State& state) {
  const std::string type(1, is_complex<T>    ? sizeof(T) == 8 ? 'c' : 'z'
                            : sizeof(T) == 4 ? 's'
                                             : 'd');
  const i64 rows = 2000, columns = state.range(0), by_columns = state.range(1), one = 1, zero = 0;
  indices ends{0};
  for (i64 i = 0; i < rows; i++) ends.push_back(ends.back() + std::min<i64>(i + 1, 200));
  const std::vector<T> a(std::size_t(ends.back()), T(1e-3)), b(std::size_t(rows * columns), T(1));
  std::vector<T> c(b);
  const double flops = (is_complex<T> ? 8 : 2) * double(ends.back()) * double(columns);
  const auto multiply =
      entry<void(const i64*, const i64*, const i64*, const i64*, const i64*, const i64*, const T*,
                 const T*, const i64*, const T*, const i64*, T*, const i64*)>("qvx_spblas_tq9_" +
                                                                              type + "skymmgk");
  const T alpha(1e-3);
  run_flops<T>(state, flops, [&] {
    multiply(&by_columns, &zero, &rows, &columns, &zero, &one, &alpha, a.data(), ends.data(),
             b.data(), &rows, c.data(), &rows);
  });
}
#define PRODUCTS(T) \
  BENCHMARK(multiply_skyline<T>)->ArgNames({"n", "transposed"})->ArgsProduct({{1, 8}, {0, 1}})
PRODUCTS(float);
PRODUCTS(double);
PRODUCTS(cfloat);
PRODUCTS(cdouble);

void solve_skyline(benchmark::State& state) {
  const i64 rows = 2000, width = state.range(0), transposed = state.range(1), one = 1, zero = 0;
  indices ends{0};
  for (i64 i = 0; i < rows; i++) ends.push_back(ends.back() + std::min<i64>(i + 1, width));
  const std::vector<double> a(std::size_t(ends.back()), 1);
  std::vector<double> x(std::size_t(rows), 0);
  run_flops<double>(state, 2 * double(ends.back()),
                    [&] { call("dskysvk", transposed, zero, zero, one, rows, a, ends, x); });
}
BENCHMARK(solve_skyline)->ArgNames({"width", "transposed"})->ArgsProduct({{20, 200}, {0, 1}});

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
