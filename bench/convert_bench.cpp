// Conversions there and back, skyline kernels. Bytes are those that must be read and written once.
#include <array>
#include <limits>
#include <random>

#include "sparse_shapes.h"

namespace {

using namespace qvx;
using namespace qvx::bench;
using indices = std::vector<i64>;
using job = std::array<i64, 6>;

// Calls a kernel by name and derives its signature from the arguments: each goes as an untyped
// address. The compiler therefore checks neither their number nor their types, and the caller must
// match the kernel exactly. Kernels also write through these addresses, so results must not be
// objects declared const.
template <class... Arguments>
void call(const std::string& name, const Arguments&... arguments) {
  const auto address = [](auto& x) {
    // Vectors and arrays give the address of their first element, numbers their own.
    if constexpr (requires { x.data(); })
      return static_cast<const void*>(x.data());
    else
      return static_cast<const void*>(&x);
  };
  entry<void(decltype(address(arguments))...)>("qvx_spblas_tq9_" + name)(address(arguments)...);
}

// A square matrix in CSR, with room for another format.
struct matrix {
  // `size` is the order of a block and `ld` the numbers in it, 4 * 4.
  i64 n, size = 4, ld = 16, info = 0;
  indices columns, pointers{0}, rows_there, columns_there, pointers_there;
  std::vector<double> values, there;

  // each_column(row, add) calls add(column).
  template <class EachColumn>
  matrix(i64 n, std::size_t room, EachColumn each_column) : n(n) {
    for (i64 i = 0; i < n; i++) {
      // Columns outside the matrix are dropped here, so the functions that make matrices need not
      // care about its borders.
      each_column(i, [&](i64 j) {
        if (j >= 0 && j < n) columns.push_back(j);
      });
      pointers.push_back(i64(columns.size()));
    }
    values.assign(columns.size(), 1);
    // `there` has place for at least the entries, and for more where the other format also stores
    // zeros, as dense, diagonal and skyline ones do.
    there.resize(std::max(columns.size(), room));
    rows_there.resize(columns.size()), columns_there = rows_there, pointers_there = pointers;
  }
  matrix(const sparse_shape& shape, i64 room)
      : matrix(shape.rows, std::size_t(room),
               [&from = kept<sparse_rows<double, i64>>(shape)](i64 i, auto add) {
                 for (i64 k = from.begin[i]; k < from.begin[i + 1]; k++) add(from.columns[k]);
               }) {}
  i64 entries() const { return pointers.back(); }
};

// A cube of points with their neighbours: 27 diagonals.
matrix grid() {
  // Nothing stops a neighbour at x = -1 from falling on the end of the line before: point 55 gets
  // column 54. This keeps the 27 diagonals unbroken, except where they leave the matrix.
  constexpr i64 side = 55, n = side * side * side;
  return {n, 27 * n, [](i64 i, auto add) {
            for (const i64 z : {-1, 0, 1})
              for (const i64 y : {-1, 0, 1})
                for (const i64 x : {-1, 0, 1}) add(i + x + side * (y + side * z));
          }};
}

matrix in_no_order() {
  // Columns are neither sorted nor free of repeats. The lambda is mutable because the generator
  // moves on with each entry.
  return {160000, 0, [random = std::mt19937()](i64, auto add) mutable {
            for (int k = 0; k < 27; k++) add(random() % 160000);
          }};
}

// Nine blocks of 4 by 4 in each block row.
matrix blocks() {
  // Rows i with the same i / 4 get the same columns, which fills whole blocks. Row 802 is in block
  // row 200, so b = -200 gives columns 0 to 3.
  return {80000, 0, [](i64 i, auto add) {
            for (const i64 b : {-200, -150, -100, -50, 0, 50, 100, 150, 200})
              for (i64 q = 0; q < 4; q++) add(4 * (i / 4 + b) + q);
          }};
}

// Some of the 400 places on each side of the diagonal.
matrix profile() {
  // A row has up to 33 entries, 25 apart, but a skyline also stores what lies between: 400 places
  // and the diagonal. Hence the room of 401 a row and the factor 401 / 33 in the table below.
  return {20000, 20000 * 401, [](i64 i, auto add) {
            for (i64 distance = -400; distance <= 400; distance += 25) add(i + distance);
          }};
}

matrix one_in_twenty() {
  return {4000, 4000 * 4000, [random = std::mt19937()](i64, auto add) mutable {
            // Steps of 1 to 39 are 20 on average, which gives the density. They are at least 1, so
            // columns ascend without repeats.
            for (i64 j = random() % 20; j < 4000; j += 1 + random() % 39) add(j);
          }};
}

void coo(matrix& a, const job& j) {
  i64 count = a.entries();
  call("qvx_dcsrcoo", j, a.n, a.values, a.columns, a.pointers, count, a.there, a.rows_there,
       a.columns_there, a.info);
}
void csc(matrix& a, const job& j) {
  call("qvx_dcsrcsc", j, a.n, a.values, a.columns, a.pointers, a.there, a.rows_there,
       a.pointers_there, a.info);
}
void dia(matrix& a, const job& j) {
  // Being static, the count outlasts the call. `measure` converts there first, and the way back
  // gets the count which that left.
  static i64 count;
  call("qvx_dcsrdia", j, a.n, a.values, a.columns, a.pointers, a.there, a.n, a.rows_there, count,
       a.info, a.info, a.info, a.info);
}
void bsr(matrix& a, const job& j) {
  // On the way back the kernel is given the number of block rows, such as 20,000 for 80,000 rows.
  const i64 rows = j[0] ? a.n / a.size : a.n;
  call("qvx_dcsrbsr", j, rows, a.size, a.ld, a.values, a.columns, a.pointers, a.there,
       a.columns_there, a.pointers_there, a.info);
}
void sky(matrix& a, const job& j) {
  call("qvx_dcsrsky", j, a.n, a.values, a.columns, a.pointers, a.there, a.pointers_there, a.info);
}
void dense(matrix& a, const job& j) {
  // The dense matrix comes first in this kernel, so the first number of its jobs is the reverse of
  // the others': 1 leads from CSR to the dense form, 0 back.
  call("qvx_ddnscsr", j, a.n, a.n, a.there, a.n, a.values, a.columns, a.pointers, a.info);
}

constexpr i64 all = std::numeric_limits<i64>::max();
const struct {
  const char* name;
  matrix (*make)();
  void (*convert)(matrix&, const job&);
  job there, back;
  // A value and two indices make 24 for coordinates, a value and one index 16. A dense matrix has
  // 20 places of 8 bytes for each entry, hence 160.
  double bytes_there;  // for each of the matrix's entries
} conversions[] = {
    {"coo", grid, coo, {0, 0, 0, 0, all, 3}, {1, 0, 0, 0, all, 0}, 24},
    {"csc", grid, csc, {0, 0, 0, 0, 0, 1}, {1, 0, 0, 0, 0, 1}, 16},
    {"csc_in_no_order", in_no_order, csc, {0, 0, 0, 0, 0, 1}, {1, 0, 0, 0, 0, 1}, 16},
    {"diagonals", grid, dia, {0, 0, 0, 0, 0, 10}, {1, 0, 0, 0, 0, 0}, 8},
    {"blocks_by_rows", blocks, bsr, {0, 0, 0, 0, 0, 1}, {1, 0, 0, 1, 0, 1}, 8},
    {"blocks_by_columns", blocks, bsr, {0, 0, 1, 0, 0, 1}, {1, 0, 1, 1, 0, 1}, 8},
    {"lower_skyline", profile, sky, {0, 0, 0, 0, all, 0}, {1, 0, 0, 0, 0, 0}, 401.0 / 33 * 8},
    {"upper_skyline", profile, sky, {0, 0, 0, 1, all, 0}, {1, 0, 0, 1, 0, 0}, 401.0 / 33 * 8},
    {"dense_by_rows", one_in_twenty, dense, {1, 0, 0, 2, 0, 0}, {0, 0, 0, 2, all, 1}, 160},
    {"dense_by_columns", one_in_twenty, dense, {1, 1, 0, 2, 0, 0}, {0, 1, 0, 2, all, 1}, 160},
};

void measure(const std::string& name, const auto& c, bool back, const auto& make) {
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
    matrix a = make();
    // The 16 bytes are the value and the column in CSR, so an entry in coordinates counts 40 in
    // either direction. Pointers are not counted.
    const double bytes = double(a.entries()) * (16 + c.bytes_there);
    // This must come first: the way back reads the arrays that it fills.
    c.convert(a, c.there);
    run_bytes(state, bytes, [&] { c.convert(a, back ? c.back : c.there); });
  });
}

// Up to some 50,000 entries.
void measure_random() {
  random_shapes random;
  for (int i = 0; i < 50; i++) {
    const auto& c = conversions[random.size(1, std::size(conversions)) - 1];
    if (c.make == in_no_order) continue;  // differs from another one only in its matrix
    sparse_shape shape = sparse_shape::draw(random, 50'000, random.one_of({'g', 'l', 'u'}));
    // The room for these formats grows with the square of the rows, so there are at most 400.
    const bool needs_square = c.convert == dia || c.convert == sky || c.convert == dense;
    if (needs_square) shape.rows = std::min<i64>(shape.rows, 400);
    // Rounds up to a multiple of 4, from 397 to 400 for example, since the block format divides
    // the rows by 4.
    shape.rows = shape.columns = (shape.rows + 3) / 4 * 4;  // whole blocks
    const bool back = random.one_of({false, true});
    const std::string direction = back ? "random/from_" : "random/to_";
    measure(direction + c.name + "/" + shape.triangle + "/" + shape.label(), c, back, [=] {
      const i64 n = shape.rows, entries = kept<sparse_rows<double, i64>>(shape).begin.back();
      // There are up to 2n - 1 diagonals of n numbers, for which 2n^2 is enough; the dense and
      // skyline forms need less. With blocks, the worst case is an entry alone in each block of 16
      // numbers.
      return matrix(shape, needs_square ? 2 * n * n : 16 * entries);
    });
  }
}

const bool registered = [] {
  for (const auto& c : conversions)
    for (const bool back : {false, true})
      measure(std::string(back ? "from_" : "to_") + c.name, c, back, c.make);
  // This relies on the conversion to CSC being second in the table.
  measure("unstructured/to_csc/" + unstructured[0].label(), conversions[1], false,
          [] { return matrix(unstructured[0], 0); });
  measure_random();
  return true;
}();

// Rows of a lower triangle up to 200 wide.
template <class T>
struct skyline {
  i64 rows = 2000, one = 1, zero = 0;
  indices ends{0};
  std::vector<T> values;

  skyline() {
    // Row i stores min(i + 1, 200) numbers, the last on the diagonal. `ends` starts with 0, so it
    // has one element more than there are rows, and 380,100 numbers are stored in all.
    for (i64 i = 0; i < rows; i++) ends.push_back(ends.back() + std::min<i64>(i + 1, 200));
    values.assign(std::size_t(ends.back()), T(1e-3));
  }
  double flops() const { return (is_complex<T> ? 8 : 2) * double(values.size()); }
};

template <class T>
void multiply(benchmark::State& state) {
  const i64 columns = state.range(0), transposed = state.range(1);
  const skyline<T> a;
  std::vector<T> b(std::size_t(a.rows * columns), T(1)), c(b);
  // A complex number of 8 bytes is made of two floats, and a real one of 4 bytes is a float.
  const std::string type = is_complex<T> ? sizeof(T) == 8 ? "c" : "z" : sizeof(T) == 4 ? "s" : "d";
  run_flops<T>(state, a.flops() * double(columns), [&] {
    call(type + "skymmgk", transposed, a.zero, a.rows, columns, a.zero, a.one, a.values[0],
         a.values, a.ends, b, a.rows, c, a.rows);
  });
}
#define MULTIPLY(T) \
  BENCHMARK(multiply<T>)->ArgNames({"columns", "transposed"})->ArgsProduct({{1, 8}, {0, 1}})
MULTIPLY(float);
MULTIPLY(double);
MULTIPLY(cfloat);
MULTIPLY(cdouble);

void solve(benchmark::State& state) {
  const skyline<double> a;
  // The right-hand side is zero and so is the solution, so solving in place again and again does
  // not change the numbers.
  std::vector<double> x(std::size_t(a.rows), 0);
  run_flops<double>(state, a.flops(), [&] {
    // `x` is both the right-hand side and the result.
    call("dskysvk", state.range(0), a.zero, a.zero, a.one, a.rows, a.values, a.ends, x);
  });
}
BENCHMARK(solve)->ArgName("transposed")->Arg(0)->Arg(1);

}  // namespace
